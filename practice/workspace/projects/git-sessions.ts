/**
 * The worktrees in which agents change a repository. Each has its branch: what lies in the worktree, what is
 * committed and what is pushed are three states of the same tree.
 */
import type { PullRequest, PullRequestCommit } from '@/core/endpoints/project-git'
import type { GitSession } from '@/core/records'

import { found, Refusal } from '../http/call'
import type { FileTree } from './file-tree'
import { fileStore } from './project-files'
import { branches } from '../seed/branches'
import type { BranchSeed } from '../seed/branches'
import { carryOver, changesBetween } from './tree-changes'
import type { Conversation } from '../talks/conversation-records'
import { isoAgo, isoNow, newId, worldPart } from '../world'
import type { StoredProject, World } from '../world'

/**
 * From `base` to `committed` is what a merge brings into "main"; from `committed` to `files` is
 * what a commit would take up. The maps must stay separate, since `files` is written in place.
 */
export interface Worktree {
  record: GitSession
  /** "main" as it was when the branch left it. */
  base: FileTree
  committed: FileTree
  files: FileTree
  commits: PullRequestCommit[]
  /** How many of the commits the remote has. */
  pushed: number
  pullRequest: PullRequest | null
}

export const AGENT_NAME = 'Orvel'

const worktrees = worldPart(() => new Map<string, Worktree>())

/** Every worktree of a repository: one for each agent thread that doesn't continue another's. */
export function worktreesOf(world: World, project: StoredProject): Worktree[] {
  // Worktrees are made the first time someone asks for them, so a branch leaves "main" as it
  // stands at that moment, not as it was when the conversation began.
  if (project.file_system_type !== 'git') throw new Refusal(409, 'This project has no repository.')
  return [...world.conversations.values()]
    .filter((one) => one.kind === 'agent' && one.project_id === project.id && !one.reuse_git_session_id)
    .map(
      ({ session_id, title }) =>
        worktrees(world).get(session_id) ?? addWorktree(world, project, session_id, title),
    )
}

/**
 * Searching the project's own list creates a worktree that is still due, and doesn't find a
 * session that belongs to another project.
 */
export const requireWorktree = (world: World, project: StoredProject, sessionId: unknown): Worktree =>
  found(
    worktreesOf(world, project).find(({ record }) => record.session_id === sessionId),
    'Git session not found.',
  )

/** Tells the conversations that work in the worktree. */
export function announceWorktree(
  world: World,
  { record: { session_id } }: Worktree,
  type: string,
  fields: object = {},
): void {
  // A conversation that continues another's worktree hears of it too. The message goes to its own
  // session, while the data names the session that owns the worktree.
  for (const one of world.conversations.values())
    if (one.session_id === session_id || one.reuse_git_session_id === session_id)
      world.announce.toSession(one.session_id, { type, data: { session_id, ...fields } })
}

/**
 * "Fix: the Tax!" becomes "fix-the-tax-" and then "fix-the-tax". The first replacement turns each
 * run into one dash, so at most one is left at either end. A title without Latin letters or digits
 * gives "changes".
 */
const branchName = (title: string): string =>
  title
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '') || 'changes'

function freeBranchName(world: World, sessionId: string, title: string): string {
  const name = `orvel/${branchName(title)}`
  // Names are compared across all projects of the world. If "orvel/write-notes" is taken, a
  // session whose id starts with "3f9a1c" gets "orvel/write-notes-3f9a1c".
  const isTaken = [...worktrees(world).values()].some(({ record }) => record.branch_name === name)
  return isTaken ? `${name}-${sessionId.slice(0, 6)}` : name
}

/** The first message tells what the branch is for. */
export function nameBranch(world: World, { session_id, title }: Conversation): void {
  const worktree = worktrees(world).get(session_id)
  // Once there is a commit the branch keeps its name. Without a worktree there is nothing to
  // rename: it takes the conversation's title when it is made.
  if (!worktree || worktree.commits.length > 0) return
  worktree.record.branch_name = freeBranchName(world, session_id, title)
  announceWorktree(world, worktree, 'git_session_status_invalidate')
}

function addWorktree(world: World, project: StoredProject, sessionId: string, title: string): Worktree {
  const { tree } = fileStore(world, project)
  const branch_name = freeBranchName(world, sessionId, title)
  // Each state gets its own map, so that a write in the worktree reaches neither "main" nor the
  // base.
  const worktree: Worktree = {
    record: { session_id: sessionId, status: 'active', branch_name },
    base: new Map(tree),
    committed: new Map(tree),
    files: new Map(tree),
    commits: [],
    pushed: 0,
    pullRequest: null,
  }
  worktrees(world).set(sessionId, worktree)
  const sample = branches[sessionId]
  if (sample) replay(world, worktree, sample)
  return worktree
}

/** Brings a branch to where its sample left it. */
function replay(
  world: World,
  worktree: Worktree,
  { name, commits, unsaved = {}, pullRequest }: BranchSeed,
): void {
  const write = (files: Record<string, string>) => {
    for (const [path, content] of Object.entries(files)) worktree.files.set(path, Buffer.from(content))
  }
  worktree.record.branch_name = name
  // The order matters: each commit holds only what differs from the one before, and a sample
  // commit that changes nothing would be refused.
  for (const { message, minutesAgo, files } of commits) {
    write(files)
    commitAll(world, worktree, AGENT_NAME, message, minutesAgo)
  }
  // Written after the last commit, these files stay uncommitted. The pull request comes last
  // because it needs a commit and marks all of them as pushed.
  write(unsaved)
  if (pullRequest) openPullRequest(worktree, pullRequest.number, pullRequest.title, pullRequest.body)
}

export function commitAll(
  world: World,
  worktree: Worktree,
  author: string,
  message: string,
  minutesAgo = 0,
): number {
  // The result is the number of paths that differ from the last commit, not the number of commits.
  // Files written and then put back don't count.
  const changed = changesBetween(worktree.committed, worktree.files).size
  if (changed === 0) throw new Refusal(409, 'There is nothing to commit.')
  const sha = newId().replaceAll('-', '') + newId().slice(0, 8)
  worktree.commits.push({
    sha,
    message: message || 'Update from worktree',
    author_name: author,
    authored_at: isoAgo(world, minutesAgo),
    url: `https://git.example/commit/${sha}`,
  })
  // A copy, because later writes go into `files` and would otherwise change what is committed.
  worktree.committed = new Map(worktree.files)
  return changed
}

export function pushBranch(worktree: Worktree): void {
  const { record, commits } = worktree
  worktree.pushed = commits.length
  // Only an active branch moves on. One with an open pull request, a conflict or a merge behind it
  // keeps its status, and one without commits stays active.
  if (record.status === 'active' && commits.length > 0) record.status = 'completed_pending_merge'
}

export function openPullRequest(
  worktree: Worktree,
  number: number,
  title: string,
  body: string,
): PullRequest {
  const { record } = worktree
  // Only an open pull request stands in the way; after a merge the same branch can have another.
  if (worktree.pullRequest?.state === 'open') throw new Refusal(409, 'There is a pull request already.')
  if (worktree.commits.length === 0)
    throw new Refusal(409, 'There are no commits for a pull request yet. Commit your changes first.')
  const url = `https://git.example/pull/${number}`
  // This has to come before the record is filled in: it may set "completed_pending_merge", which
  // "pr_open" then replaces.
  pushBranch(worktree)
  Object.assign(record, {
    status: 'pr_open',
    pr_number: number,
    pr_state: 'open',
    pr_title: title,
    pr_url: url,
  })
  worktree.pullRequest = {
    number,
    title,
    body,
    state: 'open',
    url,
    head: { ref: record.branch_name },
    base: { ref: 'main' },
  }
  return worktree.pullRequest
}

/** Takes the branch into "main". Gives the paths that both sides changed, which then stay as they are. */
export function mergeBranch(world: World, project: StoredProject, worktree: Worktree): string[] {
  const { tree } = fileStore(world, project)
  // Both sides are compared with the common base. If README was "A" there, is "B" on the branch
  // and "C" on "main", it is a conflict. If both made it "B", it is none, and a path that only one
  // side changed never is. Uncommitted files play no part in this.
  const mine = changesBetween(worktree.base, worktree.committed)
  const theirs = changesBetween(worktree.base, tree)
  const conflicts = [...mine.keys()].filter(
    (path) => theirs.has(path) && !worktree.committed.get(path)?.equals(tree.get(path) ?? Buffer.alloc(0)),
  )
  // The return comes before any tree is touched, so only the status changes and the merge can be
  // tried again.
  if (conflicts.length > 0) {
    worktree.record.status = 'conflict'
    return conflicts
  }
  // This copy has to be taken before the next line alters `tree` in place. It then receives
  // everything from the base to `files`, committed or not, so unsaved work survives the merge.
  const unsaved = new Map(tree)
  carryOver(tree, worktree.base, worktree.committed)
  carryOver(unsaved, worktree.base, worktree.files)
  // The merged "main" becomes the new base, so a later merge looks only at what changed since.
  // `tree` itself stays the project's live map, hence the copies.
  Object.assign(worktree, { base: new Map(tree), committed: new Map(tree), files: unsaved })
  worktree.pushed = worktree.commits.length
  worktree.record.status = 'merged'
  if (worktree.pullRequest) {
    Object.assign(worktree.pullRequest, { state: 'merged', merged_at: isoNow(world) })
    worktree.record.pr_state = 'merged'
  }
  return []
}
