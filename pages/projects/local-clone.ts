/** The copy of a project's files that the desktop keeps on this computer. */
import { getPageAccessToken } from '@/core/accounts/auth-state'
import { desktopBridge, type PageBridge } from '@/core/desktop/bridge'

interface LocalClone {
  workspaceId: string
  projectId: string
  fileSystemType: 'git' | 'regular'
}

/** A copy that was synced this recently is fresh. */
const FRESH_MS = 30_000

const syncedAt = new Map<string, number>()
const running = new Map<string, Promise<boolean>>()

type Sync = NonNullable<PageBridge['projectFilesSync']>

async function runSync(sync: Sync, { workspaceId, projectId, fileSystemType }: LocalClone): Promise<boolean> {
  try {
    const authToken = await getPageAccessToken()
    const answer = await sync({
      workspaceId,
      projectId,
      authToken,
      fileSystemType,
    })
    if (answer.success) return true
    console.warn(`[project-files] sync failed project=${projectId}`, answer.error)
  } catch (error) {
    console.warn('[project-files] sync error', error)
  }
  return false
}

/** Answers whether the copy is fresh; never without a desktop. Who asks meanwhile shares the running sync. */
export async function syncLocalProjectClone(clone: LocalClone & { force?: boolean }): Promise<boolean> {
  const { workspaceId, projectId, force = false } = clone
  const sync = desktopBridge()?.projectFilesSync
  if (!sync || !workspaceId || !projectId) return false
  const key = `${workspaceId}::${projectId}`
  if (!force && Date.now() - (syncedAt.get(key) ?? 0) < FRESH_MS) return true
  const started =
    running.get(key) ??
    runSync(sync, clone).then((isFresh) => {
      running.delete(key)
      if (isFresh) syncedAt.set(key, Date.now())
      return isFresh
    })
  running.set(key, started)
  return started
}
