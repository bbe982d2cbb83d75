/** Where the files of a project come from, and what stands in their place while there are none to show. */
import { isProvisioned, type ProjectReadinessInput } from '@/core/project-readiness'

export const DESKTOP_WORKTREE_NOTICE =
  'This worktree lives on the desktop. Chat is available here; open the Orvel desktop app to view files.'
export const WORKTREE_NOT_FOUND_TEXT = 'Worktree not found on this computer.'
export const WORKTREE_FILES_UNAVAILABLE_TEXT = 'Worktree files are not available.'

type FileSource = 'none' | 'local' | 'cloud'

export function projectFileSource(project: ProjectReadinessInput): FileSource {
  if (!project.isGitProject || !isProvisioned(project.provisioningStatus)) return 'none'
  return project.isDesktop && project.localSyncStatus === 'ready' ? 'local' : 'cloud'
}

export const isLocalFileSource = (source: FileSource): boolean => source === 'local'

export function showLocalSyncStatus(project: ProjectReadinessInput): boolean {
  const { isDesktopGit = false, isCloudWorktree, localSyncStatus } = project
  const isUnfinished = localSyncStatus === 'syncing' || localSyncStatus === 'error'
  const hasFilesInstead = project.requireEmptyTree && project.fileTreeEmpty === false
  return isDesktopGit && !isCloudWorktree && isUnfinished && !hasFilesInstead
}

/** What shows in place of a worktree's files: one of the next three at most. */
const isWorktreeBare = ({ viewingWorktree, fileTreeEmpty, hasPendingUploads }: ProjectReadinessInput) =>
  Boolean(viewingWorktree && fileTreeEmpty && !hasPendingUploads)

export const showWorktreeFilesLoading = (files: ProjectReadinessInput): boolean =>
  isWorktreeBare(files) && Boolean(files.isLoadingFiles)

export const showWorktreeFilesEmpty = (files: ProjectReadinessInput): boolean =>
  isWorktreeBare(files) && !files.isLoadingFiles && !files.hasLoadError

/** Files that are known stay in view when they can't be read again. */
export const showFilesError = (files: ProjectReadinessInput): boolean =>
  Boolean(files.fileTreeEmpty && files.hasLoadError && !files.isLoadingFiles)

/** The worktree lives on the desktop of another computer. */
export const isLocalWorktreeUnlistable = ({ agentType, canListLocal }: ProjectReadinessInput): boolean =>
  agentType === 'local' && !canListLocal

/** How often its files are looked for: one in the cloud takes a while to appear. */
export function worktreeLookupAttempts(worktree: ProjectReadinessInput): number {
  if (isLocalWorktreeUnlistable(worktree)) return 1
  return worktree.agentType === 'local' ? 3 : 12
}

interface ModificationInput extends ProjectReadinessInput {
  projectId: string | null | undefined
  isUploading?: boolean
  isMutating?: boolean
  /** The copy on this computer isn't up to date yet. */
  localSyncBlocked?: boolean
  gitProvisioningPending?: boolean
  gitProvisioningFailed?: boolean
}

/** A git project changes in the worktrees of cloud agents alone, never in its main tree. */
export function canModifyProjectFiles({
  projectId,
  isUploading,
  isMutating,
  viewingWorktree,
  isCloudWorktree = false,
  localSyncBlocked,
  gitProvisioningPending,
  gitProvisioningFailed,
  isGitProject,
}: ModificationInput): boolean {
  if (!projectId || isUploading || isMutating || gitProvisioningPending || gitProvisioningFailed) return false
  return viewingWorktree ? isCloudWorktree : !localSyncBlocked && !isGitProject
}
