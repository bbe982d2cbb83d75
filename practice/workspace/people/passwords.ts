/*
 * Hashes passwords with scrypt, compares them and checks new ones for strength. hashPassword
 * writes salt and key as hex with a colon between, and isPassword takes that form apart and
 * derives the key again. Hex encoding, key length and COST must therefore agree in both, or stored
 * hashes stop matching.
 */
import { randomBytes, scryptSync, timingSafeEqual } from 'node:crypto'

import { Refusal } from '../http/call'

/** Cheap on purpose: these passwords guard nothing, and tests start many workspaces. */
const COST = { N: 1024 }

export function hashPassword(password: string): string {
  const salt = randomBytes(16)
  return `${salt.toString('hex')}:${scryptSync(password, salt, 32, COST).toString('hex')}`
}

export function isPassword(hash: string, password: string): boolean {
  const [salt = '', expected = ''] = hash.split(':')
  const found = scryptSync(password, Buffer.from(salt, 'hex'), 32, COST)
  // The test for an empty key comes first because timingSafeEqual throws when the lengths differ.
  return expected !== '' && timingSafeEqual(found, Buffer.from(expected, 'hex'))
}

export function requireStrongPassword(password: string): void {
  // The s flag lets the dot match line breaks, so they count towards the eight characters.
  const rules = [/.{8}/s, /[A-Z]/, /[a-z]/, /\d/, /[^A-Za-z0-9]/]
  if (!rules.every((rule) => rule.test(password)))
    throw new Refusal(
      400,
      'The password needs 8 characters with an uppercase and a lowercase letter, a number and a symbol.',
    )
}
