/**
 * Reads and writes of project files. A file comes from the copy on this computer where there is one, else from the
 * backend; the main branch of a git project is never written through the backend.
 */
import { useMemo } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { errorStatus } from '@/core/api/errors'
import { presentPlace, sendFrom } from '@/core/api/request-place'
import { desktopBridge } from '@/core/desktop/bridge'
import { projectsApi } from '@/core/endpoints/projects'
import { base64ToBytes, decodeFileText } from '@/core/file-text'
import { mimeTypeForPath } from '@/core/file-types'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { messageOf } from '@/core/message-of'
import { queryKeys } from '@/core/query/query-keys'
import { wait } from '@/core/wait'
import { baseNameOf, parentFolderOf, relativePath } from './project-paths'
import { projectFileCacheKey, shareBlobLoad, shareTextLoad } from './file-contents'
import { clearExpectedFile, isFileExpected } from './file-refresh'
import { listSessionDirectory, readSessionFile, type SessionFile, writeSessionFile } from './git-actions'
import {
  canListLocalProjectFiles,
  canReadHeadLocally,
  canUseLocalProjectFiles,
  listLocalProjectFiles,
  syncLocalProjectClone,
} from './local-clone'

/** Which file is meant, and where it is looked for. */
export interface ProjectFileRef {
  /** Nothing local is tried without it. */
  workspaceId?: string | null | undefined
  projectId: string
  filePath: string
  /** The git session in whose worktree the file lies; none for the main tree. */
  sessionId?: string | null | undefined
  /** "git" or "regular", which is the default. */
  fileSystemType?: string | null | undefined
  /** Only the backend's copy counts. */
  preferCloud?: boolean | undefined
}

/** The file as it is named to everything that shows it: the same record while it is the same file. */
export function useProjectFileRef({
  projectId,
  filePath,
  sessionId,
  fileSystemType,
  preferCloud,
}: Omit<ProjectFileRef, 'workspaceId'>): ProjectFileRef {
  const { activeWorkspaceId: workspaceId } = useAuth()
  // A field added to the record must join the dependencies too, or its change would go unseen.
  return useMemo(
    () => ({ workspaceId, projectId, filePath, sessionId, fileSystemType, preferCloud }),
    [workspaceId, projectId, filePath, sessionId, fileSystemType, preferCloud],
  )
}

export const isCloudAgentType = (agentType: string | null | undefined): boolean => agentType === 'cloud'

/** The worktree isn't on this computer, so the backend may have it. */
export const isWorktreeNotFoundError = (failure: unknown): boolean =>
  /worktree[\s\S]*not found/i.test(typeof failure === 'string' ? failure : messageOf(failure, ''))

/** The failure text of a worktree that isn't there, or not yet. */
export const isWorktreeMissingMessage = (text: string | null | undefined): boolean =>
  /git session not found|no such file or directory|\(os error 2\)|worktree[\s\S]*not found|not found[\s\S]*worktree/i.test(
    text ?? '',
  )

/**
 * Blank and absent ids both come out empty, so the code below can test for a worktree by truth
 * alone; ' S ' and 'S' are one session.
 */
const sessionOf = ({ sessionId }: Pick<ProjectFileRef, 'sessionId'>): string => sessionId?.trim() ?? ''

/**
 * Path and session are normalised first, so that one file has one key however it is spelled:
 * project P1, session S and /docs/a.md give P1::wt:S::docs/a.md.
 */
export const fileKeyOf = (file: Pick<ProjectFileRef, 'projectId' | 'filePath' | 'sessionId'>): string =>
  projectFileCacheKey(file.projectId, relativePath(file.filePath), sessionOf(file))

const blobTypeOf = (path: string): string => mimeTypeForPath(path) ?? 'application/octet-stream'

const bytesOfSessionFile = ({ content, encoding }: SessionFile): Uint8Array<ArrayBuffer> =>
  encoding === 'base64' ? base64ToBytes(content) : new TextEncoder().encode(content)

const textOfSessionFile = (file: SessionFile): string =>
  file.encoding === 'base64' ? decodeFileText(base64ToBytes(file.content)) : file.content

/**
 * What differs between reading a text and a blob, so that read and load hold the order of places
 * and the retries once for both. The word serves the log alone.
 */
interface Kind<Content> {
  word: 'text' | 'blob'
  fromBytes: (bytes: Uint8Array<ArrayBuffer>, path: string) => Content
  fromSession: (file: SessionFile, path: string) => Content
  fromMainTree: (projectId: string, path: string) => Promise<Content>
}

const TEXT: Kind<string> = {
  word: 'text',
  fromBytes: decodeFileText,
  fromSession: textOfSessionFile,
  fromMainTree: (projectId, path) => projectsApi.getFileContent(projectId, path),
}

const BLOB: Kind<Blob> = {
  word: 'blob',
  fromBytes: (bytes, path) => new Blob([bytes], { type: blobTypeOf(path) }),
  fromSession: (file, path) => new Blob([bytesOfSessionFile(file)], { type: blobTypeOf(path) }),
  fromMainTree: (projectId, path) => projectsApi.getFileBlob(projectId, path),
}

/**
 * A failure comes back as a value because read has to choose between the backend and an error.
 * isThrown tells a call that broke from a host that answered with a failure.
 */
type LocalRead = { bytes: Uint8Array<ArrayBuffer> } | { failure: unknown; isThrown: boolean }

/**
 * Never rejects. The caller must have checked canUseLocalProjectFiles, since the bridge and its
 * method are taken as present.
 */
async function readLocally(
  workspaceId: string,
  projectId: string,
  path: string,
  sessionId: string,
): Promise<LocalRead> {
  try {
    const answer = await desktopBridge()!.projectFilesRead!({
      workspaceId,
      projectId,
      path,
      ...(sessionId && { sessionId }),
    })
    // Checked by type and not by truth, or an empty file would pass for a missing one.
    if (answer.success && typeof answer.contentBase64 === 'string')
      return { bytes: base64ToBytes(answer.contentBase64) }
    const error = 'error' in answer ? answer.error : undefined
    // The default text holds "not found", by which isFileMissing lets load try a worktree file
    // again.
    return { failure: new Error(error || 'file not found in local clone'), isThrown: false }
  } catch (failure) {
    return { failure, isThrown: true }
  }
}

type ReadRequest = ProjectFileRef & { forceSync?: boolean }

/**
 * Tries this computer first and the backend second. A main file falls back after any local
 * failure; a worktree file only if the whole worktree is missing here, so that another local error
 * isn't hidden behind the backend's version.
 */
async function read<Content>(kind: Kind<Content>, request: ReadRequest): Promise<Content> {
  const { workspaceId, projectId, preferCloud, fileSystemType, forceSync = false } = request
  const path = relativePath(request.filePath)
  const sessionId = sessionOf(request)
  const isGit = fileSystemType === 'git'
  if (preferCloud !== true && workspaceId && canUseLocalProjectFiles()) {
    // Only the main tree is synced, and the answer is ignored: after a failed sync the copy from
    // before is still read. forceSync gets past the freshness limit, which could otherwise hide a
    // file just written at the backend.
    if (!sessionId) await syncLocalProjectClone({ workspaceId, projectId, force: forceSync, fileSystemType })
    const local = await readLocally(workspaceId, projectId, path, sessionId)
    if ('bytes' in local) return kind.fromBytes(local.bytes, path)
    const { failure, isThrown } = local
    if (sessionId && !isWorktreeNotFoundError(failure)) throw failure
    const where = isGit ? `local Main ${kind.word}` : `local ${kind.word}`
    // A regular file that the copy merely lacks falls back without a warning; a thrown error, or a
    // miss in a git project, is logged.
    if (!sessionId && isThrown) console.warn(`[project-files] ${where} read failed, falling back`, failure)
    else if (!sessionId && isGit)
      console.warn(`[project-files] ${where} miss, falling back to cloud`, failure)
  }
  return sessionId
    ? kind.fromSession(await readSessionFile({ projectId, sessionId, path }), path)
    : kind.fromMainTree(projectId, path)
}

/** Bytes that are no UTF-8 become replacement characters. */
export const readProjectTextFile = (request: ReadRequest): Promise<string> => read(TEXT, request)

const RETRY_WINDOW_MS = 30_000
/**
 * Gives 250, 500 and 1,000 ms for attempts 0 to 2, and 2,000 ms from attempt 3 on.
 */
const retryDelay = (attempt: number): number => Math.min(250 * 2 ** attempt, 2_000)
/** The file isn't there, or not yet. */
export const isFileMissing = (failure: unknown): boolean =>
  errorStatus(failure) === 404 || /not found/i.test(messageOf(failure, ''))

const asError = (failure: unknown): Error =>
  failure instanceof Error
    ? failure
    : new Error((typeof failure === 'string' && failure) || 'Failed to load file')

type LoadRequest = ProjectFileRef & {
  /** The file is perhaps still being written. */
  expectSoon?: boolean
}

/** Waits for a file that is about to be written. */
async function load<Content>(
  kind: Kind<Content>,
  { expectSoon = false, ...file }: LoadRequest,
): Promise<Content> {
  const key = fileKeyOf(file)
  // Settled once before the loop: if the mark is cleared meanwhile, this load goes on waiting.
  const isAwaited = expectSoon || isFileExpected(key)
  const startedAt = Date.now()
  for (let attempt = 0; ; attempt++)
    try {
      const content = await read(kind, { ...file, forceSync: isAwaited })
      // A failed load doesn't get here and leaves the mark, so the next one can wait for the file
      // again.
      clearExpectedFile(key)
      return content
    } catch (thrown) {
      const failure = asError(thrown)
      const delay = retryDelay(attempt)
      // The coming pause counts too, so no read is planned past the window. With instant answers
      // the last one is at 29,750 ms, as 2,000 more would pass 30,000.
      const hasTime = Date.now() - startedAt + delay < RETRY_WINDOW_MS
      if (!isAwaited || !isFileMissing(failure) || !hasTime) throw failure
      await wait(delay)
    }
}

export const loadProjectTextFile = (request: LoadRequest): Promise<string> => load(TEXT, request)
export const loadProjectBlob = (request: LoadRequest): Promise<Blob> => load(BLOB, request)

/** For views: from the cache, else with whoever loads it already. */
export const openProjectTextFile = (request: LoadRequest): Promise<string> =>
  shareTextLoad(fileKeyOf(request), () => loadProjectTextFile(request))
export const openProjectBlob = (request: LoadRequest): Promise<Blob> =>
  shareBlobLoad(fileKeyOf(request), () => loadProjectBlob(request))

async function writeLocally(
  workspaceId: string,
  projectId: string,
  path: string,
  content: string,
  sessionId: string,
): Promise<void> {
  const answer = await desktopBridge()!.projectFilesWrite!({
    workspaceId,
    projectId,
    path,
    content,
    ...(sessionId && { sessionId }),
  })
  // A refusal becomes a throw, so that saveProjectFile handles it in the same catch as a broken
  // call.
  if (!answer.success) throw new Error(('error' in answer && answer.error) || 'Failed to write file locally')
}

/** The caches aren't touched: who saves a text knows what to keep of it. */
export async function saveProjectFile({
  content,
  ...file
}: ProjectFileRef & { content: string }): Promise<void> {
  const { workspaceId, projectId, preferCloud } = file
  const path = relativePath(file.filePath)
  const sessionId = sessionOf(file)
  const isGit = file.fileSystemType === 'git'
  // Taken before the first await: a backend write that follows a failed local one still goes out
  // from the place where the save began.
  const place = presentPlace()
  if (!projectId || !path) throw new Error('projectId and filePath are required')
  // preferCloud is left out here because the copy made after an upload is written even then.
  const canWrite =
    Boolean(workspaceId) && canUseLocalProjectFiles() && Boolean(desktopBridge()?.projectFilesWrite)

  if (canWrite && preferCloud !== true && (isGit || sessionId))
    try {
      await writeLocally(workspaceId!, projectId, path, content, sessionId)
      return
    } catch (failure) {
      // Only a missing worktree leads on to the backend. A git main file has no such way out, so
      // its failure is final.
      if (!sessionId || !isWorktreeNotFoundError(failure)) throw failure
    }

  if (sessionId) {
    await sendFrom(place, () => writeSessionFile({ projectId, sessionId, path, content }))
    return
  }
  // Reached for a git main file without a usable copy here, and also when preferCloud rules that
  // copy out.
  if (isGit)
    throw new Error('Saving git Main files requires the desktop app (local clone) or a session worktree')

  // Name and folder travel apart: docs/a.md is uploaded as a.md into docs.
  const upload = new File([content], baseNameOf(path), { type: mimeTypeForPath(path) ?? 'text/plain' })
  await projectsApi.uploadFiles(projectId, [upload], parentFolderOf(path) || undefined)
  // Comes after the upload, so a failed upload leaves the copy here as it was. If this write
  // fails, the backend has the text already, and the save still counts as done.
  if (canWrite)
    await writeLocally(workspaceId!, projectId, path, content, '').catch((failure: unknown) =>
      console.warn('[project-files] post-upload local mirror write failed', failure),
    )
}

/** The text that the last commit of the worktree holds, empty for a file that it lacks; null when nobody can tell. */
export async function readFileAtHead(file: ProjectFileRef): Promise<string | null> {
  const { workspaceId, projectId, preferCloud } = file
  const path = relativePath(file.filePath)
  const sessionId = sessionOf(file)
  if (!sessionId || !path || !projectId) return null
  if (preferCloud !== true && workspaceId && canReadHeadLocally())
    try {
      const answer = await desktopBridge()!.gitSessionReadFileAtHead!({
        workspaceId,
        projectId,
        sessionId,
        path,
      })
      // Success without content means that the commit lacks the file, which is an empty text and
      // not null.
      if (answer.success) return answer.content ?? ''
      // Any other refusal ends here as null; just a missing worktree is worth asking the backend
      // about.
      if (!isWorktreeNotFoundError('error' in answer ? answer.error : '')) return null
    } catch (failure) {
      if (!isWorktreeNotFoundError(failure)) {
        console.warn('[project-files] HEAD read failed', failure)
        return null
      }
    }
  try {
    return textOfSessionFile(await readSessionFile({ projectId, sessionId, path, revision: 'HEAD' }))
  } catch (failure) {
    console.warn('[project-files] cloud HEAD read failed', failure)
    return null
  }
}

const MOST_PROBES = 12
export const probeDelay = (attempt: number): number => Math.min(400 * (attempt + 1), 2_000)

interface WorktreeProbe extends Pick<ProjectFileRef, 'workspaceId' | 'projectId' | 'preferCloud'> {
  sessionId: string
  defaultBranch?: string | undefined
  maxAttempts?: number
}

/** Whether the worktree can be listed; a new one takes a while to appear. Never fails. */
export async function waitForSessionWorktree({
  workspaceId,
  preferCloud,
  maxAttempts = MOST_PROBES,
  ...worktree
}: WorktreeProbe): Promise<boolean> {
  const projectId = worktree.projectId.trim()
  const sessionId = worktree.sessionId.trim()
  if (!projectId || !sessionId) return false
  const attempts = Math.min(Math.max(maxAttempts, 1), MOST_PROBES)
  const defaultBranch = worktree.defaultBranch?.trim() || 'main'
  for (let attempt = 0; attempt < attempts; attempt++) {
    // Each round asks this computer first and the backend after it, so the worktree may turn up at
    // either.
    if (preferCloud !== true && workspaceId && canListLocalProjectFiles()) {
      const listing = await listLocalProjectFiles({ workspaceId, projectId, sessionId, defaultBranch })
      if (listing?.ok) return true
    }
    try {
      await listSessionDirectory({ projectId, sessionId })
      return true
    } catch (failure) {
      // No pause follows the last probe, as nothing would come after it; twelve failed probes
      // pause 18 seconds in all.
      if (attempt < attempts - 1) await wait(probeDelay(attempt))
      else {
        const message = messageOf(failure, '')
        // A worktree that still hasn't appeared is an expected outcome and stays out of the log;
        // another failure of the last probe is reported.
        if (!isWorktreeMissingMessage(message))
          console.warn('[project-files] worktree ready probe failed', message)
      }
    }
  }
  return false
}

/**
 * While a cached answer is younger than these four minutes, a view that mounts again doesn't ask
 * for another address.
 */
const URL_FRESH_MS = 240_000

/** Where the file can be downloaded from, and its size. */
export function useProjectFileUrl(projectId: string, path: string, refreshVersion: number, enabled: boolean) {
  return useWorkspaceQuery({
    // refreshVersion goes into the key and not the request: raising it makes a new entry, and so a
    // new address, before the old one is stale.
    queryKey: (companyId) => queryKeys.projects.fileUrl(companyId, projectId, path, refreshVersion),
    queryFn: () => projectsApi.getFileUrl(projectId, path),
    enabled: enabled && projectId !== '' && path !== '',
    staleTime: URL_FRESH_MS,
    // Each answer has another address, with which a player or a document would begin anew.
    refetchOnWindowFocus: false,
    refetchOnReconnect: false,
    retry: false,
  })
}
