/** Lists a project's files from wherever they are now: on this computer, at the backend, or in a worktree. */
import { projectsApi } from '@/core/endpoints/projects'
import { messageOf } from '@/core/message-of'
import { wait } from '@/core/wait'
import { getSessionFileStatuses, listMainDirectory, listSessionDirectory } from '@/files/git-actions'
import { canListLocalProjectFiles, listLocalProjectFiles } from '@/files/local-clone'
import { isCloudAgentType, isWorktreeMissingMessage, probeDelay } from '@/files/project-file-access'
import {
  DESKTOP_WORKTREE_NOTICE,
  isLocalFileSource,
  isLocalWorktreeUnlistable,
  projectFileSource,
  WORKTREE_FILES_UNAVAILABLE_TEXT,
  WORKTREE_NOT_FOUND_TEXT,
  worktreeLookupAttempts,
} from '../file-source'
import {
  applyGitStatusesToTree,
  folderPathExists,
  loadedFolderPaths,
  type ProjectTreeNode,
  setFolderChildren,
  sortProjectTree,
  treeLevelFromListing,
} from '../file-tree'
import { baseNameOf, namesOfPath, parentFolderOf } from '@/files/project-paths'
import { readStoredFolder } from '@/files/replace-question'
import { isProvisioned, type ProjectReadinessInput } from '@/core/project-readiness'

type FileStatuses = Readonly<Record<string, string>>

/** Whose files are shown, and what is known of where they are. */
export interface FilesInView {
  projectId: string
  workspaceId: string | null
  isGitProject: boolean
  /** In the desktop application. */
  isDesktop: boolean
  provisioningStatus: ProjectReadinessInput['provisioningStatus']
  localSyncStatus: NonNullable<ProjectReadinessInput['localSyncStatus']>
  defaultBranch: string
  /** The git session whose worktree is shown; none for the main tree. */
  sessionId: string | undefined
  /** Where the agent of that session runs. */
  agentType: string | null | undefined
}

export interface ShownFiles {
  tree: ProjectTreeNode[]
  statuses: FileStatuses
}

/** Files, or why there are none. `isLocalReady` tells that the copy here was listed. */
export type Listing =
  | (ShownFiles & { isLocalReady?: boolean })
  | { error: string }
  /** Nothing is to be listed yet. */
  | 'none'

/** Whether the files come from the disk of this computer. */
export function isListedHere(view: FilesInView): boolean {
  const hasCopies = view.isGitProject && view.isDesktop && Boolean(view.workspaceId)
  if (!hasCopies || !canListLocalProjectFiles()) return false
  return view.sessionId ? !isCloudAgentType(view.agentType) : isLocalFileSource(projectFileSource(view))
}

/** Whether a folder's content is fetched when it is opened; other trees come whole. */
export const isListedByFolder = (view: FilesInView): boolean => view.isGitProject && !isListedHere(view)

type FolderPlace = Pick<FilesInView, 'projectId' | 'sessionId' | 'isGitProject'>

export async function listFolder(
  { projectId, sessionId, isGitProject }: FolderPlace,
  path: string,
): Promise<ProjectTreeNode[]> {
  if (!isGitProject) return readStoredFolder(projectId, path)
  const entries = sessionId
    ? await listSessionDirectory({ projectId, sessionId, path })
    : await listMainDirectory({ projectId, path })
  return treeLevelFromListing(entries, path)
}

export const NAME_IS_TAKEN = 'A file or folder with this name already exists'

/** For an entry that gets another path: some services would put it in the place of what is there. */
export async function requireFreePath(place: FolderPlace, path: string): Promise<void> {
  const siblings = await listFolder(place, parentFolderOf(path)).catch((failure: unknown) => {
    if (isNotThere(messageOf(failure, ''))) return []
    throw failure
  })
  if (siblings.some(({ name }) => name === baseNameOf(path))) throw new Error(NAME_IS_TAKEN)
}

/** The new tree with the folders that the shown one has loaded, from the root down. */
async function reloadFolders(
  view: FilesInView,
  shown: readonly ProjectTreeNode[],
  root: ProjectTreeNode[],
): Promise<ProjectTreeNode[]> {
  let tree = root
  const loaded = loadedFolderPaths(shown).map((path) => ({ path, depth: namesOfPath(path).length }))
  for (let depth = 1; loaded.some((folder) => folder.depth >= depth); depth++) {
    const paths = loaded
      .filter((folder) => folder.depth === depth && folderPathExists(tree, folder.path))
      .map(({ path }) => path)
    const levels = await Promise.allSettled(paths.map((path) => listFolder(view, path)))
    for (const [index, level] of levels.entries())
      if (level.status === 'fulfilled') tree = setFolderChildren(tree, paths[index]!, level.value)
  }
  return tree
}

const isNotThere = (message: string): boolean =>
  isWorktreeMissingMessage(message) || /not found/i.test(message)

interface ListOptions {
  /** What is on the screen; a silent reload keeps its open folders. */
  shown: ShownFiles
  isSilent: boolean
  /** False once a newer listing has begun. */
  isCurrent: () => boolean
}

async function listWorktree(view: FilesInView, options: ListOptions): Promise<Listing> {
  const { projectId, agentType, defaultBranch } = view
  const { shown, isSilent, isCurrent } = options
  const sessionId = view.sessionId!
  const workspaceId = view.workspaceId ?? ''
  const canListLocal = isListedHere(view)
  if (isLocalWorktreeUnlistable({ agentType, canListLocal })) return { error: DESKTOP_WORKTREE_NOTICE }
  const attempts = worktreeLookupAttempts({ agentType, canListLocal })

  /** Tries until it works, or can't any more. The last failure is the answer then. */
  const lookUp = async (list: () => Promise<ShownFiles>): Promise<ShownFiles | { error: string }> => {
    for (let attempt = 0; ; attempt++)
      try {
        return await list()
      } catch (failure) {
        const error = messageOf(failure, 'Failed to load worktree files')
        if (!isNotThere(error) || attempt === attempts - 1 || !isCurrent()) return { error }
        await wait(probeDelay(attempt))
        if (!isCurrent()) return { error }
      }
  }

  if (canListLocal) {
    const found = await lookUp(async () => {
      const listing = await listLocalProjectFiles({ workspaceId, projectId, sessionId, defaultBranch })
      if (!listing?.ok) throw new Error(listing?.error || 'Worktree not found locally')
      const statuses = listing.statuses ?? {}
      // What is gone for git, as a file that it no longer keeps, may still lie on the disk.
      const others = Object.entries(statuses).filter(([, status]) => status !== 'deleted')
      return { tree: applyGitStatusesToTree(listing.tree, Object.fromEntries(others)), statuses }
    })
    if ('tree' in found || !isCurrent()) return found
    if (agentType === 'local') return { error: WORKTREE_NOT_FOUND_TEXT }
    if (!isNotThere(found.error)) return found
  }

  const found = await lookUp(async () => {
    const root = treeLevelFromListing(await listSessionDirectory({ projectId, sessionId }), '')
    const fetched = await getSessionFileStatuses({ projectId, sessionId }).catch(() => undefined)
    const statuses = (fetched as FileStatuses | undefined) ?? shown.statuses
    const tree = isSilent ? await reloadFolders(view, shown.tree, root) : root
    return { tree: applyGitStatusesToTree(tree, statuses), statuses }
  })
  return 'error' in found && isWorktreeMissingMessage(found.error)
    ? { error: WORKTREE_FILES_UNAVAILABLE_TEXT }
    : found
}

/** All of it comes at once: a folder of which nothing is told is empty, and not still to be loaded. */
const wholeTree = (nodes: readonly ProjectTreeNode[]): ProjectTreeNode[] =>
  nodes.map((node) =>
    node.type === 'folder' ? { ...node, children: wholeTree(node.children ?? []) } : { ...node },
  )

async function listMainTree(view: FilesInView, { shown, isSilent }: ListOptions): Promise<Listing> {
  const { projectId, workspaceId, isGitProject } = view
  if (isListedHere(view)) {
    const listing = await listLocalProjectFiles({ workspaceId: workspaceId!, projectId })
    if (listing?.ok) return { tree: listing.tree, statuses: {}, isLocalReady: true }
  }
  if (isGitProject) {
    const root = await listFolder(view, '')
    return { tree: isSilent ? await reloadFolders(view, shown.tree, root) : root, statuses: {} }
  }
  const tree = wholeTree(await projectsApi.getFiles(projectId))
  sortProjectTree(tree)
  return { tree, statuses: {} }
}

/** Never fails. */
export async function listProjectFiles(view: FilesInView, options: ListOptions): Promise<Listing> {
  if (view.isGitProject && !isProvisioned(view.provisioningStatus)) return 'none'
  if (view.sessionId) return listWorktree(view, options)
  try {
    return await listMainTree(view, options)
  } catch (failure) {
    console.error('Failed to load project files:', failure)
    return { error: messageOf(failure, 'Failed to load project files') }
  }
}
