/*
 * Shows the agent threads of a project, with a button for new ones above and the archived ones
 * below. Threads come from the shared lists and worktrees from `useGitSessions`; both are merged
 * into one read state that decides between loading, error and list. A git project whose worktrees
 * are known gets its threads grouped by worktree, and other cases get a flat list that grows by
 * pages. Both lists draw threads with the same `row` function. The address decides which thread is
 * active and whether a draft is shown.
 */
import { ArchiveRestore, Plus } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useLocation } from 'react-router'
import { buildVisibleThreadList } from './visible-threads'
import { projectIdFromPath } from '@/core/paths'
import type { ReadState } from '@/core/query/read-state'
import type { AgentThread, Project } from '@/core/records'
import { isNewThreadId } from '@/core/threads'
import { readSessionReuseRequest } from '@/projects/new-thread'
import { groupThreads } from '@/projects/project-activity'
import { isProjectReady, isProvisioningPending } from '@/core/project-readiness'
import { Button } from '@/ui/button'
import { LoadedList } from '@/ui/loaded-list'
import { MovingRows } from '@/ui/moving-rows'
import { RowList } from '@/ui/row-list'
import { ShowMoreToggle, SidebarNote } from '@/ui/sidebar-list'
import { SteadyArea } from '@/ui/steady-area'
import { Tooltip } from '@/ui/tooltip'
import { loadAgain } from '@/workspace/lists/load-target'
import { usePinnedThreadIds } from '@/workspace/lists/pinned-threads'
import { useArchivedThreads, useProjectThreads } from '@/workspace/lists/project-threads'
import { NO_THREADS } from '@/workspace/lists/thread-lists'
import { useMarksAmong } from '@/workspace/lists/thread-marks'
import { openConversation } from '@/workspace/open-conversation'
import { actionState } from '../action-state'
import { useShell } from '../actions/use-shell-actions'
import { AgentRow } from '../agent-row'
import { useIsLoadingThreads } from '../lists/use-thread-loads'
import { ArchivedThreadsDialog } from './archived-threads-dialog'
import { ArchiveUndoToast } from './archive-undo-toast'
import { DraftAgentRow } from './draft-agent-row'
import { useGitSessions } from './git-sessions'
import { ThreadListHeading, WorktreeList } from './worktree-list'

/**
 * Serves as the first count and as the step of each press. A list of 200 or fewer gets no toggle.
 */
export const THREAD_PAGE_SIZE = 200

/** The agent threads of a project. */
export function ProjectThreadsPanel({ project }: { project: Project }) {
  const { id: projectId, file_system_type } = project
  const isGitProject = file_system_type === 'git'
  const { pathname, search, state } = useLocation()
  const { threadId: activeThreadId } = openConversation(pathname)
  const listed = useProjectThreads(projectId)
  const isLoadingThreads = useIsLoadingThreads(projectId)
  const pinnedThreadIds = usePinnedThreadIds()
  // The query is disabled for projects that aren't git, and a disabled query without data stays
  // pending. `isReadingSessions` therefore means something only together with `isGitProject`.
  const { sessions, isPending: isReadingSessions, isError: areSessionsUnknown } = useGitSessions(project)

  const threads = buildVisibleThreadList({
    projectThreads: listed ?? NO_THREADS,
    activeThreadId,
    pinnedThreadIds,
  })
  // The id for a new thread doesn't say which project it is for, so that is read from the path.
  // The draft then appears only in the panel of its own project.
  const draftAgentProjectId = isNewThreadId(activeThreadId ?? '') ? projectIdFromPath(pathname) : null
  const isDrafting = draftAgentProjectId === projectId
  const reuse = isDrafting ? readSessionReuseRequest(projectId, new URLSearchParams(search), state) : null

  // `menuExtras` lets the worktree list add its own actions to a thread's menu; the flat list
  // passes none.
  const row = (thread: AgentThread, menuExtras?: ReactNode) => (
    <AgentRow
      key={thread.id}
      roomy
      thread={thread}
      isActive={thread.id === activeThreadId}
      menuExtras={menuExtras}
    />
  )

  // Until the worktrees are known, all threads would stand there as if theirs had gone.
  const isLoading = listed ? isGitProject && isReadingSessions : isLoadingThreads
  // Built by hand, because two sources must look like one read. No list and a load under way is
  // pending; no list and no load is an error; a list is a success, unless a git project still
  // waits for its worktrees. `listed` must stay undefined until threads are known, since an empty
  // list counts as success.
  const query: ReadState = {
    status: isLoading ? 'pending' : listed ? 'success' : 'error',
    error: null,
    isFetching: false,
    refetch: async () => loadAgain(),
  }
  // Undefined picks the flat list, also for a git project whose worktrees couldn't be read. An
  // empty array is different: it means that there are none.
  const worktrees = isGitProject && !areSessionsUnknown ? sessions : undefined
  // A draft without a worktree stands above the list, and one that reuses a worktree is handed to
  // `WorktreeList`. Worktrees count among the `items`, so a project that has them but no threads
  // isn't called empty.
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <SteadyArea className="flex min-h-0 flex-1 flex-col scroll-list py-2 pl-2">
        <NewThreadButton project={project} />
        {isDrafting && !reuse && <DraftAgentRow projectId={projectId} reuse={null} />}
        <LoadedList
          inline
          query={query}
          name="threads"
          items={isLoading ? [] : [...threads, ...(worktrees ?? [])]}
          empty="No threads yet"
        >
          {worktrees ? (
            <WorktreeList
              projectId={projectId}
              threads={threads}
              sessions={worktrees}
              reuse={reuse}
              row={row}
            />
          ) : (
            <PagedThreads threads={threads} row={row} />
          )}
        </LoadedList>
      </SteadyArea>
      <ArchivedThreads projectId={projectId} />
    </div>
  )
}

function NewThreadButton({ project }: { project: Project }) {
  const { onCreateAgent } = useShell()
  const isReady = isProjectReady(project)
  // Worked out on each render but used only when the project isn't ready. What is neither ready
  // nor pending gets the text about the failed clone.
  const obstacle = isProvisioningPending(project.git_binding?.provisioning_status)
    ? 'Preparing project — threads unlock when the repository is ready'
    : 'Repository clone failed — retry clone before creating threads'
  return (
    <>
      <Tooltip label={isReady ? 'New thread' : obstacle}>
        {/* A disabled button shows no tooltip. */}
        <span className="mb-1 flex">
          <Button
            icon={<Plus />}
            disabled={!isReady}
            onClick={() => onCreateAgent(project.id)}
            className="flex-1"
          >
            New thread
          </Button>
        </span>
      </Tooltip>
      {!isReady && <SidebarNote>{obstacle}</SidebarNote>}
    </>
  )
}

/** After "Show more", or "Show less" once all are shown. */
export const nextThreadCount = (count: number, total: number): number =>
  count >= total ? THREAD_PAGE_SIZE : count + THREAD_PAGE_SIZE

interface PagedThreadsProps {
  threads: readonly AgentThread[]
  row: (thread: AgentThread) => ReactNode
}

function PagedThreads({ threads, row }: PagedThreadsProps) {
  const [count, setCount] = useState(THREAD_PAGE_SIZE)
  // Cut before grouping: a thread at place 201 isn't drawn until the next press, and its marks
  // aren't followed either.
  const shown = threads.slice(0, count)
  const { runningIds, pendingApprovalIds } = useMarksAmong(shown.map(({ id }) => id))
  // Running threads and those waiting for approval form one set, so a thread with both marks
  // counts once.
  const groups = groupThreads(shown, new Set([...runningIds, ...pendingApprovalIds]))
  // Flattens the groups into one list, so that a row can move from one group to another within the
  // same parent. One active and one other thread give four items: heading, thread, heading,
  // thread. Headings carry only an `id`, and the missing `title` tells them apart below, so no
  // `title` may be added to them.
  const rows = groups.flatMap(({ heading, threads }) =>
    threads.length > 0 ? [{ id: heading }, ...threads] : [],
  )
  return (
    <RowList aria-label="All threads">
      <MovingRows items={rows}>
        {(item) => ('title' in item ? row(item) : <ThreadListHeading>{item.id}</ThreadListHeading>)}
      </MovingRows>
      {threads.length > THREAD_PAGE_SIZE && (
        <ShowMoreToggle
          expanded={count >= threads.length}
          onToggle={() => setCount(nextThreadCount(count, threads.length))}
        />
      )}
    </RowList>
  )
}

/**
 * The button goes away with the last archived thread, but `isOpen` is separate, so an open dialog
 * stays until it is closed.
 */
function ArchivedThreads({ projectId }: { projectId: string }) {
  const archived = useArchivedThreads(projectId)
  const [isOpen, setOpen] = useState(false)
  // Shared shell state, not kept per project. Its `key` mounts a new toast for each new entry, so
  // nothing of the previous toast's state is carried over.
  const archiveUndo = actionState((state) => state.archiveUndo)
  const { onDismissArchiveUndo, onRestoreThread, onDeleteThreadPermanently } = useShell()
  return (
    <>
      {archiveUndo && (
        <ArchiveUndoToast
          key={archiveUndo.key}
          onUndo={() => void onRestoreThread(archiveUndo.threadId)}
          onDismiss={onDismissArchiveUndo}
        />
      )}
      {archived.length > 0 && (
        <button
          type="button"
          onClick={() => setOpen(true)}
          className="flex h-10 shrink-0 items-center gap-2 border-t px-4 text-left text-sm text-muted-foreground hover:bg-hover hover:text-foreground focus-visible:-outline-offset-2"
        >
          <ArchiveRestore />
          <span className="flex-1">Archived threads</span>
          <span className="tabular-nums">{archived.length}</span>
        </button>
      )}
      {isOpen && (
        <ArchivedThreadsDialog
          onClose={() => setOpen(false)}
          threads={archived}
          onRestore={onRestoreThread}
          onDelete={onDeleteThreadPermanently}
        />
      )}
    </>
  )
}
