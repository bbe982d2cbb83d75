import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { appendFile, readFile, rename, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'

/** Beside the project, where nothing takes it for one of its files. */
const noteOf = (root: string) => join(dirname(root), `.orvel-synced-${basename(root)}`)

/** On a line of its own, also after one that was only half written. */
const addTo = (note: string, hash: string | null) => appendFile(note, `\n${hash}\n`)

/** Notes by their hashes what the file store has had. Anything else in a project was written on this computer alone. */
export class SyncedFiles {
  readonly #note: string
  readonly #noted: ReadonlySet<string>
  readonly #present = new Set<string>()

  private constructor(note: string, text: string) {
    this.#note = note
    this.#noted = new Set(text.split('\n').filter(Boolean))
  }

  static async of(root: string): Promise<SyncedFiles> {
    const note = noteOf(root)
    return new SyncedFiles(note, await readFile(note, 'utf8').catch(() => ''))
  }

  has = (hash: string | null): boolean => hash !== null && (this.#noted.has(hash) || this.#present.has(hash))

  /** The file is here already. */
  found(hash: string): void {
    this.#present.add(hash)
  }

  /** Told before the file is put in its place: an application that is killed in between has noted it, too. */
  async expect(hash: string): Promise<void> {
    await addTo(this.#note, hash)
    this.#present.add(hash)
  }

  /** At the end of a sync: nothing but what it has seen can still be here. */
  async save(): Promise<void> {
    const [noted, present] = [this.#noted, this.#present]
    if (present.size === noted.size && [...present].every((hash) => noted.has(hash))) return
    await writeFile(`${this.#note}.new`, [...present].join('\n'))
    await rename(`${this.#note}.new`, this.#note)
  }
}

/** For what a page saves here: it has sent it to the file store before. */
export async function noteSaved(root: string, content: Buffer): Promise<void> {
  const note = noteOf(root)
  if (existsSync(note)) await addTo(note, createHash('sha256').update(content).digest('hex'))
}
