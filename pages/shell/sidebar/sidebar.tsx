import { useLocation } from 'react-router'
import { ROUTES } from '@/core/paths'
import { HomeNavigation } from './home-navigation'
import { SidebarSearchButton } from './search-button'
import { SettingsNavigation } from './settings-navigation'
import { SidebarColumn } from './sidebar-column'

interface SidebarProps {
  workspaceName: string
  onOpenSearch: () => void
}

/** The workspace's navigation beside the page; on the settings pages that of the settings. */
export function Sidebar({ workspaceName, onOpenSearch }: SidebarProps) {
  const isSettings = useLocation().pathname.startsWith(ROUTES.SETTINGS)
  const search = <SidebarSearchButton workspaceName={workspaceName} onOpen={onOpenSearch} />
  return isSettings ? (
    <SidebarColumn label="Settings" strip={<SettingsNavigation iconsOnly />}>
      {search}
      <SettingsNavigation />
    </SidebarColumn>
  ) : (
    <SidebarColumn label="Home">
      {search}
      <HomeNavigation />
    </SidebarColumn>
  )
}
