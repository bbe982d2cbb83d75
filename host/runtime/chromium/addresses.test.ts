/*
 * Translates addresses to the engine's form and back with one registered scheme, and expects
 * foreign ones to pass through unchanged.
 */
import { describe, expect, it } from 'vitest'

import { Addresses } from './addresses'

const addresses = new Addresses()
addresses.schemes.add('orvel')

describe('addresses of the application’s own pages', () => {
  it.each([
    ['orvel://localhost/index.html#/login?a=1', 'http://orvel.localhost/index.html#/login?a=1'],
    ['orvel://localhost', 'http://orvel.localhost'],
  ])('%s is %s in the engine', (own, engine) => {
    expect(addresses.toEngine(own)).toBe(engine)
    expect(addresses.toPublic(engine)).toBe(own)
  })

  // After `localhost` only `/`, `?`, `#` or the end may follow, which rules out longer hosts and
  // ports; `other` was never registered.
  it.each([
    'orvel://localhost.example.com/',
    'http://orvel.localhost.example.com/',
    'http://orvel.localhost:8080/',
    'http://other.localhost/',
    'https://example.com/?next=http://orvel.localhost/',
    'not a URL',
  ])('%s is none of them', (url) => {
    expect(addresses.toEngine(url)).toBe(url)
    expect(addresses.toPublic(url)).toBe(url)
  })
})
