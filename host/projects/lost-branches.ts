import { readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

const textOf = (file: string): Promise<string | null> => readFile(file, 'utf8').catch(() => null)

/**
 * A power cut can leave the file of a branch empty, also of one of the remote: git then finds neither its commits nor a
 * way to fetch. Its log still names the last one.
 */
export async function restoreLostBranches(root: string): Promise<void> {
  const branches = join(root, '.git/refs')
  const logs = join(root, '.git/logs/refs')
  for (const name of await readdir(branches, { recursive: true }).catch(() => [])) {
    if ((await textOf(join(branches, name))) !== '') continue
    const last = (await textOf(join(logs, name)))?.trim().split('\n').at(-1)
    const commit = /^[0-9a-f]+ ([0-9a-f]{40,64}) /.exec(last ?? '')?.[1]
    if (commit) await writeFile(join(branches, name), `${commit}\n`)
  }
}
