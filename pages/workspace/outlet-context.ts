import { useSyncExternalStore } from 'react'
import { useOutletContext } from 'react-router'
import type { AgentThread, OrgGroup, OrgUser, Project, Topic } from '@/core/records'

/** Whether a new agent was opened; if not, a sentence for the user says why. */
export type NewAgentOutcome = { started: true } | { started: false; reason: string }

export type ProjectSettingsSection = 'general' | 'members' | 'memory' | 'integrations'

/** What the workspace shell hands to the page that it shows. */
export interface DashboardOutletContext {
  orgName: string
  selectedProjectId: string | null
  projects: readonly Project[]
  isLoadingProjects: boolean
  /** By project id, the newest activity first. */
  projectAgentsByProjectId: Readonly<Record<string, readonly AgentThread[]>>
  /** The threads that wait for the user to allow a tool. */
  pendingApprovalThreadIds: ReadonlySet<string>
  companyTopics: readonly Topic[]
  isLoadingTopics: boolean
  orgUsers: readonly OrgUser[]
  orgGroups: readonly OrgGroup[]

  openNewTopic: () => void
  openFileFromMention: (
    path: string,
    projectId?: string,
    options?: { contentChanged?: boolean; sessionId?: string; preferCloud?: boolean },
  ) => void
  refreshProjectFiles: () => void
  openScheduleFromMention: (scheduleId: string) => void
  openFlowFromMention: (flowId: string) => void
  openSettingsDialog: () => void
  /** Without a project those of the selected one. */
  openProjectSettings: (section?: ProjectSettingsSection, projectId?: string | null) => void

  setThreadRunning: (threadId: string, running: boolean) => void
  setThreadPendingApproval: (threadId: string, pending: boolean) => void
  touchThreadActivity: (threadId: string, projectId?: string) => void
  updateThreadTitle: (threadId: string, title: string) => void

  /** The project of the new agent that is being written, before it has a thread. */
  draftAgentProjectId: string | null
  draftResetKey: number
  commitDraftAgent: (thread: AgentThread) => void
  openNewAgent: (request?: {
    projectId?: string
    message?: string
    media?: string[]
    modelType?: string
    /** Whether whoever asked still waits for the agent's page. It opens for nobody else, and the agent works unseen. */
    isAwaited?: () => boolean
  }) => Promise<NewAgentOutcome>

  /** By thread key: the id of an agent thread, a channel or a direct message. */
  unreadByKey: Readonly<Record<string, number>>
  lastReadAtByKey: Readonly<Record<string, string>>
  markThreadRead: (threadKey: string, lastReadMessageId?: string) => void
}

/** Holds the shell's members for the page of one path. */
export class OutletStore {
  readonly #listeners = new Set<() => void>()
  #shell: DashboardOutletContext

  constructor(shell: DashboardOutletContext) {
    this.#shell = shell
  }

  readonly get = (): DashboardOutletContext => this.#shell

  set(shell: DashboardOutletContext): void {
    this.#shell = shell
    for (const listener of this.#listeners) listener()
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }
}

/**
 * For a page: what it needs of the shell, redrawing with that alone. Select one member at a time, as in
 * `useDashboardOutletContext((shell) => shell.openNewAgent)`; a record made in the selector would never be the same.
 */
export function useDashboardOutletContext<Selected>(
  select: (shell: DashboardOutletContext) => Selected,
): Selected {
  const { get, subscribe } = useOutletContext<OutletStore>()
  return useSyncExternalStore(subscribe, () => select(get()))
}

/** For callbacks: answers the shell as it is when they run, and redraws nothing. */
export const useLatestShell = (): (() => DashboardOutletContext) => useOutletContext<OutletStore>().get
