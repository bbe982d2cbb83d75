import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { appendFile, readFile, rename, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'

import { normalizeRelativePath } from '../workspace-paths'
import { changeFiles } from './one-at-a-time'

/** The hash of a file that the store has deleted. */
export const DELETED = 'deleted'

/** Beside the project, where nothing takes it for one of its files. */
const noteOf = (root: string) => join(dirname(root), `.orvel-synced-${basename(root)}`)

const lineOf = (path: string, hash: string) => `${JSON.stringify([path, hash])}\n`

/** On a line of its own, also after one that was only half written. The files themselves count, not the note. */
const addTo = (note: string, path: string, hash: string) =>
  appendFile(note, `\n${lineOf(path, hash)}`).catch((error) =>
    console.warn(`[project-files-sync] can't note what was synced: ${error.message}`),
  )

/**
 * Notes by its hash which version of a file the store and this computer last had in common. Where they differ since,
 * this tells whether the store has changed the file, this computer, or both.
 */
export class SyncedFiles {
  readonly #note: string
  readonly #common: Map<string, string>
  readonly #hashes: Set<string>

  private constructor(note: string, common: Map<string, string>) {
    this.#note = note
    this.#common = common
    this.#hashes = new Set(common.values())
  }

  static of(root: string): Promise<SyncedFiles> {
    const note = noteOf(root)
    return changeFiles(root, async () => {
      const lines = await linesOf(note)
      const common = new Map(lines.flatMap(entryOf))
      if (lines.length > common.size) {
        await writeFile(`${note}.new`, [...common].map((entry) => lineOf(...entry)).join(''))
        await rename(`${note}.new`, note)
      }
      return new SyncedFiles(note, common)
    })
  }

  /** Whether the store still has what it had then: only this computer can have changed the file. */
  isUnchanged = (path: string, hash: string): boolean => this.#common.get(path) === hash

  /** Whether the store has had this, there or under another name. Anything else was written on this computer alone. */
  async has(hash: string | null): Promise<boolean> {
    if (hash === null || this.#hashes.has(hash)) return hash !== null
    // A page may have saved it since.
    for (const [, noted] of (await linesOf(this.#note)).flatMap(entryOf)) this.#hashes.add(noted)
    return this.#hashes.has(hash)
  }

  /** Told once the file is in its place: of one that never got there the store's version would count as known. */
  async add(path: string, hash: string): Promise<void> {
    if (this.isUnchanged(path, hash)) return
    this.#common.set(path, hash)
    this.#hashes.add(hash)
    await addTo(this.#note, path, hash)
  }
}

const linesOf = async (note: string): Promise<string[]> =>
  (await readFile(note, 'utf8').catch(() => '')).split('\n').filter(Boolean)

function entryOf(line: string): [string, string][] {
  try {
    const [path, hash] = JSON.parse(line)
    return typeof path === 'string' && typeof hash === 'string' ? [[path, hash]] : []
  } catch {
    return [] // Half a line.
  }
}

/** For what a page saves here: it has sent it to the file store before. */
export async function noteSaved(root: string, relPath: string, content: Buffer): Promise<void> {
  const note = noteOf(root)
  const path = normalizeRelativePath(relPath)
  if (path && existsSync(note)) await addTo(note, path, createHash('sha256').update(content).digest('hex'))
}
