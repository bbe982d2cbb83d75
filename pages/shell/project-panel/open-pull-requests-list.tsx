/*
 * Shows the sessions of a project that `recordHasOpenPr` accepts, in a section that can be folded.
 * The sessions come from `useGitSessions`, whose cached answer the threads panel reads too, so a
 * refresh for one shows in both. A click on a row opens the pull request through the merge panel's
 * store, while the button on the row asks the shell for a new agent on that worktree. Nothing is
 * stored here but whether the section is unfolded.
 */
import { ChevronRight, GitBranch, GitPullRequest } from 'lucide-react'
import { useState } from 'react'
import { useMergePanelStore } from '@/chat/place/merge-panel'
import { recordHasOpenPr } from '@/projects/pull-requests/pull-requests'
import type { GitSession, Project } from '@/core/records'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { ListRow } from '@/ui/list-row'
import { RowList } from '@/ui/row-list'
import { SidebarNote } from '@/ui/sidebar-list'
import { Spinner } from '@/ui/spinner'
import { useShell } from '../actions/use-shell-actions'
import { useGitSessions } from './git-sessions'

/**
 * A title of blanks counts as none, because `||` passes over the trimmed remainder: "  " on branch
 * "orvel/tax" gives "orvel/tax". With neither title nor branch, session "abcdef123456" becomes
 * "Session abcdef12".
 */
const titleOf = ({ pr_title, branch_name, session_id }: GitSession): string =>
  pr_title?.trim() || branch_name || `Session ${session_id.slice(0, 8)}`

/** The worktrees of a git project whose pull request waits for somebody. */
export function OpenPullRequestsList({ project }: { project: Project }) {
  const { onCreateAgentOnWorktree } = useShell()
  const { sessions, isLoading } = useGitSessions(project)
  const [isExpanded, setExpanded] = useState(true)
  const open = sessions.filter(recordHasOpenPr)
  // `isLoading` holds for the first read only, so a later refetch of an empty list doesn't make
  // the section flash up. A failed read leaves no sessions and hides it as well. The return has to
  // stay below the hooks, which must run on every render.
  if (open.length === 0 && !isLoading) return null
  return (
    <section aria-label="Open PRs" className="max-h-2/5 shrink-0 scroll-list border-t py-2 pl-2">
      <button
        type="button"
        aria-expanded={isExpanded}
        onClick={() => setExpanded(!isExpanded)}
        className="flex h-7 w-full items-center gap-1.5 rounded-md px-2 text-left text-xs font-semibold text-muted-foreground hover:bg-hover"
      >
        <ChevronRight className={cn('size-3.5 transition-transform', isExpanded && 'rotate-90')} />
        Open PRs
        {open.length > 0 && <span className="font-normal tabular-nums">{open.length}</span>}
        {isLoading && <Spinner className="ml-auto size-3.5" />}
      </button>
      {isExpanded && open.length === 0 && <SidebarNote>Loading open pull requests…</SidebarNote>}
      {isExpanded && open.length > 0 && (
        <RowList aria-label="All open PRs">
          {open.map((session) => (
            <ListRow
              key={session.session_id}
              title={titleOf(session)}
              icon={<GitPullRequest className="text-success" />}
              trailing={session.pr_number ? `#${session.pr_number}` : undefined}
              actions={
                <IconButton
                  size="sm"
                  label="New agent on worktree"
                  onClick={() => onCreateAgentOnWorktree(project.id, session.session_id)}
                >
                  <GitBranch />
                </IconButton>
              }
              onClick={() => useMergePanelStore.getState().openPrPanel(project.id, session.session_id)}
            >
              {titleOf(session)}
            </ListRow>
          ))}
        </RowList>
      )}
    </section>
  )
}
