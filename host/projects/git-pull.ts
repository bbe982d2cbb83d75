/** Brings the main checkout of a clone to where its remote is. */
import { existsSync } from 'node:fs'
import { mkdir, rename, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'

import { resolveUnderProject } from '../workspace-paths'
import { askGit, commitOf, git, NETWORK_TIMEOUT_MS } from './git'
import { gitName } from './git-names'
import { parseInstallationAuthUrl } from './installation-auth'
import { withInstallationRemote } from './installation-remote'
import { fetchLargeFiles } from './large-files'
import { changeFiles } from './one-at-a-time'
import { ignoreKept, inTheWay, putAside } from './put-aside'
import { checkedOutBranch } from './session-worktree'
import { refuseClaimOnSessions } from './sessions-folder'

/**
 * Moves the main checkout to the remote's tip. What somebody has written there keeps its place until the remote has
 * something newer, and then stays beside it.
 */
export async function gitPullLatest(
  root: string,
  cloneUrl: string,
  branchName: string,
): Promise<{ updated: boolean }> {
  const branch = gitName('branch', branchName)
  if (!parseInstallationAuthUrl(cloneUrl))
    throw new Error('Missing GitHub App installation credentials for pull. Reconnect the Git integration.')
  const before = await commitOf(root)
  await withInstallationRemote(root, 'origin', cloneUrl, async (installation) => {
    // Without a depth: cut off at the new tip, the history would lose what session branches have in common with it.
    // By name: a fetch for a session may run beside this one, and both would write FETCH_HEAD.
    const tip = `refs/remotes/origin/${branch}`
    await git(root, ['fetch', 'origin', `+refs/heads/${branch}:${tip}`], {
      installation,
      timeoutMs: NETWORK_TIMEOUT_MS,
    })
    await refuseClaimOnSessions(root, tip)
    await fetchLargeFiles(root, tip, installation, (await commitOf(root, tip)) !== before)
    // What is saved after the look at what there is to keep would be lost.
    await changeFiles(root, () => moveTo(root, branch, tip))
  })
  return { updated: (await commitOf(root)) !== before }
}

async function moveTo(root: string, branch: string, tip: string): Promise<void> {
  // Large files are copied to their places, which takes as long as a network does.
  const limit = { timeoutMs: NETWORK_TIMEOUT_MS }
  await keepOverwritten(root, tip)
  const [head, newest] = (await git(root, ['rev-parse', 'HEAD', tip])).split('\n')
  /** There as long as files are on their way. */
  const mark = join(root, '.git', 'orvel-moving')
  const wasCutOff = existsSync(mark)
  const isThere = head === newest && (await checkedOutBranch(root)) === branch
  if (isThere && !wasCutOff && !(await git(root, ['ls-files', '--deleted']))) return
  // On a full disk this fails, before anything has moved.
  await writeFile(mark, '')
  const kept = await keepEdited(root, tip)
  // Half of a file would return as if somebody had written it.
  const returning = wasCutOff ? [] : kept
  try {
    await git(root, ['checkout', branch, '--'], limit)
    await git(root, ['reset', '--hard', tip], limit)
  } catch {
    // By force: a merge that somebody has begun here would stand in the way for good.
    const place = (await isInSession(root, branch)) ? ['--detach', tip] : ['-B', branch, tip]
    await git(root, ['checkout', '--force', ...place, '--'], limit)
  } finally {
    for (const { kept, place } of returning) await putBack(kept, place)
  }
  await rm(mark)
}

async function putBack(kept: string, place: string): Promise<void> {
  try {
    await mkdir(dirname(place), { recursive: true })
    await rename(kept, place)
  } catch (error) {
    console.warn(`[project-git] ${kept} stays beside its place: ${(error as Error).message}`)
  }
}

/** Whether a session stands on the branch: moved from here, it would lose commits, and take back those of others. */
async function isInSession(root: string, branch: string): Promise<boolean> {
  const [, ...sessions] = (await git(root, ['worktree', 'list', '--porcelain'])).split('\n\n')
  return sessions.some((session) => session.split('\n').includes(`branch refs/heads/${branch}`))
}

/**
 * Files that git doesn't know stay, also where the tip has others, or folders, of the same name: those that are not on
 * the disk yet, or not in the commit that is given.
 */
export async function keepOverwritten(root: string, tip: string, ...commit: 'HEAD'[]): Promise<void> {
  const missingSince = async (...commits: string[]) => {
    const list = ['diff', '--name-only', '--no-renames', '--diff-filter=D', '-z', ...commits, '--']
    return (await git(root, list)).split('\0').filter(Boolean)
  }
  const ignoresCase = (await git(root, ['config', 'core.ignoreCase']).catch(() => '')).trim() === 'true'
  const onDisk = (name: string) => (ignoresCase ? name.toLowerCase() : name)
  const given = new Set((await missingSince('HEAD', tip)).map(onDisk))
  for (const path of await missingSince(tip, ...commit)) {
    // Git takes no such name over. The file that it would name is not the project's.
    if (!resolveUnderProject(root, path)) continue
    const entry = await inTheWay(root, path)
    if (!entry || given.has(onDisk(entry))) continue
    if (entry === path && (await isAsIn(tip, root, path))) continue
    // Under its new name, the next commit of a session would publish what git was told to ignore.
    if (commit.length > 0) await ignoreKept(root)
    await putAside(join(root, entry))
  }
}

async function isAsIn(commit: string, root: string, path: string, ...options: string[]): Promise<boolean> {
  const hash = await git(root, ['hash-object', ...options, '--', path]).catch(() => '')
  return hash === (await git(root, ['rev-parse', `${commit}:${path}`]).catch(() => null))
}

/**
 * Puts aside what somebody has written into files of the main copy. Other line ends alone are no edit. Answers what can
 * return to its place: the remote has nothing newer there.
 */
async function keepEdited(root: string, tip: string): Promise<{ kept: string; place: string }[]> {
  const changedSince = async (commit: string, kinds: string) => {
    // A pull touches nothing in a submodule.
    const ignored = ['--ignore-submodules', '--ignore-cr-at-eol']
    const counts = ['diff', '--numstat', '--no-renames', `--diff-filter=${kinds}`, ...ignored, '-z']
    const lines = (await git(root, [...counts, commit, '--'])).split('\0')
    return lines.flatMap((line) => /^(?!0\t0\t)[\d-]+\t[\d-]+\t(.+)$/s.exec(line)?.[1] ?? [])
  }
  // What was committed here and published nowhere is an edit like any other, a remote that was written anew is none.
  const published = (await askGit(root, ['merge-base', '--fork-point', tip, 'HEAD']))?.trim() || 'HEAD'
  const edited = await changedSince(published, 'AMT')
  if (edited.length === 0) return []
  const isLost = new Set(await changedSince(tip, 'AMT'))
  const news = await git(root, ['diff', '--name-only', '--no-renames', '-z', published, tip, '--'])
  const isNewer = new Set(news.split('\0'))
  const returning: { kept: string; place: string }[] = []
  for (const path of edited) {
    if (!isLost.has(path) || !resolveUnderProject(root, path)) continue
    // Whole in the commit, where git expects the note of a large file.
    if (await isAsIn(published, root, path, '--no-filters')) continue
    const place = join(root, path)
    const kept = await putAside(place)
    if (!isNewer.has(path)) returning.push({ kept, place })
  }
  return returning
}
