import { useLayoutEffect, useMemo, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import type { ProjectSettingsSection } from '@/core/data/outlet-context'
import { projectIdFromPath } from '@/core/paths'
import { useCanSendMessages } from '@/core/permissions'
import { isNewThreadId } from '@/core/threads'
import { useLatest } from '@/core/use-latest'
import { openConversation } from '../lists/open-conversation'
import { actionState } from './action-state'
import { agentActions } from './agent-actions'
import type { LayoutNow, ShellActionsInput } from './layout-access'
import { threadActions } from './thread-actions'
import { topicActions } from './topic-actions'

/** They ask for the layout when they run, so they stay the same functions. */
const allActions = (layout: LayoutNow) => ({
  ...threadActions(layout),
  ...agentActions(layout),
  ...topicActions(layout),
  openCreateProjectModal: () => actionState.setState({ isNewProjectOpen: layout().canSendMessages }),
  openProjectSettings: (section: ProjectSettingsSection = 'general') =>
    actionState.setState({ projectSettings: section }),
})

const forgetActions = () => actionState.setState(actionState.getInitialState(), true)

/** What the user can do from every part of the shell, and how far it has come. */
export function useShellActions(input: ShellActionsInput) {
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const open = openConversation(pathname)
  const layout: LayoutNow = useLatest({ ...input, navigate, open, canSendMessages: useCanSendMessages() })
  const [{ createTopic, cancelNewTopic, ...actions }] = useState(() => allActions(layout))
  const { activeWorkspaceId } = useAuth()
  useLayoutEffect(() => (activeWorkspaceId ? forgetActions : undefined), [activeWorkspaceId])

  const { archiveUndo, isCreatingThread, draftResetKey, newTopicField } = actionState()
  const newTopic = useMemo(
    () => newTopicField && { ...newTopicField, onSubmit: createTopic, onCancel: cancelNewTopic },
    [newTopicField, createTopic, cancelNewTopic],
  )
  return {
    ...actions,
    archiveUndo,
    isCreatingThread,
    draftResetKey,
    /** The project of the new agent that is being written, before it has a thread. */
    draftAgentProjectId: isNewThreadId(open.threadId ?? '') ? projectIdFromPath(pathname) : null,
    newTopic,
  }
}

export type ShellActions = ReturnType<typeof useShellActions>
