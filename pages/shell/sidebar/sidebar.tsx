import { useLocation } from 'react-router'
import { ROUTES } from '@/core/paths'
import type { ShellActions } from '../actions/use-shell-actions'
import { HomeNavigation } from './home-navigation'
import { SidebarSearchButton } from './search-button'
import { SettingsNavigation } from './settings-navigation'
import { SidebarColumn } from './sidebar-column'

export interface SidebarProps {
  orgName: string
  /** None while no page of a project shows. */
  selectedProjectId: string | null
  actions: ShellActions
  /** Unless one is, agents on people's own computers can't answer. */
  localAgentHostOnline: boolean
  onOpenSearch: () => void
}

/** The workspace's navigation beside the page; on the settings pages that of the settings. */
export function Sidebar({ orgName, onOpenSearch, ...home }: SidebarProps) {
  const isSettings = useLocation().pathname.startsWith(ROUTES.SETTINGS)
  const search = <SidebarSearchButton workspaceName={orgName} onOpen={onOpenSearch} />
  return isSettings ? (
    <SidebarColumn label="Settings" strip={<SettingsNavigation iconsOnly />}>
      {search}
      <SettingsNavigation />
    </SidebarColumn>
  ) : (
    <SidebarColumn label="Home">
      {search}
      <HomeNavigation {...home} />
    </SidebarColumn>
  )
}
