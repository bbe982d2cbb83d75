import { useLayoutEffect, useMemo, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import type { ProjectSettingsSection } from '@/workspace/outlet-context'
import { projectIdFromPath } from '@/core/paths'
import { useCanSendMessages } from '@/core/permissions'
import { isNewThreadId } from '@/core/threads'
import { useLatest } from '@/core/use-latest'
import { openConversation } from '@/workspace/open-conversation'
import { setSelectedProjectId } from '@/workspace/project-view'
import { actionState } from '../action-state'
import { agentActions } from './agent-actions'
import type { ShellNow } from './shell-now'
import { threadActions } from './thread-actions'
import { topicActions } from './topic-actions'

/** Made once: each action reads the state of the layout when it runs. */
const allActions = (shell: ShellNow) => ({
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

const forgetActions = () => actionState.setState(actionState.getInitialState(), true)

/** What the user can do from every part of the shell, and how far it has come. */
export function useShellActions(selectedProjectId: string | null) {
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const open = openConversation(pathname)
  const canSendMessages = useCanSendMessages()
  const shell: ShellNow = useLatest({ selectedProjectId, path: pathname, open, navigate, canSendMessages })
  const [forPages] = useState(() => allActions(shell))
  const { createTopic, cancelNewTopic, ...actions } = forPages
  const { activeWorkspaceId } = useAuth()
  useLayoutEffect(() => (activeWorkspaceId ? forgetActions : undefined), [activeWorkspaceId])

  const { archiveUndo, isCreatingThread, newTopicField } = actionState()
  const newTopic = useMemo(
    () => newTopicField && { ...newTopicField, onSubmit: createTopic, onCancel: cancelNewTopic },
    [newTopicField, createTopic, cancelNewTopic],
  )
  return {
    ...actions,
    /** For the outlet: always the same record, which redraws no page. */
    forPages,
    archiveUndo,
    isCreatingThread,
    /** The project of the new agent that is being written, before it has a thread. */
    draftAgentProjectId: isNewThreadId(open.threadId ?? '') ? projectIdFromPath(pathname) : null,
    newTopic,
  }
}

export type ShellActions = ReturnType<typeof useShellActions>
