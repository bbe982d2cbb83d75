/** Repositories: the worktrees of agent sessions, their commits, pull requests and merges. */
import type { PullRequest, PullRequestCommit, PullRequestFile } from '@/core/endpoints/project-git'
import type { GitActionAnswer, GitSession, GitSessionStatus } from '@/core/records'

import { get, patch, post, Refusal, Reply, text } from '../http/call'
import type { CallContext } from '../http/call'
import { addFolder, cleanPath, listFolder, moveEntry, removeEntry } from '../projects/file-tree'
import {
  announceWorktree,
  commitAll,
  mergeBranch,
  openPullRequest,
  pushBranch,
  requireWorktree,
  worktreesOf,
} from '../projects/git-sessions'
import type { Worktree } from '../projects/git-sessions'
import { accountOf, requireProject } from '../people/people'
import { fileStore, readFile } from '../projects/project-files'
import { openRemote } from '../projects/repositories'
import { changesBetween, diffsBetween } from '../projects/tree-changes'
import type { FileDiff } from '../projects/tree-changes'

const LETTERS = { added: 'A', modified: 'M', deleted: 'D' }

/**
 * Routes with the session in their address use the default; the action route passes the id from
 * its body instead.
 */
const worktreeOf = (context: CallContext, sessionId: unknown = context.params.sessionId): Worktree =>
  requireWorktree(context.world, requireProject(context), sessionId)

/**
 * Counts what the branch has committed against its base. Edits that are not committed yet show up
 * in `dirty_count` of countsOf, not here. Without commits there is no head, and the sha is null.
 */
const recordOf = ({ record, base, committed, commits }: Worktree) => ({
  ...record,
  head_commit_sha: commits.at(-1)?.sha ?? null,
  changed_files_count: changesBetween(base, committed).size,
})

/**
 * `pushed` is a number of commits, not a flag: with 5 commits of which 3 are pushed, the branch is
 * 2 ahead.
 */
const countsOf = ({ committed, files, commits, pushed }: Worktree) => ({
  dirty_count: changesBetween(committed, files).size,
  ahead_count: commits.length - pushed,
  ahead_state: 'known' as const,
})

/**
 * Writes the diffs as text in the manner of git: a changed file gives "M", a tab and its path in
 * `name_status`, and "src/a.ts | +3 -1" in `diff_stat`. The count covers the same list, so the
 * four fields agree.
 */
const describeDiffs = (diffs: FileDiff[]) => ({
  name_status: diffs.map(({ word, path }) => `${LETTERS[word]}\t${path}`).join('\n'),
  diff_stat: diffs.map((one) => `${one.path} | +${one.additions} -${one.deletions}`).join('\n'),
  diff_patch: diffs.map(({ path, patch: lines }) => `--- a/${path}\n+++ b/${path}\n${lines}`).join('\n'),
  changed_files_count: diffs.length,
})

/**
 * Splitting an empty text gives one empty line; the filter drops it, so no listing means an empty
 * array and callers can test its length.
 */
const linesOf = (listing: unknown): string[] => text(listing).split('\n').filter(Boolean)

/** A sentence from what changed, as a model would write it. */
const draftMessage = (paths: string[]): string => {
  // Folders and everything from the first dot are cut: "src/app.test.ts" becomes "app". The set
  // then merges "app.ts" and "app.css" into one name.
  const names = [...new Set(paths.map((path) => path.slice(path.lastIndexOf('/') + 1).replace(/\..*$/, '')))]
  // Three names at most: a, b, c and d give "Change a, b, c and more". With no paths the message
  // is empty.
  return names.length === 0
    ? ''
    : `Change ${names.slice(0, 3).join(', ')}${names.length > 3 ? ' and more' : ''}`
}

type Result = GitActionAnswer['result']
/**
 * An action may return nothing; the route then answers with an empty result.
 */
type Action = (context: CallContext, payload: Record<string, unknown>, worktree: Worktree) => Result | void

/**
 * Wraps an action that alters the worktree, so that its status is announced afterwards. The order
 * matters: whoever asks again on the announcement must find the change made, and an action that
 * throws announces nothing.
 */
const changing =
  (change: Action): Action =>
  (context, payload, worktree) => {
    const result = change(context, payload, worktree)
    announceWorktree(context.world, worktree, 'git_session_status_invalidate')
    return result
  }

/** What may be asked of a worktree, by the name that the request's `action` gives. */
const actions: Record<string, Action> = {
  // An empty path means the root and goes to listFolder as it is, without passing cleanPath.
  list_directory: (_, { path }, { files }) => ({ entries: listFolder(files, text(path) && cleanPath(path)) }),
  read_file: (context, { path, revision }, { files, committed }) => {
    // Whatever `revision` holds, it selects the last committed state; it does not look up a
    // particular commit.
    const content = readFile(context, revision ? committed : files, cleanPath(path))
    // A zero byte marks the content as binary. That goes out as base64, since decoding it as UTF-8
    // could lose bytes.
    const isText = !content.includes(0)
    return { content: content.toString(isText ? 'utf8' : 'base64'), encoding: isText ? 'text' : 'base64' }
  },
  write_file: changing((_, { path, content, encoding }, { files }) => {
    // Only the working files change. The committed state stays, and the difference between the two
    // is what counts as dirty.
    files.set(cleanPath(path), Buffer.from(text(content), encoding === 'base64' ? 'base64' : 'utf8'))
    return {}
  }),
  create_folder: changing((_, { path }, { files }) => addFolder(files, cleanPath(path))),
  delete_path: changing((_, { path }, { files }) => void removeEntry(files, cleanPath(path))),
  move_path: changing((_, { from, to }, { files }) => void moveEntry(files, cleanPath(from), cleanPath(to))),
  restore_path: changing((_, payload, { files, committed }) => {
    // A path that was committed gets that content back, even after a deletion. One that was never
    // committed is removed, since undoing a new file means it goes. An empty file is restored
    // properly, because an empty buffer is still truthy.
    const path = cleanPath(payload.path)
    const content = committed.get(path)
    if (content) files.set(path, content)
    else removeEntry(files, path)
  }),
  // Compares the working files with the last commit, not with the base, so committed work no
  // longer appears.
  file_statuses: (_, __, { files, committed }) => ({
    statuses: Object.fromEntries(changesBetween(committed, files)),
  }),
  dirty_diff: (_, __, { files, committed, record }) => ({
    ...describeDiffs(diffsBetween(committed, files)),
    head_branch: record.branch_name,
  }),
  detect_changes: (_, __, worktree) => countsOf(worktree),
  commit: changing(({ world, userId }, { message }, worktree) => ({
    dirty_committed: commitAll(world, worktree, accountOf(world, userId).name, text(message)),
  })),
  push: changing((_, __, worktree) => pushBranch(worktree)),
  /** A desktop tells of the commits that only its own machine has. */
  draft_pull_request: (_, local, { base, committed, commits, record }) => {
    // Each line of the log is an id, a space and the message: "a1b2c3 Fix header" gives "Fix
    // header".
    const unseen = linesOf(local.commits_log).map((line) => line.slice(line.indexOf(' ') + 1))
    // The log is turned round to match `commits`, which has its newest entry last. The title below
    // is taken from the end, so it is the newest message in both cases.
    const messages = unseen.length > 0 ? unseen.toReversed() : commits.map(({ message }) => message)
    return {
      title: messages.at(-1) ?? '',
      body: messages.map((message) => `- ${message}`).join('\n'),
      commits_ahead: messages.length,
      changed_files_count: linesOf(local.name_status).length || diffsBetween(base, committed).length,
      head_branch: record.branch_name,
      base_branch: 'main',
      head_commit_sha: text(local.head_commit_sha) || (commits.at(-1)?.sha ?? ''),
      used_llm: messages.length > 0,
    }
  },
  // Not wrapped in `changing`, as it sends an announcement of its own that carries the pull
  // request.
  create_pull_request: (context, { title, body }, worktree) => {
    // Numbers run on across the project's sessions, and one without a pull request counts as 40.
    // The first therefore gets 41, and with 41 and 43 taken the next is 44.
    const numbers = worktreesOf(context.world, requireProject(context)).map(
      ({ record }) => record.pr_number ?? 40,
    )
    const pullRequest = openPullRequest(worktree, Math.max(...numbers) + 1, text(title), text(body))
    announceWorktree(context.world, worktree, 'git_session_pr_created', { pull_request: pullRequest })
    return { pull_request: pullRequest }
  },
  discard_session: changing((_, __, { record }) => {
    // Only the status changes; the files and commits of the worktree are left as they are.
    record.status = 'discarded'
    return { status: record.status }
  }),
}

function merge(context: CallContext, worktree: Worktree): GitActionAnswer | Reply {
  // An empty list means that the merge went through. Otherwise it holds the paths that both sides
  // changed, and nothing is announced.
  const conflicts = mergeBranch(context.world, requireProject(context), worktree)
  if (conflicts.length === 0) {
    announceWorktree(context.world, worktree, 'git_session_merged')
    return { ok: true, result: { status: 'merged', conflicts } }
  }
  const error = `Both sides changed ${conflicts.join(', ')}.`
  // A Reply and not a Refusal, because the page needs the list of conflicts along with the
  // sentence.
  return new Reply(409, { ok: false, result: { status: 'conflict', conflicts }, error })
}

const pullRequestOf = (context: CallContext) => {
  const worktree = worktreeOf(context)
  if (!worktree.pullRequest) throw new Refusal(404, 'There is no pull request yet.')
  // The copy gives callers a `pullRequest` that the compiler knows to be present. It is shallow: a
  // field set on it would not reach the worktree.
  return { ...worktree, pullRequest: worktree.pullRequest }
}

export const projectGit = [
  post<Record<string, unknown>>('/projects/:projectId/git/local-clone-credentials', async (context) => {
    const project = requireProject(context)
    const { url, authenticatedUrl } = await openRemote(context.world, project)
    return { authenticated_clone_url: authenticatedUrl, clone_url: url, default_branch: 'main' }
  }),

  post('/projects/:projectId/git/reprovision', (context) => {
    const { git_binding } = requireProject(context)
    if (!git_binding) throw new Refusal(409, 'This project has no repository.')
    // The answer goes out while the status is still "pending", and four seconds later on the
    // world's clock it turns "ready". Nobody waits for that promise, and its signal is never
    // aborted, so the change comes after the request has ended.
    git_binding.provisioning_status = 'pending'
    const ready = () => void (git_binding.provisioning_status = 'ready')
    void context.world.pause(4000, new AbortController().signal).then(ready)
    return { git_binding }
  }),

  post<GitActionAnswer>('/projects/:projectId/git/action', (context) => {
    const { action, session_id, payload = {} } = context.body
    const project = requireProject(context)
    // Without a session there is no worktree, so the listing comes from the project's own store.
    // The other actions need a session and go on to worktreeOf.
    if (action === 'list_directory' && !session_id) {
      const { path } = payload as Record<string, unknown>
      const { tree } = fileStore(context.world, project)
      return { ok: true, result: { entries: listFolder(tree, text(path) && cleanPath(path)) } }
    }
    const worktree = worktreeOf(context, session_id)
    // Handled apart from `actions`, since a merge can answer with a whole Reply and its status.
    if (action === 'merge_local') return merge(context, worktree)
    // Only the object's own names count. A plain lookup of "constructor" would find an inherited
    // function and run it.
    const run = Object.hasOwn(actions, text(action)) ? actions[text(action)] : undefined
    if (!run) throw new Refusal(400, `There is no git action ${text(action)}.`)
    // A refusal inside an action becomes an ordinary answer with `ok: false`, and other errors
    // travel on. Refusals from before this point, such as an unknown action, keep their own
    // status.
    try {
      return { ok: true, result: run(context, payload as Record<string, unknown>, worktree) ?? {} }
    } catch (failure) {
      if (failure instanceof Refusal) return { ok: false, error: failure.message }
      throw failure
    }
  }),

  get<{ sessions: GitSession[] }>('/projects/:projectId/git/sessions', (context) => ({
    sessions: worktreesOf(context.world, requireProject(context)).map(recordOf),
  })),
  get<GitSession>('/projects/:projectId/git/sessions/:sessionId', (context) => recordOf(worktreeOf(context))),
  get<GitSessionStatus>('/projects/:projectId/git/sessions/:sessionId/status', (context) => {
    const worktree = worktreeOf(context)
    return { success: true, ...countsOf(worktree), head_branch: worktree.record.branch_name }
  }),

  patch<GitSession>('/projects/:projectId/git/sessions/:sessionId', (context) => {
    const worktree = worktreeOf(context)
    const name = text(context.body.branch_name).trim()
    // The first character must be a letter, digit or underscore; dots, slashes and hyphens may
    // follow. "feature/login-2" passes, while "-x", "a b" and an empty name are refused.
    if (!/^[\w][\w./-]*$/.test(name)) throw new Refusal(400, 'This is no name for a branch.')
    // The worktree itself is left out of the comparison, so saving an unchanged name is no
    // conflict.
    const isTaken = worktreesOf(context.world, requireProject(context)).some(
      (other) => other !== worktree && other.record.branch_name === name,
    )
    if (isTaken) throw new Refusal(409, `There is a branch ${name} already.`)
    worktree.record.branch_name = name
    return recordOf(worktree)
  }),

  post<{ message: string; used_llm?: boolean }>(
    '/projects/:projectId/git/sessions/:sessionId/commit-message/draft',
    (context) => {
      const { committed, files } = worktreeOf(context)
      // The path stands after the last tab. For a rename, which lists the old and the new path,
      // this picks the new one.
      const told = linesOf(context.body.name_status).map((line) => line.slice(line.lastIndexOf('\t') + 1))
      // What the desktop tells goes first, since its changes may not be in this worktree. Without
      // a list, the uncommitted changes here are used.
      const paths = told.length > 0 ? told : [...changesBetween(committed, files).keys()]
      return { message: draftMessage(paths), used_llm: true }
    },
  ),

  /** A desktop has pushed the branch, or asks for both steps here. */
  post('/projects/:projectId/git/sessions/:sessionId/commit-push', (context) => {
    const { world, userId, body } = context
    const worktree = worktreeOf(context)
    // With `branch_pushed` the commit is skipped, and so it is when nothing has changed, which
    // avoids an empty commit. The push below follows in each case.
    if (!body.branch_pushed && changesBetween(worktree.committed, worktree.files).size > 0)
      commitAll(world, worktree, accountOf(world, userId).name, text(body.message))
    pushBranch(worktree)
    announceWorktree(context.world, worktree, 'git_session_status_invalidate')
    // Read after the commit and the push, so the record already has the new head and file count.
    return recordOf(worktree)
  }),

  get<{ pull_request: PullRequest }>(
    '/projects/:projectId/git/sessions/:sessionId/pull-request',
    (context) => ({
      pull_request: pullRequestOf(context).pullRequest,
    }),
  ),
  get<{ files: PullRequestFile[] }>(
    '/projects/:projectId/git/sessions/:sessionId/pull-request/files',
    (context) => {
      // Takes the committed state against the base, so edits that are not committed yet are not
      // part of the pull request.
      const { base, committed } = pullRequestOf(context)
      // `path` and `word` are renamed for the page, with "deleted" becoming "removed"; the other
      // fields of the diff pass through unchanged.
      const files = diffsBetween(base, committed).map(({ path, word, ...change }) => ({
        filename: path,
        status: word === 'deleted' ? 'removed' : word,
        ...change,
      }))
      return { files }
    },
  ),
  get<{ commits: PullRequestCommit[] }>(
    '/projects/:projectId/git/sessions/:sessionId/pull-request/commits',
    (context) => ({
      commits: pullRequestOf(context).commits,
    }),
  ),
]
