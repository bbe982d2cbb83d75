/**
 * The remote of each git project. What changes here reaches it before somebody clones or pulls, and what a desktop
 * pushes shows here at once: both sides tell one story.
 */
import { Refusal } from '../http/call'
import type { FileTree } from './file-tree'
import { branchTips, commitsSince, readTree, writeCommit } from './git-objects'
import type { GitRemote } from './git-remotes'
import { AGENT_NAME, type Worktree, worktreesOf } from './git-sessions'
import { fileStore } from './project-files'
import { changesBetween } from './tree-changes'
import { isoNow, newId, worldPart } from '../world'
import type { StoredProject, World } from '../world'

/**
 * `branches` records the last state that both sides agreed on. A workspace tree that differs from
 * it has to be published; a tip that differs was pushed by a desktop.
 */
interface Repository {
  remote: GitRemote
  /** What each branch holds there. */
  branches: Map<string, { tip: string; tree: FileTree }>
}

const MAIN = 'main'

const repositories = worldPart(() => new Map<string, Promise<Repository>>())

/** The remote with everything that is published. */
export async function openRemote(world: World, project: StoredProject): Promise<GitRemote> {
  // This comes first because it refuses a project without a repository before a remote is made for
  // it.
  const worktrees = worktreesOf(world, project)
  const { gitRemotes } = world
  if (!gitRemotes)
    throw new Refusal(
      409,
      'Install git, and the practice workspace has a real remote. Until then, work in the cloud.',
    )
  const create = async (): Promise<Repository> => ({
    remote: await gitRemotes.create(newId(), () => receivePush(world, project)),
    branches: new Map(),
  })
  // Each call hangs its work on the promise stored last and stores its own in turn, so the map
  // works as a queue for each project and two calls never write to one repository at the same
  // time.
  const opened = repositories(world).get(project.id) ?? create()
  /** One after the other: two windows may ask at once. */
  const published = opened.then(async (repository) => {
    const message = repository.branches.has(MAIN) ? 'Merge' : 'Begin'
    // "main" goes first, since a branch that is new to the remote begins where "main" stands
    // there.
    await publish(world, repository, MAIN, fileStore(world, project).tree, message)
    // Only the newest committed tree is kept, so a branch is published when all its commits are
    // pushed. With 2 of 3 pushed, the tree would give away the third, and the branch waits.
    for (const { record, committed, commits, pushed } of worktrees)
      if (pushed > 0 && pushed === commits.length)
        await publish(world, repository, record.branch_name, committed, commits.at(-1)!.message ?? '')
    return repository
  })
  repositories(world).set(project.id, published)
  // Without this, every later call would wait on the failed promise and fail as well. Whoever made
  // this call still gets the error from the `await` below.
  published.catch(() => repositories(world).delete(project.id)) // The next one begins anew.
  return (await published).remote
}

async function publish(
  world: World,
  { remote, branches }: Repository,
  branch: string,
  tree: FileTree,
  message: string,
): Promise<void> {
  const known = branches.get(branch)
  // Opening a remote again without changes adds no commit, so clones have nothing new to fetch.
  if (known && changesBetween(known.tree, tree).size === 0) return
  // A known branch goes on from its own tip and a new one from "main"; "main" itself begins
  // without a parent.
  const from = known ? branch : branches.has(MAIN) ? MAIN : undefined
  const commit = { message, author: AGENT_NAME, date: isoNow(world) }
  await writeCommit(remote.folder, branch, tree, commit, from)
  // With the tip remembered, `receivePush` can tell a commit written here from one that a desktop
  // pushed.
  const tip = (await branchTips(remote.folder)).get(branch) ?? ''
  // A copy, because "main" is changed in place later and would otherwise always seem to be
  // published already.
  branches.set(branch, { tip, tree: new Map(tree) })
}

/** Takes over what a desktop has pushed. */
async function receivePush(world: World, project: StoredProject): Promise<void> {
  // Waiting for the stored promise also waits for a publishing that is still under way, so its
  // commits aren't mistaken for a push.
  const repository = await repositories(world).get(project.id)
  if (!repository) return
  const { remote, branches } = repository
  for (const [branch, tip] of await branchTips(remote.folder)) {
    if (branches.get(branch)?.tip === tip) continue
    const tree = await readTree(remote.folder, branch)
    branches.set(branch, { tip, tree })
    if (branch === MAIN) {
      const { tree: files } = fileStore(world, project)
      // The map is refilled, not replaced, because the file store and everything that reads "main"
      // hold this same one.
      files.clear()
      for (const [path, content] of tree) files.set(path, content)
    }
    const worktree = worktreesOf(world, project).find(({ record }) => record.branch_name === branch)
    if (worktree) await showPushed(worktree, remote, branch, tree)
  }
}

async function showPushed(
  worktree: Worktree,
  { folder }: GitRemote,
  branch: string,
  tree: FileTree,
): Promise<void> {
  // Counted from the remote's "main", so the list replaces the session's commits as a whole,
  // including those it had before the push.
  const commits = await commitsSince(folder, MAIN, branch)
  // With `pushed` equal to the number of commits and the same tree as in `branches`, the next
  // publishing finds nothing to do. `files` gets its own copy because it is written in place.
  Object.assign(worktree, {
    committed: tree,
    files: new Map(tree),
    commits: commits.map(({ sha, message, author, date }) => ({
      sha,
      message,
      author_name: author,
      authored_at: date,
      url: `https://git.example/commit/${sha}`,
    })),
    pushed: commits.length,
  })
}
