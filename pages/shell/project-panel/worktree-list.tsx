/*
 * Lists worktrees as foldable sections of thread rows. The groups are worked out anew on each
 * render, but laid out in the places that `useSteadyPlaces` holds, while the current data is
 * looked up by key and id. A worktree whose only thread bears the name of its branch shows no
 * header, and its actions move into the menu of that thread.
 */
import { ChevronRight, GitBranch, GitPullRequest, Pencil, Plus } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { recordHasOpenPr } from '@/projects/pull-requests/pull-requests'
import { groupThreadsByWorktree, type WorktreeGroup } from './worktree-groups'
import { displayBranchName } from '@/core/git-sessions'
import type { AgentThread, GitSession } from '@/core/records'
import type { SessionReuse } from '@/projects/new-thread'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { MenuItem } from '@/ui/menu'
import { RowList, rowMark, useRowButton } from '@/ui/row-list'
import { useSteadyPlaces } from '@/ui/steady-area'
import { useShell } from '../actions/use-shell-actions'
import { DraftAgentRow } from './draft-agent-row'

interface WorktreeListProps {
  projectId: string
  threads: readonly AgentThread[]
  sessions: readonly GitSession[]
  /** The worktree for which an agent is being drafted. */
  reuse: SessionReuse | null
  /**
   * The caller draws the row. `menuExtras` carries the worktree's actions when no header stands
   * above to offer them.
   */
  row: (thread: AgentThread, menuExtras?: ReactNode) => ReactNode
}

/** Stays in sight above threads that keep their places. */
export const ThreadListHeading = ({ children }: { children: ReactNode }) => (
  <h3 className="visible mt-2 px-2 py-1 text-xs font-semibold text-faint-foreground">{children}</h3>
)

/**
 * Makes names comparable whatever their case and punctuation: 'Fix-login_page' becomes 'fix login
 * page'. Letters and digits of any script are kept.
 */
const wordsOf = (text: string): string =>
  text
    .toLowerCase()
    .replaceAll(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()

/** The thread that a branch was made for and named after. */
function namesakeOf({ label, agents }: WorktreeGroup): AgentThread | undefined {
  const [thread, ...others] = agents
  const name = wordsOf(displayBranchName(label))
  // The title may go on after the name: 'fix login' matches the title 'Fix login for guests'. An
  // empty name is ruled out first, since every title starts with it, and so is a group with
  // several threads, which needs its header.
  return name && others.length === 0 && wordsOf(thread?.title ?? '').startsWith(name) ? thread : undefined
}

/**
 * The ids of threads in groups without a session, which is the "Unavailable" group.
 */
const lostIn = (groups: readonly WorktreeGroup[]): string[] =>
  groups.flatMap(({ canonicalSessionId, agents }) => (canonicalSessionId ? [] : agents.map(({ id }) => id)))

/** The threads of a git project, by the worktree in which they work. */
export function WorktreeList({ projectId, threads, sessions, reuse, row }: WorktreeListProps) {
  // Holds only what the user has folded or unfolded, by group key. Other groups follow their
  // `defaultExpanded`.
  const [choices, setChoices] = useState<Readonly<Record<string, boolean>>>({})
  const actionsOn = useWorktreeActions(projectId)
  const groups = groupThreadsByWorktree({ threads, gitSessions: sessions })
  const held = useSteadyPlaces(groups)
  // The worktree of a new thread is known only a moment after it, and that one isn't lost.
  const lost = new Set(lostIn(groups))
  // The held places are dropped if they show a thread as lost that no longer is. With t1 lost in
  // `held` but not in `groups`, the test fails and the fresh grouping is used, so t1 moves under
  // its worktree at once.
  const places = lostIn(held).every((id) => lost.has(id)) ? held : groups
  // The held places may contain old records of threads. Rows take the current one from here, and a
  // thread that is gone keeps its space as an invisible row.
  const latest = new Map(threads.map((thread) => [thread.id, thread]))
  return (
    <RowList aria-label="All worktrees">
      <ThreadListHeading>Worktrees</ThreadListHeading>
      {places.map((place) => {
        // `place` decides the position and the rows, `group` the label, status and actions. A
        // worktree that has vanished since is still drawn from its held place.
        const group = groups.find(({ key }) => key === place.key) ?? place
        const { key, canonicalSessionId: sessionId } = group
        const isExpanded = choices[key] ?? group.defaultExpanded
        const session = sessions.find(({ session_id }) => session_id === sessionId)
        const actions = actionsOn(group, session !== undefined && recordHasOpenPr(session))
        const isDrafted = reuse !== null && reuse.reuseGitSessionId === sessionId
        // A draft adds a second row, so the header has to come back. The namesake is taken from
        // `place`, not `group`, because the rows below are compared with it by identity.
        const namesake = isDrafted ? undefined : namesakeOf(place)
        return (
          <section key={key} aria-label={group.label}>
            {!namesake && (
              <WorktreeGroupHeader
                group={group}
                actions={actions}
                isExpanded={isExpanded}
                onToggle={() => setChoices({ ...choices, [key]: !isExpanded })}
              />
            )}
            {/* The same row whatever it is called: somebody may be naming it. */}
            {(namesake || isExpanded) && (
              <div className={cn(!namesake && 'pl-3')}>
                {isDrafted && <DraftAgentRow projectId={projectId} reuse={reuse} />}
                {place.agents.map((thread) => (
                  <div key={thread.id} className={latest.has(thread.id) ? undefined : 'invisible'}>
                    {row(
                      latest.get(thread.id) ?? thread,
                      thread === namesake &&
                        actions.map(({ label, icon, act }) => (
                          <MenuItem key={label} icon={icon} onSelect={act}>
                            {label}
                          </MenuItem>
                        )),
                    )}
                  </div>
                ))}
              </div>
            )}
          </section>
        )
      })}
    </RowList>
  )
}

interface WorktreeAction {
  label: string
  icon: ReactNode
  act: () => void
}

/**
 * The shell hook is called once here, and the function returned can then be used inside the loop
 * over the groups, where a hook may not be called.
 */
function useWorktreeActions(projectId: string) {
  const { onCreateAgentOnWorktree, onMergeWorktree, onRenameWorktree } = useShell()
  return (group: WorktreeGroup, hasPr: boolean): WorktreeAction[] => {
    const { label, canonicalSessionId: sessionId, createAgentApplicable, mergeApplicable } = group
    // Threads without a worktree have nothing to act on. Past this line `sessionId` is known to be
    // a string for the callbacks.
    if (!sessionId) return []
    const actions = [
      createAgentApplicable && {
        label: 'New thread on worktree',
        icon: <Plus />,
        act: () => onCreateAgentOnWorktree(projectId, sessionId),
      },
      mergeApplicable && {
        label: hasPr ? 'View pull request' : 'Create pull request',
        icon: <GitPullRequest />,
        act: () => onMergeWorktree(projectId, sessionId, { hasPr }),
      },
      label !== '' &&
        !hasPr && {
          label: 'Rename worktree',
          icon: <Pencil />,
          // Passes the full label, not what `displayBranchName` makes of it for the header.
          act: () => onRenameWorktree(projectId, sessionId, label),
        },
    ]
    // Conditions that don't hold leave `false` in the array, which is dropped here.
    return actions.filter((action) => action !== false)
  }
}

interface WorktreeGroupHeaderProps {
  group: WorktreeGroup
  actions: readonly WorktreeAction[]
  isExpanded: boolean
  onToggle: () => void
}

function WorktreeGroupHeader({ group, actions, isExpanded, onToggle }: WorktreeGroupHeaderProps) {
  // The count comes from the current grouping, so it can differ for a while from the rows held in
  // place below.
  const { label, agents } = group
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
      {actions.length > 0 && (
        // Never quite hidden, or the Tab key would lose its way to them.
        <div className="sr-only shrink-0 group-focus-within/worktree:not-sr-only group-hover/worktree:not-sr-only">
          <div className="flex items-center">
            {actions.map(({ label, icon, act }) => (
              <IconButton key={label} size="sm" label={label} onClick={act}>
                {icon}
              </IconButton>
            ))}
          </div>
        </div>
      )}
    </div>
  )
}
