/** Reads, writes and lists the files of a project, or of a session's worktree, straight from the disk. */
import { type FileHandle, mkdir, open, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'

import type { ProjectRef, RequestAnswer, RequestArgs } from '../bridge'
import { failure } from '../failure'
import { resolveForAccess, sessionWorktreeRoot, workspaceProjectRoot } from '../workspace-paths'
import { collectWorktreeFileStatuses } from './file-statuses'
import { walkLocalTree } from './file-tree'
import { whyMissing } from './large-files'
import { changeFiles } from './one-at-a-time'
import { noteSaved } from './synced-files'

type Answer<Name extends 'projectFilesRead' | 'projectFilesWrite' | 'projectFilesList'> = Promise<
  RequestAnswer<Name>
>

/**
 * `||` and not `??`, since the message of an error may be an empty string, which would tell the
 * user nothing.
 */
const messageOr = (error: unknown, otherwise: string) => failure((error as Error).message || otherwise)

/** The session's worktree when a session is named, else the project's main folder. */
function rootOf({ workspaceId, projectId, sessionId }: ProjectRef & { sessionId?: string }) {
  // An id of blanks alone counts as none and leads to the main folder.
  const isWorktree = Boolean(sessionId?.trim())
  const path = isWorktree
    ? sessionWorktreeRoot(workspaceId, projectId, sessionId!)
    : workspaceProjectRoot(workspaceId, projectId)
  const missing = `${isWorktree ? 'worktree' : 'project'} directory not found locally`
  return { path, isWorktree, missing }
}

/**
 * Null for whatever makes stat fail, not only for a missing entry. It follows links, so it tells
 * of what a link leads to.
 */
const entryAt = (path: string) => stat(path).catch(() => null)

export async function readProjectFile(
  options: RequestArgs<'projectFilesRead'>[0],
): Answer<'projectFilesRead'> {
  if (!options.workspaceId || !options.projectId || !options.path)
    return failure('workspaceId, projectId, and path are required')
  const root = rootOf(options)
  // Without this a lost worktree would be reported as a missing file. For the main folder that
  // answer is accepted.
  if (root.isWorktree && !(await entryAt(root.path))) return failure(root.missing)
  const path = await resolveForAccess(root.path, options.path)
  if (!path) return failure('invalid path')
  const entry = await entryAt(path)
  if (!entry) return failure('file not found locally')
  if (!entry.isFile()) return failure('not a file')
  try {
    const content = await readFile(path)
    // Judged by the content just read: a reason found here is answered as a failure instead of the
    // bytes. Base64 carries content that is no text unharmed.
    const missing = await whyMissing(root.path, options.path, content)
    return missing ? failure(missing) : { success: true, contentBase64: content.toString('base64') }
  } catch (error) {
    return messageOr(error, 'failed to read file')
  }
}

export async function writeProjectFile(
  options: RequestArgs<'projectFilesWrite'>[0],
): Answer<'projectFilesWrite'> {
  const { workspaceId, projectId, content } = options
  if (!workspaceId || !projectId || !options.path)
    return failure('workspaceId, projectId, and path are required')
  // An empty string passes: it empties the file, and the answer tells of 0 bytes.
  if (typeof content !== 'string') return failure('content is required')
  const root = rootOf(options)
  // All checks of the disk happen inside the queued work, so they see what earlier changes left.
  // The sync queues under the same key for the main folder; each worktree has a queue of its own.
  return changeFiles(root.path, () => writeBelow(root, options.path, content))
}

async function writeBelow(
  root: ReturnType<typeof rootOf>,
  relPath: string,
  content: string,
): Answer<'projectFilesWrite'> {
  // Has to come before the recursive mkdir below, which would otherwise create the missing root
  // along with the parents.
  if (!(await entryAt(root.path))) return failure(root.missing)
  const path = await resolveForAccess(root.path, relPath)
  if (!path) return failure('invalid path')
  let entry
  try {
    // Only ENOENT means a new file. With `entryAt` a path that can't be examined would pass for
    // one.
    entry = await stat(path).catch(ignoreMissing)
  } catch (error) {
    return messageOr(error, 'failed to stat path')
  }
  if (entry?.isDirectory()) return failure('path is a directory')
  // Counted in bytes, not characters: "é" gives 2.
  const bytes = Buffer.from(content)
  try {
    if (entry?.isFile()) await replaceContent(path, bytes)
    else {
      await mkdir(dirname(path), { recursive: true })
      await writeFile(path, bytes, { flush: true }).catch(async (error) => {
        await rm(path, { force: true }) // Half a file would be taken for a whole one.
        throw error
      })
    }
  } catch (error) {
    return messageOr(error, 'failed to write file')
  }
  // Only after the write has succeeded, and only for the main folder, the one that is synced. The
  // sync can then replace these bytes with a newer version without keeping a copy beside it.
  if (!root.isWorktree) await noteSaved(root.path, relPath, bytes)
  return { success: true, bytesWritten: bytes.length }
}

function ignoreMissing(error: NodeJS.ErrnoException) {
  if (error.code === 'ENOENT') return null
  throw error
}

/** Writes in place. On a full disk the file keeps what it held: the room that this took is still its own. */
async function replaceContent(path: string, content: Buffer): Promise<void> {
  // `r+` opens without emptying the file, so the old content can still be read for the way back.
  const file = await open(path, 'r+')
  try {
    const before = await file.readFile()
    try {
      await writeFrom(file, content)
    } catch (error) {
      // The old content goes back first, then the first error is passed on, so the caller still
      // answers with a failure.
      await writeFrom(file, before)
      throw error
    }
  } finally {
    await file.close()
  }
}

async function writeFrom(file: FileHandle, content: Buffer): Promise<void> {
  // One write may take fewer bytes than it was given: if 4 of 10 are taken, the next call writes 6
  // at position 4. The position is explicit because reading the old content has moved the handle's
  // own.
  for (let done = 0; done < content.length;)
    done += (await file.write(content, done, content.length - done, done)).bytesWritten
  // Cuts off what a longer version left, such as 11 bytes when 2 replace 13. Coming last, it gives
  // up no room before all the content is written.
  await file.truncate(content.length)
  await file.sync() // Half a file after a power cut would count as written so.
}

export async function listProjectFilesLocal(
  options: RequestArgs<'projectFilesList'>[0],
): Answer<'projectFilesList'> {
  if (!options.workspaceId || !options.projectId) return failure('workspaceId and projectId are required')
  const root = rootOf(options)
  if (!(await entryAt(root.path))) return failure(root.missing)
  try {
    // Statuses are collected for a worktree only. For the main folder they are undefined and the
    // key is left out below; an empty object counts as true and stays in the answer.
    const [tree, statuses] = await Promise.all([
      walkLocalTree(root.path),
      root.isWorktree ? collectWorktreeFileStatuses(root.path) : undefined,
    ])
    return { success: true, tree, ...(statuses && { statuses }) }
  } catch (error) {
    return messageOr(error, 'failed to list files')
  }
}
