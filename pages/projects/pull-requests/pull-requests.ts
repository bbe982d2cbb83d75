/** Whether a git session has a pull request, and what can be done about one. */
import type { GitSession, GitSessionState } from '@/core/records'

export const DEFAULT_COMMIT_MESSAGE = 'Update from worktree'

type Maybe<Value> = Value | null | undefined

interface PullRequestFacts {
  status: Maybe<GitSessionState>
  prNumber?: Maybe<number>
  prState?: Maybe<string>
}

export const isPrClosedOrMerged = (state: Maybe<string>): boolean =>
  ['closed', 'merged'].includes(state?.trim().toLowerCase() ?? '')

export const hasOpenPr = ({ status, prNumber, prState }: PullRequestFacts): boolean =>
  !isPrClosedOrMerged(prState) && (status === 'pr_open' || (prNumber ?? 0) > 0)

export const recordHasOpenPr = ({
  status,
  pr_number,
  pr_state,
}: Pick<GitSession, 'status' | 'pr_number' | 'pr_state'>): boolean =>
  hasOpenPr({ status, prNumber: pr_number, prState: pr_state })

const PR_ELIGIBLE: readonly Maybe<GitSessionState>[] = [
  'active',
  'merged',
  'completed_pending_merge',
  'pr_open',
  'conflict',
]

/** Services may know of states that these pages don't: nothing can be done in one of those. */
export const isPrEligibleStatus = (status: Maybe<GitSessionState>): boolean => PR_ELIGIBLE.includes(status)

const VIEW = { hasPr: true, showPrimary: true, primaryLabel: 'View PR' }
const CREATE = { hasPr: false, showPrimary: true, primaryLabel: 'Create PR' }
const NOTHING = { ...CREATE, showPrimary: false }

/** The thread page's button: what isn't committed yet has to be committed first. */
export function prButtonState({
  dirtyCount,
  aheadCount,
  ...facts
}: PullRequestFacts & { dirtyCount: number; aheadCount: number }): typeof VIEW {
  const { status, prNumber } = facts
  if (hasOpenPr(facts)) return VIEW
  if (!isPrEligibleStatus(status) || dirtyCount > 0) return NOTHING
  if (aheadCount > 0 || status === 'completed_pending_merge' || status === 'conflict') return CREATE
  return prNumber ? VIEW : NOTHING
}
