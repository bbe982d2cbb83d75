/** Files of a git project as the backend keeps them: on its main branch, and in the worktrees of sessions. */
import type { GitDirtyDiff } from '@host/bridge-records'
import type { GitAction, GitActionName } from '@/core/endpoints/project-git'
import { projectsApi } from '@/core/endpoints/projects'
import { textOf } from '@/core/json-record'
import type { GitActionAnswer } from '@/core/records'

interface SessionRef {
  projectId: string
  sessionId: string
}

interface DirectoryEntry {
  /** Relative to the root; may end with "/". */
  path: string
  is_folder: boolean
}

export interface SessionFile {
  content: string
  encoding?: string
}

type Result = GitActionAnswer['result']

async function send(projectId: string, action: GitAction, failure: string): Promise<Result> {
  const answer = await projectsApi.projectGitAction(projectId, action)
  if (!answer.ok) throw new Error(answer.error || failure)
  return answer.result
}

interface SessionAction {
  action: GitActionName
  payload?: Record<string, unknown>
}

async function sendForSession(
  { projectId, sessionId }: SessionRef,
  { action, payload }: SessionAction,
  failure: string,
): Promise<Result> {
  if (!projectId || !sessionId) throw new Error('Project and session are required')
  return send(projectId, { action, session_id: sessionId, ...(payload && { payload }) }, failure)
}

const required = (path: string, failure = 'path is required'): string => {
  if (!path) throw new Error(failure)
  return path
}

const entryPath = (path: string): string => path.trim().replaceAll(/^\/+|\/+$/g, '')

export async function readSessionFile({
  path,
  revision,
  ...session
}: SessionRef & { path: string; revision?: string }): Promise<SessionFile> {
  const payload = revision?.trim() ? { path, revision } : { path }
  const file = await sendForSession(session, { action: 'read_file', payload }, 'Failed to read file')
  if (!file) throw new Error('Empty file response')
  return { ...(file as Partial<SessionFile>), content: textOf(file.content) ?? '' }
}

export async function writeSessionFile({
  path,
  content,
  encoding = 'text',
  ...session
}: SessionRef & { path: string; content: string; encoding?: 'text' | 'base64' }): Promise<
  Record<string, unknown>
> {
  const payload = { path, content, encoding }
  return (await sendForSession(session, { action: 'write_file', payload }, 'Failed to write file')) ?? {}
}

export async function getSessionDirtyDiff(session: SessionRef): Promise<GitDirtyDiff> {
  const diff = await sendForSession(session, { action: 'dirty_diff' }, 'Failed to load dirty diff')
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

export async function restoreSessionPath({
  path: named,
  ...session
}: SessionRef & { path: string }): Promise<void> {
  const path = required(named.trim())
  await sendForSession(session, { action: 'restore_path', payload: { path } }, `Failed to restore ${path}`)
}

export async function createSessionFolder({
  path: named,
  ...session
}: SessionRef & { path: string }): Promise<void> {
  const path = required(entryPath(named))
  await sendForSession(
    session,
    { action: 'create_folder', payload: { path } },
    `Failed to create folder ${path}`,
  )
}

export async function deleteSessionPath({
  path: named,
  ...session
}: SessionRef & { path: string }): Promise<void> {
  const path = required(entryPath(named))
  await sendForSession(session, { action: 'delete_path', payload: { path } }, `Failed to delete ${path}`)
}

export async function moveSessionPath(move: SessionRef & { from: string; to: string }): Promise<void> {
  const from = required(entryPath(move.from), 'from and to are required')
  const to = required(entryPath(move.to), 'from and to are required')
  await sendForSession(move, { action: 'move_path', payload: { from, to } }, `Failed to move ${from} → ${to}`)
}

const entriesOf = (result: Result): DirectoryEntry[] =>
  (result?.entries as DirectoryEntry[] | undefined) ?? []

export async function listSessionDirectory({
  path = '',
  ...session
}: SessionRef & { path?: string }): Promise<DirectoryEntry[]> {
  const list = { action: 'list_directory', payload: { path } } as const
  return entriesOf(await sendForSession(session, list, 'Failed to list directory'))
}

export async function listMainDirectory({
  projectId,
  path = '',
}: {
  projectId: string
  path?: string
}): Promise<DirectoryEntry[]> {
  if (!projectId) throw new Error('Project is required')
  const list = { action: 'list_directory', payload: { path } } as const
  return entriesOf(await send(projectId, list, 'Failed to list main directory'))
}

/** What has changed in the worktree, by path. */
export async function getSessionFileStatuses(session: SessionRef): Promise<Record<string, unknown>> {
  const result = await sendForSession(session, { action: 'file_statuses' }, 'Failed to load file statuses')
  return (result?.statuses as Record<string, unknown> | undefined) ?? {}
}

/** Commits all that the worktree holds, in the backend's own words without a message. */
export async function commitSession(session: SessionRef, message = ''): Promise<void> {
  const payload = message ? { payload: { message } } : {}
  await sendForSession(session, { action: 'commit', ...payload }, 'Failed to commit changes')
}

export async function pushSession(session: SessionRef): Promise<void> {
  await sendForSession(session, { action: 'push' }, 'Failed to push changes')
}
