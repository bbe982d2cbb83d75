/*
 * Draws a project as a two-line sidebar row whose subtitle, age and unread mark are all derived
 * from the project's threads. The threads' ids select the running, approval and unread marks, and
 * projectStatusLine condenses threads and marks into one status that StatusText draws. While the
 * project is being renamed, an input field takes the place of the whole row with its menu.
 */
import { MessageSquarePlus, Pencil, Plus } from 'lucide-react'
import { memo, useMemo } from 'react'
import type { Project } from '@/core/records'
import { NEEDS_REVIEW, type ProjectStatusLine, projectStatusLine } from '@/projects/project-activity'
import { RenameField, useRenamedRow } from '@/projects/rename-field'
import { ProjectTile } from '@/workspace/project-tile'
import { isProjectReady } from '@/core/project-readiness'
import { DrawnImage } from '@/ui/drawn-image'
import { IconButton } from '@/ui/icon-button'
import { ListRow } from '@/ui/list-row'
import { ContextMenu, MenuItem } from '@/ui/menu'
import { useShell } from '../actions/use-shell-actions'
import { useProjectThreads } from '@/workspace/lists/project-threads'
import { NO_THREADS } from '@/workspace/lists/thread-lists'
import { useMarksAmong } from '@/workspace/lists/thread-marks'
import { useUnreadAmong } from '@/workspace/lists/unread'
import { ThreadAge } from '../thread-age'

interface ProjectRowProps {
  project: Project
  isSelected: boolean
  /** Of the project's threads the one that is being read. */
  openThreadId: string | null
}

/** A project with what its agents are doing. */
export const ProjectRow = memo(function ProjectRow({ project, isSelected, openThreadId }: ProjectRowProps) {
  const { openProject, onCreateAgent, onRenameProject } = useShell()
  const { row, isRenaming, startRenaming, endRenaming } = useRenamedRow()
  const { id, name } = project
  // Kept apart from the fallback below, since the subtitle differs: a known but empty list says
  // "No threads yet", while an unknown one gets a non-breaking space that holds the line's height
  // without claiming anything.
  const known = useProjectThreads(id)
  const threads = known ?? NO_THREADS
  // The ids stay the same array until the threads change. The shared NO_THREADS helps here: a
  // fresh empty array in its place would count as a change on every render.
  const threadIds = useMemo(() => threads.map(({ id }) => id), [threads])
  const { runningIds, pendingApprovalIds } = useMarksAmong(threadIds)
  const status = projectStatusLine(threads, runningIds, pendingApprovalIds)
  const unreadIds = useUnreadAmong(threadIds)
  // The thread being read doesn't count. With unread threads a and b and a open, b still marks the
  // project; with a alone unread, the row stays unmarked.
  const isUnread = [...unreadIds].some((threadId) => threadId !== openThreadId)

  const isReady = isProjectReady(project)
  // Used by both the context menu and the plus button, which are disabled together until the
  // project is ready.
  const createAgent = () => onCreateAgent(id)

  // This return has to stay below all the hooks, as leaving earlier would change their number
  // between renders.
  if (isRenaming)
    return (
      <RenameField
        name={name}
        label="Project name"
        leading={
          <span className="py-1.5">
            <ProjectTile project={project} />
          </span>
        }
        onRename={(name) => onRenameProject(id, name)}
        failure="Couldn't rename the project"
        onDone={endRenaming}
      />
    )
  return (
    <ContextMenu
      items={
        <>
          <MenuItem icon={<MessageSquarePlus />} disabled={!isReady} onSelect={createAgent}>
            New thread
          </MenuItem>
          <MenuItem icon={<Pencil />} onSelect={startRenaming}>
            Rename
          </MenuItem>
        </>
      }
    >
      <ListRow
        ref={row}
        title={name}
        icon={<ProjectTile project={project} />}
        subtitle={<StatusText {...status} none={known ? 'No threads yet' : '\u00A0'} />}
        selected={isSelected}
        unread={isUnread}
        onClick={() => openProject(id)}
        trailing={<ThreadAge time={status.lastActivityAt ?? project.updated_at} />}
        actions={
          <IconButton
            size="sm"
            label={`New thread in ${name}`}
            tooltip={isReady ? 'New thread' : NOT_READY[project.git_binding!.provisioning_status]}
            disabled={!isReady}
            onClick={createAgent}
          >
            <Plus />
          </IconButton>
        }
      >
        {name}
      </ListRow>
    </ContextMenu>
  )
})

/**
 * Looked up by provisioning_status, and only while the project isn't ready. It may stand below the
 * component because it is read during rendering, when the module has long been evaluated.
 */
const NOT_READY: Readonly<Record<string, string>> = {
  pending: 'Preparing project — threads unlock when ready',
  failed: 'Repository clone failed',
}

/**
 * For a review the text is cut in two, which relies on its ending with NEEDS_REVIEW. If that
 * ending had 15 characters and the text 40, the first 25 would go into the span that truncates and
 * the ending would follow in full. The whitespace-pre class keeps a space at the seam from
 * collapsing.
 */
function StatusText({ kind, text, none }: ProjectStatusLine & { none: string }) {
  // A long title leaves its end in sight, which says why the line is there.
  if (kind === 'review')
    return (
      <span className="flex whitespace-pre text-warning">
        <span className="truncate">{text.slice(0, -NEEDS_REVIEW.length)}</span>
        {NEEDS_REVIEW}
      </span>
    )
  // Any other kind shows its text, or the caller's "none" if the text is empty; the pulsing dot is
  // added just for running agents.
  return (
    <span>
      {kind === 'running' && (
        <DrawnImage
          label="Running"
          className="mr-1.5 mb-px inline-block size-1.5 rounded-full bg-success motion-safe:animate-pulse"
        />
      )}
      {text || none}
    </span>
  )
}
