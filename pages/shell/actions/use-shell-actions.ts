import { createContext, useLayoutEffect, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import type { ProjectSettingsSection } from '@/workspace/outlet-context'
import { useCanSendMessages } from '@/core/permissions'
import { useProvided } from '@/core/provided'
import { useLatest } from '@/core/use-latest'
import { openConversation } from '@/workspace/open-conversation'
import { setSelectedProjectId } from '@/workspace/project-view'
import { actionState } from '../action-state'
import { agentActions } from './agent-actions'
import { openActions } from './open-actions'
import type { ShellNow } from './shell-now'
import { threadActions } from './thread-actions'
import { topicActions } from './topic-actions'

const allActions = (shell: ShellNow) => ({
  ...openActions(shell),
  ...threadActions(shell),
  ...agentActions(shell),
  ...topicActions(shell),
  openCreateProjectModal: () => actionState.setState({ isNewProjectOpen: shell().canSendMessages }),
  openProjectSettings: (
    section: ProjectSettingsSection = 'general',
    projectId = shell().selectedProjectId,
  ): void => {
    if (projectId) setSelectedProjectId(projectId)
    actionState.setState({ projectSettings: projectId ? section : null })
  },
})

export type ShellActions = ReturnType<typeof allActions>

const forgetActions = () => actionState.setState(actionState.getInitialState(), true)

/**
 * Makes what the user can do from every part of the shell. It is made once, and so redraws nobody: each action reads the
 * state of the layout when it runs, and `actionState` tells how far it has come.
 */
export function useShellActions(selectedProjectId: string | null): ShellActions {
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const open = openConversation(pathname)
  const canSendMessages = useCanSendMessages()
  const shell: ShellNow = useLatest({ selectedProjectId, path: pathname, open, navigate, canSendMessages })
  const [actions] = useState(() => allActions(shell))
  const { activeWorkspaceId } = useAuth()
  useLayoutEffect(() => (activeWorkspaceId ? forgetActions : undefined), [activeWorkspaceId])
  return actions
}

export const ShellContext = createContext<ShellActions | null>(null)

/** The actions of the shell around a row, a panel or a dialog. */
export const useShell = (): ShellActions => useProvided(ShellContext, 'This belongs into the shell')
