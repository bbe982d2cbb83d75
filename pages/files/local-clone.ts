/** The copy of a project's files that the desktop keeps on this computer. */
import type { LocalFileStatus, LocalFileTreeNode } from '@host/bridge-records'
import { getPageAccessToken } from '@/core/accounts/auth-state'
import { desktopBridge, type PageBridge } from '@/core/desktop/bridge'
import { messageOf } from '@/core/message-of'

export const canUseLocalProjectFiles = (): boolean => {
  const bridge = desktopBridge()
  return Boolean(bridge?.projectFilesSync && bridge.projectFilesRead)
}

export const canListLocalProjectFiles = (): boolean =>
  canUseLocalProjectFiles() && Boolean(desktopBridge()?.projectFilesList)

export const canReadHeadLocally = (): boolean => Boolean(desktopBridge()?.gitSessionReadFileAtHead)

interface LocalClone {
  workspaceId: string
  projectId: string
  /** "git"; anything else counts as "regular". */
  fileSystemType?: string | null | undefined
}

/** A copy that was synced this recently is fresh. */
const FRESH_MS = 30_000

const syncedAt = new Map<string, number>()
const cloneKey = (workspaceId: string, projectId: string): string => `${workspaceId}::${projectId}`

interface RunningSync {
  answer: Promise<boolean>
  /** The backend has changed since it began. */
  isOutdated?: boolean
}

const running = new Map<string, RunningSync>()

type Sync = NonNullable<PageBridge['projectFilesSync']>

async function runSync(sync: Sync, { workspaceId, projectId, ...clone }: LocalClone): Promise<boolean> {
  const fileSystemType = clone.fileSystemType === 'git' ? 'git' : 'regular'
  try {
    const authToken = await getPageAccessToken()
    if (!authToken) {
      console.warn('[project-files] sync skipped: no auth token')
      return false
    }
    const answer = await sync({ workspaceId, projectId, authToken, fileSystemType })
    if (answer.success) {
      const { downloaded, skipped, deleted } = answer
      console.info(
        `[project-files] sync ok project=${projectId} fs=${fileSystemType} downloaded=${downloaded} skipped=${skipped} deleted=${deleted}`,
      )
      return true
    }
    console.warn(`[project-files] sync failed project=${projectId}`, answer.error)
  } catch (error) {
    console.warn('[project-files] sync error', error)
  }
  return false
}

/** Whether the copy was brought up to date since the page was opened. */
export const hasLocalClone = (workspaceId: string, projectId: string): boolean =>
  syncedAt.has(cloneKey(workspaceId, projectId))

/** Answers whether the copy is fresh; never without a desktop. Who asks meanwhile shares the running sync. */
export async function syncLocalProjectClone(clone: LocalClone & { force?: boolean }): Promise<boolean> {
  const { workspaceId, projectId, force = false } = clone
  const sync = desktopBridge()?.projectFilesSync
  if (!sync || !canUseLocalProjectFiles() || !workspaceId || !projectId) return false
  const key = cloneKey(workspaceId, projectId)
  // A clock that was set back would have the copy pass for fresh until it has caught up.
  if (!force && Math.abs(Date.now() - (syncedAt.get(key) ?? 0)) < FRESH_MS) return true
  const earlier = running.get(key)
  if (earlier?.isOutdated) {
    await earlier.answer
    return syncLocalProjectClone(clone)
  }
  if (earlier) return earlier.answer
  const started: RunningSync = {
    answer: runSync(sync, clone).then((isFresh) => {
      running.delete(key)
      if (isFresh) syncedAt.set(key, started.isOutdated ? 0 : Date.now())
      return isFresh
    }),
  }
  running.set(key, started)
  return started.answer
}

/** The backend has another version of a file now: the next read brings it here first. */
export function outdateLocalClone(projectId: string): void {
  const isOfProject = (key: string) => key.endsWith(cloneKey('', projectId))
  for (const key of [...syncedAt.keys()].filter(isOfProject)) syncedAt.set(key, 0)
  for (const [key, sync] of running) if (isOfProject(key)) sync.isOutdated = true
}

export const syncGitProjectFiles = (clone: Omit<LocalClone, 'fileSystemType'>): Promise<boolean> =>
  syncLocalProjectClone({ ...clone, fileSystemType: 'git' })

interface LocalListRequest {
  workspaceId: string
  projectId: string
  /** Lists the session's worktree in place of the main tree. */
  sessionId?: string | undefined
  defaultBranch?: string | undefined
}

type LocalListing =
  | { ok: true; tree: LocalFileTreeNode[]; statuses?: Record<string, LocalFileStatus> | undefined }
  | { ok: false; error: string }

/** Null where this computer keeps no copy. */
export async function listLocalProjectFiles({
  workspaceId,
  projectId,
  sessionId,
  defaultBranch,
}: LocalListRequest): Promise<LocalListing | null> {
  const list = desktopBridge()?.projectFilesList
  if (!list || !canListLocalProjectFiles()) return null
  if (!workspaceId || !projectId) return { ok: false, error: 'workspaceId and projectId required' }
  try {
    const answer = await list({
      workspaceId,
      projectId,
      ...(sessionId && { sessionId }),
      ...(defaultBranch && { defaultBranch }),
    })
    return answer.success && Array.isArray(answer.tree)
      ? { ok: true, tree: answer.tree, statuses: answer.statuses }
      : { ok: false, error: ('error' in answer && answer.error) || 'local list failed' }
  } catch (error) {
    return { ok: false, error: messageOf(error, 'local list failed') }
  }
}
