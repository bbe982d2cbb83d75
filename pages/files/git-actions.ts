/** Files of a git project as the backend keeps them: on its main branch, and in the worktrees of sessions. */
import type { GitDirtyDiff } from '@host/bridge-records'
import type { GitAction, GitActionName } from '@/core/endpoints/project-git'
import { projectsApi } from '@/core/endpoints/projects'
import { textOf } from '@/core/json-record'
import type { GitActionAnswer } from '@/core/records'

/**
 * Both ids must be non-empty, or the request is refused before it is sent.
 */
interface SessionRef {
  projectId: string
  sessionId: string
}

/** A file or folder of the session's worktree. */
interface SessionPath extends SessionRef {
  path: string
}

/**
 * The shape is taken from the answer by a cast and isn't checked at run time.
 */
interface DirectoryEntry {
  /** Relative to the root; may end with "/". */
  path: string
  is_folder: boolean
}

export interface SessionFile {
  content: string
  /**
   * Handed on as the backend gives it; the content isn't decoded here.
   */
  encoding?: string
}

type Result = GitActionAnswer['result']

/**
 * Every action of this module ends here, so a refusal by the backend always reaches the caller as
 * a thrown error. An empty error text gives way to the failure words, and a rejected call passes
 * through unchanged.
 */
async function send(projectId: string, action: GitAction, failure: string): Promise<Result> {
  const answer = await projectsApi.projectGitAction(projectId, action)
  if (!answer.ok) throw new Error(answer.error || failure)
  return answer.result
}

/**
 * Adds the session to the action. Without a payload the key is left out altogether instead of
 * being sent as undefined.
 */
async function sendForSession(
  { projectId, sessionId }: SessionRef,
  action: GitActionName,
  failure: string,
  payload?: Record<string, unknown>,
): Promise<Result> {
  if (!projectId || !sessionId) throw new Error('Project and session are required')
  return send(projectId, { action, session_id: sessionId, ...(payload && { payload }) }, failure)
}

/**
 * Refuses only the empty string, so callers must trim first: " " would pass.
 */
const required = (path: string, failure = 'path is required'): string => {
  if (!path) throw new Error(failure)
  return path
}

/**
 * Spaces go first, then the slashes at both ends: " /docs/new/ " becomes "docs/new" and "//"
 * becomes "", which `required` then refuses. Slashes inside the path stay.
 */
const entryPath = (path: string): string => path.trim().replaceAll(/^\/+|\/+$/g, '')

export async function readSessionFile({
  path,
  revision,
  ...session
}: SessionPath & { revision?: string }): Promise<SessionFile> {
  // A blank revision is left out of the payload, while any other is sent as given, untrimmed.
  const wanted = { path, ...(revision?.trim() && { revision }) }
  const file = await sendForSession(session, 'read_file', 'Failed to read file', wanted)
  if (!file) throw new Error('Empty file response')
  // The content must come after the spread to replace a missing one with an empty string; the
  // other fields are kept.
  return { ...(file as Partial<SessionFile>), content: textOf(file.content) ?? '' }
}

export async function writeSessionFile({
  path,
  content,
  ...session
}: SessionPath & { content: string }): Promise<void> {
  // The path goes out as given, and empty content is sent like any other.
  await sendForSession(session, 'write_file', 'Failed to write file', { path, content, encoding: 'text' })
}

export async function getSessionDirtyDiff(session: SessionRef): Promise<GitDirtyDiff> {
  const diff = await sendForSession(session, 'dirty_diff', 'Failed to load dirty diff')
  // A missing result becomes an empty object, so each field below falls back by itself and callers
  // get a complete diff with a count of 0.
  const { name_status, diff_stat, diff_patch, head_branch, changed_files_count } = (diff ??
    {}) as Partial<GitDirtyDiff>
  return {
    name_status: name_status ?? '',
    diff_stat: diff_stat ?? '',
    diff_patch: diff_patch ?? '',
    head_branch: head_branch ?? '',
    changed_files_count: changed_files_count ?? 0,
  }
}

export async function restoreSessionPath(file: SessionPath): Promise<void> {
  // Only spaces are trimmed here, so a leading slash is sent along.
  const path = required(file.path.trim())
  await sendForSession(file, 'restore_path', `Failed to restore ${path}`, { path })
}

export async function createSessionFolder(folder: SessionPath): Promise<void> {
  const path = required(entryPath(folder.path))
  await sendForSession(folder, 'create_folder', `Failed to create folder ${path}`, { path })
}

export async function deleteSessionPath(entry: SessionPath): Promise<void> {
  const path = required(entryPath(entry.path))
  await sendForSession(entry, 'delete_path', `Failed to delete ${path}`, { path })
}

/**
 * Both paths are cleaned and checked before the request, so a move to or from the root is refused.
 */
export async function moveSessionPath(move: SessionRef & { from: string; to: string }): Promise<void> {
  const from = required(entryPath(move.from), 'from and to are required')
  const to = required(entryPath(move.to), 'from and to are required')
  await sendForSession(move, 'move_path', `Failed to move ${from} → ${to}`, { from, to })
}

/**
 * A missing result and a result without entries both read as an empty folder.
 */
const entriesOf = (result: Result): DirectoryEntry[] =>
  (result?.entries as DirectoryEntry[] | undefined) ?? []

/**
 * An empty path, the default, stands for the root of the worktree.
 */
export async function listSessionDirectory({
  path = '',
  ...session
}: SessionRef & { path?: string }): Promise<DirectoryEntry[]> {
  return entriesOf(await sendForSession(session, 'list_directory', 'Failed to list directory', { path }))
}

export async function listMainDirectory({
  projectId,
  path = '',
}: {
  projectId: string
  path?: string
}): Promise<DirectoryEntry[]> {
  // This request bypasses `sendForSession` and its check, as it has no session to name, so the
  // project is checked here.
  if (!projectId) throw new Error('Project is required')
  const list = { action: 'list_directory', payload: { path } } as const
  return entriesOf(await send(projectId, list, 'Failed to list main directory'))
}

/** What has changed in the worktree, by path. */
export async function getSessionFileStatuses(session: SessionRef): Promise<Record<string, unknown>> {
  const result = await sendForSession(session, 'file_statuses', 'Failed to load file statuses')
  return (result?.statuses as Record<string, unknown> | undefined) ?? {}
}

/** Commits all that the worktree holds, in the backend's own words without a message. */
export async function commitSession(session: SessionRef, message = ''): Promise<void> {
  // An empty message sends no payload at all. One of spaces only still counts as a message and is
  // sent.
  await sendForSession(session, 'commit', 'Failed to commit changes', message ? { message } : undefined)
}

export async function pushSession(session: SessionRef): Promise<void> {
  await sendForSession(session, 'push', 'Failed to push changes')
}
