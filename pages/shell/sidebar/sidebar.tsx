import { useLocation } from 'react-router'
import { ROUTES } from '@/core/paths'
import { HomeNavigation } from './home-navigation'
import { SidebarSearchButton } from './search-button'
import { SettingsNavigation } from './settings-navigation'
import { SidebarColumn } from './sidebar-column'

/** The workspace's navigation beside the page; on the settings pages that of the settings. */
export function Sidebar({ onOpenSearch }: { onOpenSearch: () => void }) {
  const isSettings = useLocation().pathname.startsWith(ROUTES.SETTINGS)
  const search = <SidebarSearchButton onOpen={onOpenSearch} />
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
