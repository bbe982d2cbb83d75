import { type ComponentProps, Suspense } from 'react'
import { useProfilePopover } from '@/chat/place/profile-popover'
import { useArtifactPanel } from '@/chat/place/artifact-panel'
import { useDiscussionPanelStore } from '@/chat/place/discussion-panel'
import { RightSidePanel } from '@/conversations/right-side-panel'
import { useBrowserPanelStore } from '@/core/browser-panel'
import { useProjects } from '@/core/data/shared-lists'
import { isDesktopApp } from '@/core/desktop/bridge'
import { later } from '@/ui/later'
import { projectIdFromPath } from '@/core/paths'
import { useRightPanelStore } from '@/workspace/layout-store'
import { openConversation } from '@/workspace/open-conversation'
import { PageBoundary } from './page-boundary'
import { projectView } from '@/workspace/project-view'
import { useShownPath } from './shown-path'

const ProjectPanel = later(() => import('./project-panel/project-panel'), 'ProjectPanel')
const UserProfilePanel = later(() => import('./user-profile-panel'), 'UserProfilePanel')
const DiscussionPanel = later(() => import('./discussion/discussion-panel'), 'DiscussionPanel')
const ArtifactsPanel = later(() => import('@/projects/artifacts/artifacts-panel'), 'ArtifactsPanel')
const FileEditorPanel = later(() => import('@/projects/editor/file-editor-panel'), 'FileEditorPanel')

interface PanelWishes {
  path: string
  isBrowserOpen: boolean
  isProfileOpen: boolean
  /** The agent thread of the message that is being discussed. */
  discussedThreadId: string | null
  areArtifactsOpen: boolean
  /** Whether the selected project is one of the workspace, as far as is known yet. */
  hasProject: boolean
  isFileOpen: boolean
}

type Panel = 'profile' | 'discussion' | 'artifacts' | 'file' | 'project'

/** Several panels may be wanted at once; there is room for one. The first that applies wins. */
export function choosePanel(wishes: PanelWishes): Panel | null {
  const { path, discussedThreadId } = wishes
  const { topicId, dmId, threadId } = openConversation(path)
  // It has a place of its own beside this one.
  if (wishes.isBrowserOpen) return null
  if (wishes.isProfileOpen) return 'profile'
  if (discussedThreadId && discussedThreadId === threadId) return 'discussion'
  if (wishes.areArtifactsOpen && (topicId || dmId || threadId)) return 'artifacts'
  if (!projectIdFromPath(path) || !wishes.hasProject) return null
  return wishes.isFileOpen ? 'file' : 'project'
}

function ChosenPanel({ selectedProjectId }: { selectedProjectId: string | null }) {
  const path = useShownPath()
  const { projects, isPending } = useProjects()
  const project = projects.find(({ id }) => id === selectedProjectId)
  const { threadId: discussedThreadId, messageId } = useDiscussionPanelStore()
  const isWanted = useRightPanelStore((state) => state.open)
  const { tabs, activeTab } = projectView()

  const panel = choosePanel({
    path,
    isBrowserOpen: useBrowserPanelStore((state) => state.open) && isDesktopApp(),
    isProfileOpen: useProfilePopover((state) => state.open),
    discussedThreadId,
    areArtifactsOpen: useArtifactPanel((state) => state.panelOpen),
    hasProject: isPending || project !== undefined,
    isFileOpen: isWanted && activeTab !== null && tabs.length > 0,
  })
  if (panel === 'profile') return <UserProfilePanel />
  if (panel === 'discussion') return <DiscussionPanel key={messageId} />
  if (panel === 'artifacts') return <ArtifactsPanel projectId={selectedProjectId ?? undefined} />
  // Where a file is read from depends on its project.
  if (panel === 'file' && project) return <FileEditorPanel key={project.id} project={project} />
  if (panel === null) return null
  // Its place is kept, so that the page beside it doesn't move when the project has loaded.
  const place = (
    <RightSidePanel label="Project panel" header={null}>
      {null}
    </RightSidePanel>
  )
  if (!project) return place
  return (
    <Suspense fallback={place}>
      <ProjectPanel project={project} />
    </Suspense>
  )
}

/** The one panel at the right of the page. */
export const RightPanel = (props: ComponentProps<typeof ChosenPanel>) => (
  <PageBoundary loading={null}>
    <ChosenPanel {...props} />
  </PageBoundary>
)
