/*
 * Maps each artifact type to one record with its badge, its tab icon and the function that draws
 * it, so that callers look a type up instead of branching on it. Types that stand for something
 * live, such as a schedule or a pull request, draw through a guarded view that takes ids from the
 * artifact. Types that are a text draw through a content function, or have none and leave the text
 * to show. Lookups take any string and give undefined for a type without a record, so callers need
 * a fallback.
 */
import {
  CalendarClock,
  GitMerge,
  GitPullRequest,
  LayoutDashboard,
  type LucideIcon,
  ScrollText,
  Waypoints,
} from 'lucide-react'
import type { ReactNode } from 'react'
import { CanvasWorkspace } from '@/canvas/canvas-workspace'
import type { FileConflict } from '@/chat/engine/message/chat-message'
import { MarkdownContent } from '@/chat/markup/markdown-content'
import { ArtifactPanelStore, setCanvasArtifactTitle } from '@/chat/place/artifact-panel'
import { useFileConflictStore } from '@/chat/place/conflict-panel'
import { type Artifact, ARTIFACT_TYPES, type ArtifactType } from '@/core/artifacts'
import { lookUp } from '@/core/look-up'
import { later } from '@/ui/later'
import { outdatePath } from '@/files/file-refresh'
import { CsvTableView } from '../previews/csv-table-view'
import {
  isCanvasArtifact,
  isConflictArtifact,
  isCsvArtifact,
  isFlowArtifact,
  isInstructionsArtifact,
  isPullRequestArtifact,
  isScheduleArtifact,
} from './artifact-kinds'
import { HtmlArtifactView, MermaidArtifactView, SvgArtifactView } from './content-views'

/**
 * The import sits inside a function, so loading this table does not load the panel with it. The
 * same goes for the four below.
 */
const MergeConflictList = later(() => import('../conflicts/merge-conflict-list'), 'MergeConflictList')
const PullRequestPanel = later(() => import('../pull-requests/pull-request-panel'), 'PullRequestPanel')
const ProjectInstructionsPanel = later(
  () => import('./project-instructions-panel'),
  'ProjectInstructionsPanel',
)
const FlowArtifactWorkspace = later(() => import('@/flows/flow-artifact-workspace'), 'FlowArtifactWorkspace')
const ScheduleSidePanel = later(() => import('@/schedules/schedule-side-panel'), 'ScheduleSidePanel')

/**
 * No record in the table has both a view and a content function. React, plain text, PDF and code
 * have a badge alone.
 */
interface ArtifactKind {
  /** Stands beside the name on its tab. */
  badge?: string
  /**
   * Without one, the tab falls back to a plain file icon.
   */
  Icon?: LucideIcon
  iconClass?: string
  /** For what is more than a text: nothing when the artifact lacks what the view loads by. */
  view?: (artifact: Artifact) => ReactNode
  /** Draws what the text describes. Without it the text itself shows. */
  content?: (artifact: Artifact, projectId: string | undefined) => ReactNode
}

/**
 * Joins a type guard to a drawing function, so that the drawing gets an artifact whose needed
 * fields are known to be there. A schedule artifact with an empty scheduleId fails its guard,
 * gives undefined, and the side panel is never created with a missing id.
 */
const viewOf =
  <Whole extends Artifact>(
    isWhole: (artifact: Artifact) => artifact is Whole,
    draw: (artifact: Whole) => ReactNode,
  ) =>
  (artifact: Artifact): ReactNode =>
    isWhole(artifact) ? draw(artifact) : undefined

/** Another one for each new content, so that a view begins anew with it. */
export const versionOf = ({ id, lastUpdateTime }: Artifact): string => `${id}|${lastUpdateTime}`

/** The file's views load what it holds now, and the notice in the conversation is done with. */
function settle(conflict: FileConflict, projectId: string, messageId: string | undefined) {
  // A conflict spans two files, the project's own and the incoming copy, so both are outdated
  // before the notice is marked as resolved.
  outdatePath(projectId, conflict.path)
  outdatePath(projectId, conflict.conflictPath)
  useFileConflictStore.getState().markResolved(conflict, projectId, messageId)
}

/**
 * One record serves both spellings of the Markdown type, so they cannot drift apart.
 */
const MARKDOWN: ArtifactKind = {
  badge: 'Markdown',
  // An artifact 'a' updated from time 1 to time 2 changes its key from 'a|1' to 'a|2', and React
  // mounts the renderer anew instead of patching the old one.
  content: (artifact) => (
    <div className="size-full overflow-y-auto px-6 py-4">
      <MarkdownContent key={versionOf(artifact)} artifactsEnabled={false}>
        {artifact.content}
      </MarkdownContent>
    </div>
  ),
}

/** All that a kind of artifact is, in one record. */
const ARTIFACT_KINDS: Readonly<Record<ArtifactType, ArtifactKind>> = {
  [ARTIFACT_TYPES.HTML]: { badge: 'HTML', content: (artifact) => <HtmlArtifactView artifact={artifact} /> },
  [ARTIFACT_TYPES.SVG]: { badge: 'SVG', content: (artifact) => <SvgArtifactView artifact={artifact} /> },
  [ARTIFACT_TYPES.MARKDOWN]: MARKDOWN,
  [ARTIFACT_TYPES.MARKDOWN_SHORT]: MARKDOWN,
  [ARTIFACT_TYPES.MERMAID]: {
    badge: 'Mermaid',
    // Takes the text alone and no version key, so a new text goes to the view that is already
    // mounted.
    content: ({ content }) => <MermaidArtifactView content={content} />,
  },
  [ARTIFACT_TYPES.REACT]: { badge: 'React' },
  [ARTIFACT_TYPES.PLAIN_TEXT]: { badge: 'Text' },
  [ARTIFACT_TYPES.CSV]: {
    badge: 'CSV',
    // The key drops whatever state the table view holds when the content changes, since it
    // belonged to the former rows.
    content: (artifact) => <CsvTableView key={versionOf(artifact)} content={artifact.content} />,
  },
  [ARTIFACT_TYPES.PDF]: { badge: 'PDF' },
  [ARTIFACT_TYPES.CODE]: { badge: 'Code' },
  [ARTIFACT_TYPES.CONFLICT]: {
    badge: 'Conflict',
    Icon: GitMerge,
    iconClass: 'text-warning',
    view: viewOf(isConflictArtifact, (artifact) => (
      <MergeConflictList
        projectId={artifact.conflictProjectId}
        conflicts={artifact.conflicts}
        focusKey={artifact.conflictFocusKey}
        messageId={artifact.conflictMessageId}
        sessionId={artifact.conflictSessionId}
        onResolved={(conflict) => settle(conflict, artifact.conflictProjectId, artifact.conflictMessageId)}
      />
    )),
  },
  [ARTIFACT_TYPES.SCHEDULE]: {
    badge: 'Schedule',
    Icon: CalendarClock,
    view: viewOf(isScheduleArtifact, ({ scheduleId, scheduleSelectedRunId }) => (
      <ScheduleSidePanel scheduleId={scheduleId} selectedRunId={scheduleSelectedRunId} />
    )),
  },
  [ARTIFACT_TYPES.FLOW]: {
    badge: 'Flow',
    Icon: Waypoints,
    view: viewOf(isFlowArtifact, ({ flowId, lastUpdateTime }) => (
      <FlowArtifactWorkspace flowId={flowId} revision={lastUpdateTime} />
    )),
  },
  [ARTIFACT_TYPES.PR]: {
    badge: 'PR',
    Icon: GitPullRequest,
    view: viewOf(isPullRequestArtifact, ({ id, prProjectId, prSessionId }) => (
      <PullRequestPanel
        projectId={prProjectId}
        sessionId={prSessionId}
        onClose={() => ArtifactPanelStore.getState().closeTab(id)}
      />
    )),
  },
  [ARTIFACT_TYPES.APP]: {
    badge: 'Artifact',
    Icon: LayoutDashboard,
    view: viewOf(isCanvasArtifact, ({ canvasId, lastUpdateTime }) => (
      <CanvasWorkspace
        key={canvasId}
        canvasId={canvasId}
        revision={lastUpdateTime}
        onTitle={(title) => setCanvasArtifactTitle(canvasId, title)}
      />
    )),
  },
  [ARTIFACT_TYPES.INSTRUCTIONS]: {
    Icon: ScrollText,
    view: viewOf(isInstructionsArtifact, ({ instructionsProjectId }) => (
      <ProjectInstructionsPanel key={instructionsProjectId} projectId={instructionsProjectId} />
    )),
  },
}

/** None for an image, and for a type that an agent has made up. */
export const artifactKind = (type: string): ArtifactKind | undefined => lookUp(ARTIFACT_KINDS, type)

/**
 * The record comes first: 'image/x-icon' has none and becomes 'Image' by its prefix. Instructions
 * have a record without a badge, fail the prefix test as well, and so show no badge.
 */
export const artifactTypeBadge = (type: string): string | undefined =>
  artifactKind(type)?.badge ?? (type.startsWith('image/') ? 'Image' : undefined)

/** By what it is drawn as: a table may be told by its language or its name alone. */
export function contentKindOf(artifact: Artifact): ArtifactKind | undefined {
  // Pages and SVG keep their own kind whatever their language or name says. A code artifact with
  // the language 'CSV' gets the table record, while an HTML artifact with that same language is
  // still drawn as a page.
  const isPage = artifact.type === ARTIFACT_TYPES.HTML || artifact.type === ARTIFACT_TYPES.SVG
  return artifactKind(!isPage && isCsvArtifact(artifact) ? ARTIFACT_TYPES.CSV : artifact.type)
}
