import { useOutletContext } from 'react-router'

/** Whether a new agent was opened; if not, a sentence for the user says why. */
export type NewAgentOutcome = { started: true } | { started: false; reason: string }

export interface NewAgentRequest {
  projectId?: string
  message?: string
  media?: string[]
  modelType?: string
  /** Whether whoever asked still waits for the agent's page. It opens for nobody else, and the agent works unseen. */
  isAwaited?: () => boolean
}

export type ProjectSettingsSection = 'general' | 'members' | 'memory' | 'integrations'

/** What only the layout can do for the page that it shows. It stays the same for the layout's whole life. */
export interface DashboardOutletContext {
  openNewTopic: () => void
  /** Without a project those of the selected one. */
  openProjectSettings: (section?: ProjectSettingsSection, projectId?: string | null) => void
  openNewAgent: (request?: NewAgentRequest) => Promise<NewAgentOutcome>
}

export const useDashboardOutletContext = (): DashboardOutletContext => useOutletContext()
