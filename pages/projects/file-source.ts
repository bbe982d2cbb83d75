/** Where the files of a project come from, and what stands in their place while there are none to show. */
import { isProvisioned, type ProjectReadinessInput } from '@/core/project-readiness'

export const DESKTOP_WORKTREE_NOTICE =
  'This worktree lives on the desktop. Chat is available here; open the Orvel desktop app to view files.'
export const WORKTREE_NOT_FOUND_TEXT = 'Worktree not found on this computer.'
export const WORKTREE_FILES_UNAVAILABLE_TEXT = 'Worktree files are not available.'

type Input<Flag extends keyof ProjectReadinessInput> = Pick<ProjectReadinessInput, Flag>
type FileSource = 'none' | 'local' | 'cloud'

export function projectFileSource({
  isGitProject,
  provisioningStatus,
  isDesktop,
  localSyncStatus,
}: Input<'isGitProject' | 'provisioningStatus' | 'isDesktop' | 'localSyncStatus'>): FileSource {
  if (!isGitProject || !isProvisioned(provisioningStatus)) return 'none'
  return isDesktop && localSyncStatus === 'ready' ? 'local' : 'cloud'
}

export const isLocalFileSource = (source: FileSource): boolean => source === 'local'

export function showLocalSyncStatus({
  isDesktopGit = false,
  isCloudWorktree,
  localSyncStatus,
  requireEmptyTree,
  fileTreeEmpty,
}: Input<
  'isDesktopGit' | 'isCloudWorktree' | 'localSyncStatus' | 'requireEmptyTree' | 'fileTreeEmpty'
>): boolean {
  const isUnfinished = localSyncStatus === 'syncing' || localSyncStatus === 'error'
  const hasFilesInstead = requireEmptyTree && fileTreeEmpty === false
  return isDesktopGit && !isCloudWorktree && isUnfinished && !hasFilesInstead
}

export const showWorktreeFilesLoading = ({
  viewingWorktree = false,
  isLoadingFiles = false,
  fileTreeEmpty = false,
  hasPendingUploads,
}: Input<'viewingWorktree' | 'isLoadingFiles' | 'fileTreeEmpty' | 'hasPendingUploads'>): boolean =>
  viewingWorktree && isLoadingFiles && fileTreeEmpty && !hasPendingUploads

export const showWorktreeFilesEmpty = ({
  viewingWorktree = false,
  isLoadingFiles,
  fileTreeEmpty = false,
  hasLoadError,
  hasPendingUploads,
}: Input<
  'viewingWorktree' | 'isLoadingFiles' | 'fileTreeEmpty' | 'hasLoadError' | 'hasPendingUploads'
>): boolean => viewingWorktree && !isLoadingFiles && fileTreeEmpty && !hasLoadError && !hasPendingUploads

export const showWorktreeFilesError = ({
  viewingWorktree = false,
  hasLoadError = false,
  isLoadingFiles,
}: Input<'viewingWorktree' | 'hasLoadError' | 'isLoadingFiles'>): boolean =>
  viewingWorktree && hasLoadError && !isLoadingFiles

/** The worktree lives on the desktop of another computer. */
export const isLocalWorktreeUnlistable = ({
  agentType,
  canListLocal,
}: Input<'agentType' | 'canListLocal'>): boolean => agentType === 'local' && !canListLocal

/** How often its files are looked for: one in the cloud takes a while to appear. */
export function worktreeLookupAttempts(worktree: Input<'agentType' | 'canListLocal'>): number {
  if (isLocalWorktreeUnlistable(worktree)) return 1
  return worktree.agentType === 'local' ? 3 : 12
}

interface ModificationInput extends Input<'viewingWorktree' | 'isCloudWorktree' | 'isGitProject'> {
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
