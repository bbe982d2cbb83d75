/** What agents ask about the tasks of the workspace, on one page. */
import { ShieldCheck } from 'lucide-react'
import { type FormEvent, useRef, useState } from 'react'
import { type ApprovalDecision, taskApprovalsApi } from '@/core/endpoints/tasks'
import { outdate, tellOtherWindows } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { formatDateTime } from '@/core/time-text'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Input } from '@/ui/input'
import { useKeptFocus } from '@/ui/kept-focus'
import { PageHeader } from '@/ui/page-header'
import { narrowPageContentClass } from '@/ui/page-layout'
import { skipSecondPress } from '@/ui/second-press'
import { Spinner } from '@/ui/spinner'
import { LoadedList } from '@/ui/loaded-list'
import { Skeleton } from '@/ui/skeleton'
import { EmptyState, FailureNote } from '@/ui/states'
import { pendingApprovals, type TitledApproval, useApprovalTasks, withDecision } from './approval-tasks'

/**
 * The cards are drawn straight from the cached task list. A decision goes from the card to
 * `decide` here, which changes or rereads that list, and the card goes because its approval is no
 * longer pending. The page holds a single error, shared by all cards, for failed requests and for
 * a missing custom status.
 */
export function Approvals() {
  const { tasks, queryKey, ...query } = useApprovalTasks()
  const [error, setError] = useState<string | null>(null)
  // Derived anew on each render and not kept in state, so it can't fall out of step with the
  // cached list.
  const pending = pendingApprovals(tasks)
  const page = useRef<HTMLDivElement>(null)
  // The page can take the focus by script because of its `tabIndex` of -1, which keeps it out of
  // the tab order. `preventScroll` leaves the reader where they were.
  const keptFocus = useKeptFocus(() => page.current?.focus({ preventScroll: true }))

  const decide = async (approvalId: string, decision: ApprovalDecision) => {
    setError(null)
    // A failure ends in the `catch` and isn't passed on. The card relies on that: it frees its
    // buttons only after this promise is fulfilled.
    try {
      const decided = await taskApprovalsApi.decide(approvalId, decision)
      // `withDecision` finds the task by `task_id`. An answer without one, such as an empty 204,
      // can't be placed in the list, so the list is read again instead.
      if (decided?.task_id) {
        // Only the decided approval is merged. Once its status is, say, "approved",
        // `pendingApprovals` filters it out and the card goes without a request.
        queryClient.patch(queryKey, (list) => withDecision(list, decided))
        tellOtherWindows(queryKey)
      }
      // Taken, but without a word of what it is now.
      else await outdate(queryKey)
    } catch (failure) {
      console.error('Failed to update approval:', failure)
      setError('Failed to update approval')
      // Somebody else may have been first.
      void queryClient.invalidateQueries({ queryKey })
    }
  }
  return (
    <div
      {...keptFocus}
      ref={page}
      tabIndex={-1}
      className={`${narrowPageContentClass} flex flex-col gap-5 outline-none`}
    >
      <PageHeader
        title="Approvals"
        description="Review pending approvals and take action."
        actions={query.isFetching && <Spinner label="Loading approvals" />}
      />
      {error && <FailureNote>{error}</FailureNote>}
      <LoadedList
        query={query}
        name="approvals"
        items={pending}
        loading={<Skeleton className="h-36 rounded-xl" />}
        empty={
          <EmptyState
            icon={<ShieldCheck />}
            title="No pending approvals"
            description="When an agent needs permission for a sensitive action, the request shows up here."
          />
        }
      >
        <ul className="flex flex-col gap-3" onClickCapture={skipSecondPress}>
          {pending.map(({ approval, taskTitle }) => (
            <li key={approval.id}>
              <ApprovalCard
                approval={approval}
                taskTitle={taskTitle}
                onDecide={(decision) => decide(approval.id, decision)}
                onMissingStatus={() => setError('Custom status is required')}
              />
            </li>
          ))}
        </ul>
      </LoadedList>
    </div>
  )
}

/**
 * `onDecide` has to be fulfilled after a failure too, since the card has no handling of its own
 * for a rejection.
 */
interface ApprovalCardProps extends TitledApproval {
  onDecide: (decision: ApprovalDecision) => Promise<void>
  onMissingStatus: () => void
}

/**
 * Each card keeps its own text and its own running decision, so one that waits for the server
 * doesn't block the others.
 */
function ApprovalCard({ approval, taskTitle, onDecide, onMissingStatus }: ApprovalCardProps) {
  const { title, description, status, created_at } = approval
  const [customStatus, setCustomStatus] = useState('')
  // The status being sent, or undefined while nothing is on its way. It alone settles which button
  // is busy and which are disabled.
  const [deciding, setDeciding] = useState<ApprovalDecision['status']>()
  const requestedAt = formatDateTime(created_at)

  const decide = async (decision: ApprovalDecision) => {
    setDeciding(decision.status)
    await onDecide(decision)
    // Matters after a failure, when the card stays and has to be usable again.
    setDeciding(undefined)
  }
  // Runs for the button and for Enter in the field. Without `preventDefault` the browser would
  // submit the form itself and load a page.
  const setCustom = (event: FormEvent) => {
    event.preventDefault()
    // " Next week " is sent as "Next week"; a text of spaces alone becomes empty and is reported
    // without a request.
    const custom_status = customStatus.trim()
    if (custom_status) void decide({ status: 'custom', custom_status })
    else onMissingStatus()
  }
  // While "approved" is being sent, Approve is busy and the other two are disabled. With nothing
  // on its way, all three are free.
  const buttonProps = (choice: ApprovalDecision['status']) => ({
    busy: deciding === choice,
    disabled: deciding !== undefined && deciding !== choice,
  })
  return (
    <article
      aria-label={title}
      className="flex flex-col gap-2 rounded-xl border border-border bg-surface-raised p-4 shadow-raised"
    >
      <header className="flex items-start gap-3">
        <div className="min-w-0 flex-1 wrap-anywhere">
          <h2 className="font-semibold">{title}</h2>
          {description && <p className="mt-0.5 whitespace-pre-line">{description}</p>}
        </div>
        <Badge tone={status === 'pending' ? 'warning' : 'neutral'}>{status.toUpperCase()}</Badge>
      </header>
      <p className="text-sm text-muted-foreground">
        Task: {taskTitle}
        {requestedAt && <span className="block">Requested: {requestedAt}</span>}
      </p>
      <div className="mt-1 flex flex-wrap items-center gap-2">
        <Button
          className="border-success/40 text-success"
          {...buttonProps('approved')}
          onClick={() => void decide({ status: 'approved' })}
        >
          Approve
        </Button>
        <Button
          className="border-danger/40 text-danger"
          {...buttonProps('declined')}
          onClick={() => void decide({ status: 'declined' })}
        >
          Decline
        </Button>
        <form onSubmit={setCustom} className="ml-auto flex items-center gap-2">
          <div className="w-44">
            <Input
              aria-label={`Custom status for ${title}`}
              placeholder="Custom status"
              value={customStatus}
              onChange={({ target }) => setCustomStatus(target.value)}
              className="h-7 text-sm"
            />
          </div>
          <Button type="submit" variant="primary" {...buttonProps('custom')}>
            Set Custom
          </Button>
        </form>
      </div>
    </article>
  )
}
