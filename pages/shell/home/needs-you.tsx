/*
 * Joins the projects and agent threads of the workspace with the ids of threads that have an
 * approval pending, and lists the matches as buttons on the home page. The three hooks feed one
 * memoised list, in which each item holds a thread and its project. An empty list draws nothing,
 * not even the heading. Pressing a row opens the thread inside its project, which is why the row
 * needs both ids.
 */
import { ChevronRight, ShieldCheck } from 'lucide-react'
import { useMemo } from 'react'
import { useNavigate } from 'react-router'
import { useProjects } from '@/core/data/shared-lists'
import { projectThreadPath } from '@/core/paths'
import { threadDisplayTitle } from '@/core/threads'
import { activeProjectThreads } from '@/projects/project-activity'
import { MovingRows } from '@/ui/moving-rows'
import { SteadyArea } from '@/ui/steady-area'
import { useProjectAgents } from '@/workspace/lists/project-threads'
import { usePendingApprovalThreadIds } from '@/workspace/lists/thread-marks'

/** The agents that wait for the user's word. */
export function NeedsYou() {
  const navigate = useNavigate()
  const { projects } = useProjects()
  const agents = useProjectAgents()
  const waitingIds = usePendingApprovalThreadIds()
  // The lists and the set of ids are the only inputs, so a redraw for any other reason reuses the
  // last result.
  const waiting = useMemo(
    () => activeProjectThreads(projects, agents, waitingIds),
    [projects, agents, waitingIds],
  )
  // This stands after the hooks, since React needs the same hooks in the same order on each
  // render, whether or not something waits.
  if (waiting.length === 0) return null
  return (
    <section aria-label="Needs you" className="mt-3 w-full max-w-120 text-left">
      <h3 className="mb-1.5 px-1 text-xs font-medium text-muted-foreground">Needs you</h3>
      <SteadyArea className="flex flex-col gap-1">
        <MovingRows items={waiting.map((one) => ({ ...one, id: one.thread.id }))}>
          {({ thread, project }) => (
            <button
              type="button"
              onClick={() => void navigate(projectThreadPath(project.id, thread.id))}
              className="group flex h-10 w-full items-center gap-2.5 rounded-lg border bg-surface-main px-2 text-left transition-colors hover:border-border-strong hover:bg-hover"
            >
              <span className="grid size-6 shrink-0 place-items-center rounded-md bg-warning/12 text-warning">
                <ShieldCheck className="size-3.5" />
              </span>
              <span className="min-w-0 flex-1 truncate font-medium">{threadDisplayTitle(thread.title)}</span>
              <span className="max-w-[40%] truncate text-sm text-muted-foreground">{project.name}</span>
              <ChevronRight className="text-muted-foreground opacity-0 group-hover:opacity-100 group-focus-visible:opacity-100" />
            </button>
          )}
        </MovingRows>
      </SteadyArea>
    </section>
  )
}
