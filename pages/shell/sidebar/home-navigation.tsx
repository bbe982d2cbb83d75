import { useActiveTopicJams } from './active-jams'
import { ChannelsSection } from './channels-section'
import { DirectMessagesSection } from './direct-messages-section'
import { PinnedSection } from './pinned-section'
import { ProjectsSection } from './projects-section'
import { useRowNavigation } from './row-navigation'
import type { SidebarProps } from './sidebar'

type HomeNavigationProps = Pick<SidebarProps, 'selectedProjectId' | 'actions' | 'localAgentHostOnline'>

export function HomeNavigation({ selectedProjectId, actions, localAgentHostOnline }: HomeNavigationProps) {
  const navigation = useRowNavigation()
  const topicJams = useActiveTopicJams()
  return (
    <nav aria-label="Home" className="min-h-0 flex-1 scroll-list pb-4 pl-2">
      <PinnedSection
        actions={actions}
        activeJams={topicJams}
        localAgentHostOnline={localAgentHostOnline}
        navigation={navigation}
      />
      <ProjectsSection
        selectedProjectId={selectedProjectId}
        actions={actions}
        openProject={navigation.openProject}
      />
      <ChannelsSection actions={actions} activeJams={topicJams} openPath={navigation.openPath} />
      <DirectMessagesSection openPath={navigation.openPath} />
    </nav>
  )
}
