import { useLayoutEffect } from 'react'
import { useNavigate } from 'react-router'
import { composerBrowserTabStore } from '@/chat/composer/waiting-browser-tabs'
import { ArtifactPanelStore } from '@/chat/place/artifact-panel'
import { useFileConflictStore } from '@/chat/place/conflict-panel'
import { useDiscussionPanelStore } from '@/chat/place/discussion-panel'
import { useMergePanelStore } from '@/chat/place/merge-panel'
import { useProfilePopover } from '@/chat/place/profile-popover'
import { authState } from '@/core/accounts/auth-state'
import { onWorkspaceSwitch } from '@/core/accounts/switching'
import { forgetMcpServerNames } from '@/core/integrations/mcp-names'
import { ROUTES } from '@/core/paths'
import type { AtomStore } from '@/core/stores/atom-store'
import { useLatest } from '@/core/use-latest'
import { useNotificationUiStore } from '@/notifications/notification-ui'

const reset = <State extends object>({ getInitialState, setState }: AtomStore<State>): void =>
  setState(getInitialState(), true)

/** What the user has open beside the pages, and the names that only the workspace gives. */
function forgetWorkspace(): void {
  reset(useProfilePopover)
  reset(useDiscussionPanelStore)
  reset(useMergePanelStore)
  reset(useFileConflictStore)
  reset(useNotificationUiStore)
  reset(composerBrowserTabStore)
  ArtifactPanelStore.getState().clearArtifacts()
  forgetMcpServerNames()
}

// Workspaces are also chosen, made and joined on pages outside of the shell.
authState.subscribe((now, before) => {
  if (now.activeWorkspaceId !== before.activeWorkspaceId) forgetWorkspace()
})

/** Goes home before the workspace changes: the old page would ask the new workspace for its own records. */
export function useHomeOnWorkspaceSwitch(): void {
  const navigate = useLatest(useNavigate())
  useLayoutEffect(() => {
    const goHome = () => void navigate()(ROUTES.DASHBOARD, { replace: true })
    const ends = [
      onWorkspaceSwitch(goHome),
      // Whoever has been removed from the workspace finds themselves in another one.
      authState.subscribe(({ activeWorkspaceId: next }, { activeWorkspaceId: last }) => {
        if (next && last && next !== last) goHome()
      }),
    ]
    return () => ends.forEach((end) => end())
  }, [navigate])
}
