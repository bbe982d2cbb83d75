/**
 * The ways to settle a file that an agent and somebody else have both changed. Each changes the project's files and then
 * records the decision; a step that fails ends it, and a new try begins with the first step.
 */
import type { FileConflict } from '@/chat/engine/message/chat-message'
import { errorStatus } from '@/core/api/errors'
import type { FileConflictResolution } from '@/core/endpoints/project-files'
import { projectsApi } from '@/core/endpoints/projects'
import { mimeTypeForPath } from '@/core/file-types'
import { baseNameOf, joinProjectPath, parentFolderOf, relativePath } from '@/files/project-paths'
import { requireFreePath } from '../tree/list-files'

/** The message that reported the conflict, and the session that it belongs to. */
export interface ConflictSource {
  projectId: string
  messageId?: string | undefined
  sessionId?: string | undefined
}

type Place = Pick<FileConflict, 'path' | 'conflictPath'>

function requireConflictMeta({ projectId, messageId, sessionId }: ConflictSource) {
  if (!projectId || !messageId || !sessionId)
    throw new Error(
      'Cannot record conflict resolution: missing message or session id. Re-open the conflict from the chat notice.',
    )
  return (conflict: Place, decision: Pick<FileConflictResolution, 'action' | 'new_path'>) =>
    projectsApi.recordFileConflictResolution(projectId, messageId, {
      session_id: sessionId,
      conflict_path: conflict.conflictPath,
      ...decision,
    })
}

const conflictUploadFile = (path: string, content: string | Blob): File => {
  const untyped = typeof content === 'string' ? 'text/plain' : content.type || 'application/octet-stream'
  return new File([content], baseNameOf(path), { type: mimeTypeForPath(path) ?? untyped })
}

const writeProjectFile = (projectId: string, path: string, content: string | Blob) =>
  projectsApi.uploadFiles(projectId, [conflictUploadFile(path, content)], parentFolderOf(path))

/** Leaves the project's file, after `write`, as the only one. */
async function settle(
  source: ConflictSource,
  conflict: Place,
  action: FileConflictResolution['action'],
  write?: () => Promise<unknown>,
): Promise<void> {
  const record = requireConflictMeta(source)
  await write?.()
  await projectsApi.deleteEntry(source.projectId, conflict.conflictPath).catch((failure: unknown) => {
    // An earlier try may have come as far as this and failed behind it.
    if (errorStatus(failure) !== 404) throw failure
  })
  await record(conflict, { action })
}

export const keepProjectFile = (source: ConflictSource, conflict: Place): Promise<void> =>
  settle(source, conflict, 'keep')

/** Where an earlier try that failed later on has left the copy: read, or under another name. */
const readCopies = new WeakMap<Place, Blob>()
const movedCopies = new WeakMap<Place, string>()

async function readIncomingCopy(projectId: string, conflict: Place): Promise<Blob> {
  try {
    const bytes = await projectsApi.getFileBlob(projectId, conflict.conflictPath)
    readCopies.set(conflict, bytes)
    return bytes
  } catch (failure) {
    const known = readCopies.get(conflict)
    if (known && errorStatus(failure) === 404) return known
    throw failure
  }
}

/** Byte for byte. `check` refuses to replace what the user hasn't seen. */
export const acceptIncomingFile = (
  source: ConflictSource,
  conflict: Place,
  check: (incoming: Blob) => Promise<void>,
): Promise<void> =>
  settle(source, conflict, 'replace', async () => {
    const incoming = await readIncomingCopy(source.projectId, conflict)
    await check(incoming)
    await writeProjectFile(source.projectId, conflict.path, incoming)
  })

export const writeMergedResult = (source: ConflictSource, conflict: Place, merged: string): Promise<void> =>
  settle(source, conflict, 'write', () => writeProjectFile(source.projectId, conflict.path, merged))

/** A bare name stays in the copy's folder; anything with a "/" counts from the project's root. */
export function resolveRenameTarget(conflictPath: string, typed: string): string {
  const target = relativePath(typed)
  if (!target) throw new Error('Enter a new file name or path')
  return relativePath(target.includes('/') ? target : joinProjectPath(parentFolderOf(conflictPath), target))
}

/** Keeps both files. */
export async function renameIncomingCopy(
  source: ConflictSource,
  conflict: Place,
  typed: string,
): Promise<void> {
  const new_path = resolveRenameTarget(conflict.conflictPath, typed)
  const record = requireConflictMeta(source)
  const { projectId } = source
  const place = movedCopies.get(conflict) ?? conflict.conflictPath
  if (new_path !== place) {
    await requireFreePath({ projectId, sessionId: undefined, isGitProject: false }, new_path)
    await projectsApi.moveEntry(projectId, place, new_path)
  }
  movedCopies.set(conflict, new_path)
  await record(conflict, { action: 'rename', new_path })
}

/** "docs/plan.md" gives "docs/plan-incoming.md". */
export function defaultIncomingRenamePath({ path, conflictPath }: Place): string {
  const name = baseNameOf(path)
  const dot = name.lastIndexOf('.')
  const end = dot > 0 ? dot : name.length
  const proposal = joinProjectPath(parentFolderOf(path), `${name.slice(0, end)}-incoming${name.slice(end)}`)
  return name ? proposal : conflictPath || path
}
