/** Which Chrome extensions may talk to the native host: the one that the user paired, and the workspace's own. */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

import type { ApplicationFacts } from '../runtime/runtime'
import { ORVEL_EXTENSION_IDS } from '../settings'

type Home = Pick<ApplicationFacts, 'homePath'>

const storedIdPath = ({ homePath }: Home): string => join(homePath, '.orvel', 'chrome-extension-id')

export const isValidExtensionId = (id: string): boolean => /^[a-p]{32}$/.test(id.trim())

export function readStoredExtensionId(home: Home): string | null {
  try {
    return readFileSync(storedIdPath(home), 'utf8').trim() || null
  } catch {
    return null // None was stored.
  }
}

export function writeStoredExtensionId(home: Home, id: string): void {
  if (!isValidExtensionId(id)) throw new Error('Invalid Chrome extension id')
  writeFileSync(storedIdPath(home), `${id.trim()}\n`)
}

/** Each valid id once, those of the workspace last. */
export const nativeHostExtensionIds = (ids: readonly (string | null | undefined)[]): string[] => [
  ...new Set([...ids, ...ORVEL_EXTENSION_IDS].map((id) => id?.trim() ?? '').filter(isValidExtensionId)),
]
