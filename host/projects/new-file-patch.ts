/** The patch that adds a file, byte for byte as git writes it. */
import { createHash } from 'node:crypto'
import { access, lstat, readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'

/** Git puts any other name in quotes, or takes it for its standard input. */
const PLAIN_NAME = /^(?!-$)[^\p{Cc}"\\]+$/u
const MOST_BYTES = 1_000_000
const [NUL, CARRIAGE_RETURN] = [0, 13]

/** None for what is no plain text, or what settings of the repository may have git see in another way. */
export async function plainTextPatch(worktree: string, name: string): Promise<string | null> {
  if (!PLAIN_NAME.test(name)) return null
  try {
    const file = join(worktree, name)
    const entry = await lstat(file)
    if (!entry.isFile() || entry.size > MOST_BYTES || (await hasAttributes(worktree, name))) return null
    const content = await readFile(file)
    if (content.includes(NUL) || content.includes(CARRIAGE_RETURN)) return null
    return patchOf(name, entry.mode & 0o100 ? '100755' : '100644', content)
  } catch {
    return null
  }
}

function patchOf(name: string, mode: string, content: Buffer): string {
  const object = createHash('sha1').update(`blob ${content.length}\0`).update(content).digest('hex')
  const header = `diff --git a/${name} b/${name}\nnew file mode ${mode}\nindex 0000000..${object.slice(0, 7)}\n`
  if (content.length === 0) return header
  const lines = content.toString().split('\n')
  const isEnded = lines.at(-1) === ''
  if (isEnded) lines.pop()
  const place = lines.length === 1 ? '1' : `1,${lines.length}`
  const text = lines.map((line) => `+${line}\n`).join('')
  const end = isEnded ? '' : '\\ No newline at end of file\n'
  return `${header}--- /dev/null\n+++ b/${name}${name.includes(' ') ? '\t' : ''}\n@@ -0,0 +${place} @@\n${text}${end}`
}

async function hasAttributes(worktree: string, name: string): Promise<boolean> {
  for (let folder = dirname(name); ; folder = dirname(folder)) {
    const isThere = access(join(worktree, folder, '.gitattributes')).then(
      () => true,
      () => false,
    )
    if (await isThere) return true
    if (folder === '.') return false
  }
}
