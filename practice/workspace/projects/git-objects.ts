/** Writes file trees into git repositories, and reads them back. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { buffer, text } from 'node:stream/consumers'

import type { FileTree } from './file-tree'

interface GitCommit {
  sha: string
  message: string
  author: string
  date: string
}

/**
 * Both outputs and the end of the process are awaited together: if one pipe were left unread, git
 * could stall on it once it is full, and "close" would never come.
 */
export async function runGit(folder: string, args: string[], input: string | Buffer = ''): Promise<Buffer> {
  const git = spawn('git', ['-C', folder, ...args])
  git.stdin.on('error', () => {}).end(input) // Git tells by its end why it stopped listening.
  const [output, complaint, [code]] = await Promise.all([
    buffer(git.stdout),
    text(git.stderr),
    once(git, 'close'),
  ])
  if (code !== 0) throw new Error(`git ${args[0]}: ${complaint}`)
  return output
}

/** Adds a commit to a branch that is there, or begins it where another one stands. */
export async function writeCommit(
  folder: string,
  branch: string,
  tree: FileTree,
  { message, author, date }: Omit<GitCommit, 'sha'>,
  from?: string,
): Promise<void> {
  // The length counts bytes, not characters, and fast-import reads exactly that many. Content may
  // therefore hold line breaks or binary data without being taken for a command.
  const data = (content: Buffer) => [Buffer.from(`data ${content.length}\n`), content, Buffer.from('\n')]
  const seconds = Math.floor(Date.parse(date) / 1000)
  // The commit lists its whole tree: `deleteall` empties what it inherits, so a file that is
  // missing from `tree` is gone in the commit too. `^0` names the commit where a branch stands,
  // which fast-import needs when a branch continues from itself.
  const parts = [
    Buffer.from(`commit refs/heads/${branch}\ncommitter ${author} <agent@orvel.example> ${seconds} +0000\n`),
    ...data(Buffer.from(message)),
    Buffer.from(from ? `from refs/heads/${from}^0\ndeleteall\n` : 'deleteall\n'),
  ]
  // Git keeps no empty folders, so the entries that stand for them are left out.
  for (const [path, content] of tree)
    if (!path.endsWith('/')) parts.push(Buffer.from(`M 100644 inline ${path}\n`), ...data(content))
  await runGit(folder, ['fast-import', '--quiet'], Buffer.concat(parts))
}

export async function readTree(folder: string, branch: string): Promise<FileTree> {
  // With `-z` git ends entries with NUL and doesn't quote unusual paths, so each path can be taken
  // as it is.
  const list = String(await runGit(folder, ['ls-tree', '-r', '-z', `refs/heads/${branch}`]))
  const entries = list
    .split('\0')
    .filter((line) => line.includes(' blob '))
    .map((line) => ({
      id: line.split(/[ \t]/)[2],
      path: line.slice(line.indexOf('\t') + 1),
    }))
  // The answers come in the order of the ids, so they are matched to `entries` by position alone.
  const contents = await runGit(folder, ['cat-file', '--batch'], entries.map(({ id }) => `${id}\n`).join(''))
  const tree: FileTree = new Map()
  let place = 0
  for (const { path } of entries) {
    // Each answer is a line "id type size", the content and one line break. With an id of 40
    // digits and a size of 5, the first header takes 48 bytes, the content lies at 48 to 52, and
    // the next header begins at 54.
    const start = contents.indexOf('\n', place) + 1
    const size = Number(contents.toString('utf8', place, start).split(' ')[2])
    tree.set(path, contents.subarray(start, start + size))
    place = start + size + 1
  }
  return tree
}

/** What a branch has over another one, oldest first. */
export async function commitsSince(folder: string, base: string, branch: string): Promise<GitCommit[]> {
  const range = `refs/heads/${base}..refs/heads/${branch}`
  // NUL can't occur in a subject or a name, so it parts the fields without doubt. `%s` gives the
  // subject on one line, which lets each line be one commit.
  const log = await runGit(folder, ['log', '--reverse', '--format=%H%x00%s%x00%an%x00%aI', range])
  return String(log)
    .split('\n')
    .filter(Boolean)
    .map((line) => {
      const [sha = '', message = '', author = '', date = ''] = line.split('\0')
      return { sha, message, author, date }
    })
}

export async function branchTips(folder: string): Promise<Map<string, string>> {
  // `lstrip=2` cuts off only "refs/heads/", so "orvel/write-notes" keeps its slash. Ref names
  // can't hold a space, so the split gives exactly two parts.
  const list = await runGit(folder, [
    'for-each-ref',
    '--format=%(refname:lstrip=2) %(objectname)',
    'refs/heads',
  ])
  return new Map(
    String(list)
      .split('\n')
      .filter(Boolean)
      .map((line) => line.split(' ') as [string, string]),
  )
}
