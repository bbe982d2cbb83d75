/** Whether a project can be worked in. A git project can't before the backend has cloned its repository. */
import type { Project } from './records'

type ProvisioningStatus = string | null | undefined

export const isProvisioningPending = (status: ProvisioningStatus): boolean => status === 'pending'
export const isProvisioningFailed = (status: ProvisioningStatus): boolean => status === 'failed'
export const isProvisioned = (status: ProvisioningStatus): boolean =>
  !isProvisioningPending(status) && !isProvisioningFailed(status)

/** What the files panel and its neighbours know of a project. A flag that is absent counts as false. */
export interface ProjectReadinessInput {
  isGitProject?: boolean
  provisioningStatus?: ProvisioningStatus
  isDesktop?: boolean
  /** Of the copy on this computer. */
  localSyncStatus?: 'idle' | 'syncing' | 'ready' | 'error'
  /** A git project in the desktop application. */
  isDesktopGit?: boolean
  /** The worktree that is shown belongs to an agent in the cloud. */
  isCloudWorktree?: boolean
  requireEmptyTree?: boolean
  fileTreeEmpty?: boolean
  /** A session's worktree is shown, not the main tree. */
  viewingWorktree?: boolean
  isLoadingFiles?: boolean
  hasPendingUploads?: boolean
  hasLoadError?: boolean
  /** Where the agent of the worktree runs. */
  agentType?: string | null | undefined
  /** This computer can list the worktree. */
  canListLocal?: boolean
}

type Input<Flag extends keyof ProjectReadinessInput> = Pick<ProjectReadinessInput, Flag>

export const isProjectReady = ({
  file_system_type,
  git_binding,
}: Pick<Project, 'file_system_type' | 'git_binding'>): boolean =>
  file_system_type !== 'git' || isProvisioned(git_binding?.provisioning_status)

/** Opening a git project has the backend list its files, and the desktop bring its copy up to date. */
export const ensureCloudFilesOnVisit = ({ isGitProject = false }: Input<'isGitProject'>): boolean =>
  isGitProject
export const forceLocalSyncOnVisit = ensureCloudFilesOnVisit
