/*
 * Renders the button that shows or hides the panel at the right of a page. It weighs the page's
 * own flag against the other panels that can take the same place, and a press clears that place
 * before it sets the flag.
 */
import { PanelRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { useLocation } from 'react-router'
import { ArtifactPanelStore, useArtifactPanel } from '@/chat/place/artifact-panel'
import { clearPlaceBeside, useDiscussionPanelStore } from '@/chat/place/discussion-panel'
import { useProfilePopover } from '@/chat/place/profile-popover'
import { useBrowserPanelStore } from '@/core/browser-panel'
import { IconButton } from '@/ui/icon-button'
import { useRightPanelStore } from '@/workspace/layout-store'
import { openConversation } from '@/workspace/open-conversation'

interface RightPanelToggleButtonProps {
  icon?: ReactNode
  /** What the page's own panel is. Without a name the button stands for whichever panel is there. */
  label?: string
}

export function RightPanelToggleButton({ icon = <PanelRight />, label }: RightPanelToggleButtonProps) {
  const { open, setOpen } = useRightPanelStore()
  const { threadId } = openConversation(useLocation().pathname)
  // A discussion counts only if it belongs to the thread in the address.
  const others = [
    useArtifactPanel((state) => state.panelOpen),
    useDiscussionPanelStore((state) => state.threadId !== null && state.threadId === threadId),
    useProfilePopover((state) => state.open),
    useBrowserPanelStore((state) => state.open),
  ]
  // With a profile in front, a button without a name reads as shown and one with a name as hidden,
  // because its own panel is covered.
  const isShown = others.includes(true) ? !label : open
  const toggle = () => {
    // isShown comes from the last render, so clearing the place first doesn't turn the press
    // around.
    clearPlaceBeside()
    if (isShown) ArtifactPanelStore.getState().closePanel()
    setOpen(!isShown)
  }
  return (
    <IconButton
      label={`${isShown ? 'Hide' : 'Show'} ${label ?? 'side panel'}`}
      pressed={isShown}
      onClick={toggle}
    >
      {icon}
    </IconButton>
  )
}
