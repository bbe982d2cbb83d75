/*
 * Stacks the four sections of the sidebar in one scrolling list; they take no props, so each finds
 * its data by itself.
 */
import { ChannelsSection } from './channels-section'
import { DirectMessagesSection } from './direct-messages-section'
import { PinnedSection } from './pinned-section'
import { ProjectsSection } from './projects-section'

export const HomeNavigation = () => (
  <nav aria-label="Home" className="min-h-0 flex-1 scroll-list pb-4 pl-2">
    <PinnedSection />
    <ProjectsSection />
    <ChannelsSection />
    <DirectMessagesSection />
  </nav>
)
