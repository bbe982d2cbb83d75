import { useLocation } from 'react-router'
import { RightPanelToggleButton, TopBar } from '@/workspace/layout-slots'
import { usePageLabel } from '@/workspace/page-names'
import { cn } from '@/ui/cn'
import { PageToCome } from '@/ui/page-to-come'
import { headerTitleClass } from '@/ui/text-styles'

export function AgentChat() {
  const title = usePageLabel(useLocation().pathname)
  return (
    <>
      <TopBar>
        <span className={cn('min-w-0 flex-1 truncate', headerTitleClass)}>{title}</span>
        <RightPanelToggleButton />
      </TopBar>
      <PageToCome name="Agent thread" />
    </>
  )
}
