import { ChevronRight, GitBranch, GitPullRequest, Pencil, Plus } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { recordHasOpenPr } from '@/projects/pull-requests/pull-requests'
import { groupThreadsByWorktree, type WorktreeGroup } from './worktree-groups'
import { displayBranchName } from '@/core/git-sessions'
import type { AgentThread, GitSession } from '@/core/records'
import type { SessionReuse } from '@/projects/new-thread'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { RowList, rowMark, useRowButton } from '@/ui/row-list'
import { useShell } from '../actions/use-shell-actions'
import { DraftAgentRow } from './draft-agent-row'
import { ThreadListHeading } from './thread-list-heading'

interface WorktreeListProps {
  projectId: string
  threads: readonly AgentThread[]
  sessions: readonly GitSession[]
  /** The worktree for which an agent is being drafted. */
  reuse: SessionReuse | null
  row: (thread: AgentThread) => ReactNode
}

/** The threads of a git project, by the worktree in which they work. */
export function WorktreeList({ projectId, threads, sessions, reuse, row }: WorktreeListProps) {
  const [choices, setChoices] = useState<Readonly<Record<string, boolean>>>({})
  return (
    <RowList aria-label="All worktrees">
      <ThreadListHeading>Worktrees</ThreadListHeading>
      {groupThreadsByWorktree({ threads, gitSessions: sessions }).map((group) => {
        const { key, canonicalSessionId: sessionId } = group
        const isExpanded = choices[key] ?? group.defaultExpanded
        const session = sessions.find(({ session_id }) => session_id === sessionId)
        return (
          <section key={key} aria-label={group.label}>
            <WorktreeGroupHeader
              projectId={projectId}
              group={group}
              hasPr={session !== undefined && recordHasOpenPr(session)}
              isExpanded={isExpanded}
              onToggle={() => setChoices({ ...choices, [key]: !isExpanded })}
            />
            {isExpanded && (
              <div className="pl-3">
                {reuse && reuse.reuseGitSessionId === sessionId && (
                  <DraftAgentRow projectId={projectId} reuse={reuse} />
                )}
                {group.agents.map(row)}
              </div>
            )}
          </section>
        )
      })}
    </RowList>
  )
}

interface WorktreeGroupHeaderProps {
  projectId: string
  group: WorktreeGroup
  hasPr: boolean
  isExpanded: boolean
  onToggle: () => void
}

function WorktreeGroupHeader({ projectId, group, hasPr, isExpanded, onToggle }: WorktreeGroupHeaderProps) {
  const { label, canonicalSessionId: sessionId, agents } = group
  const { onCreateAgentOnWorktree, onMergeWorktree, onRenameWorktree } = useShell()
  return (
    <div {...rowMark} className="group/worktree flex h-8 items-center rounded-md pr-1 hover:bg-foreground/5">
      <button
        type="button"
        {...useRowButton()}
        aria-expanded={isExpanded}
        title={label}
        onClick={onToggle}
        className="flex h-full min-w-0 flex-1 items-center gap-1.5 rounded-md px-2 text-left text-sm font-medium text-muted-foreground focus-visible:-outline-offset-2"
      >
        <ChevronRight className={cn('size-3.5 transition-transform', isExpanded && 'rotate-90')} />
        <GitBranch className="size-3.5" />
        <span className="truncate">{displayBranchName(label)}</span>
        {agents.length > 0 && (
          <span className="text-xs font-normal text-faint-foreground tabular-nums">{agents.length}</span>
        )}
      </button>
      {sessionId && (
        // Never quite hidden, or the Tab key would lose its way to them.
        <div className="sr-only shrink-0 group-focus-within/worktree:not-sr-only group-hover/worktree:not-sr-only">
          <div className="flex items-center">
            {group.createAgentApplicable && (
              <IconButton
                size="sm"
                label="New thread on worktree"
                onClick={() => onCreateAgentOnWorktree(projectId, sessionId)}
              >
                <Plus />
              </IconButton>
            )}
            {group.mergeApplicable && (
              <IconButton
                size="sm"
                label={hasPr ? 'View pull request' : 'Create pull request'}
                onClick={() => onMergeWorktree(projectId, sessionId, { hasPr })}
              >
                <GitPullRequest />
              </IconButton>
            )}
            {label && !hasPr && (
              <IconButton
                size="sm"
                label="Rename worktree"
                onClick={() => onRenameWorktree(projectId, sessionId, label)}
              >
                <Pencil />
              </IconButton>
            )}
          </div>
        </div>
      )}
    </div>
  )
}
