/*
 * Chooses between the two navigations of the sidebar by the page's address and puts either into
 * the same kind of column under the same search button. Only the settings column gets a strip, so
 * on collapsing it keeps its icons while the home column leaves none.
 */
import { useLocation } from 'react-router'
import { ROUTES } from '@/core/paths'
import { SteadyArea } from '@/ui/steady-area'
import { ChannelsSection } from './channels-section'
import { DirectMessagesSection } from './direct-messages-section'
import { PinnedSection } from './pinned-section'
import { ProjectsSection } from './projects-section'
import { SidebarSearchButton } from './search-button'
import { SettingsNavigation } from './settings-navigation'
import { SidebarColumn } from './sidebar-column'

export const HomeNavigation = () => (
  <nav aria-label="Home" className="min-h-0 flex-1 scroll-list">
    <SteadyArea className="min-h-full pb-4 pl-2">
      <PinnedSection />
      <ProjectsSection />
      <ChannelsSection />
      <DirectMessagesSection />
    </SteadyArea>
  </nav>
)

/** The workspace's navigation beside the page; on the settings pages that of the settings. */
export function Sidebar({ onOpenSearch }: { onOpenSearch: () => void }) {
  // A prefix test, so the pages below the settings root count as settings too.
  const isSettings = useLocation().pathname.startsWith(ROUTES.SETTINGS)
  const search = <SidebarSearchButton onOpen={onOpenSearch} />
  // Both branches have SidebarColumn at the same place in the tree, so React keeps the column and
  // the search button mounted when the user moves between home and settings, and replaces just the
  // navigation.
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
