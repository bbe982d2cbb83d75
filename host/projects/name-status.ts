import { git } from './git'

/**
 * What a diff changes, one entry a line: letter, tab, path. Git prints unusual names in quotes and escapes, which
 * would name no file.
 */
export async function nameStatusLines(worktree: string, range: string): Promise<string[]> {
  const output = await git(worktree, ['diff', '--name-status', '-z', range, '--']).catch(() => '')
  const fields = output.split('\0')
  const lines: string[] = []
  for (let at = 0; at < fields.length - 1;) {
    const end = at + (/^[RC]/.test(fields[at]!) ? 3 : 2)
    lines.push(fields.slice(at, end).join('\t'))
    at = end
  }
  return lines
}

export const diffStat = (worktree: string, range: string): Promise<string> =>
  git(worktree, ['-c', 'core.quotePath=false', 'diff', '--stat', range, '--']).catch(() => '')
