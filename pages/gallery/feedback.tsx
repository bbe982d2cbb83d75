/*
 * Shows what the interface says about its own state: badges, counts, loading, emptiness, failure
 * and a conflict between two edits. It keeps no state and asks no server, so each sample stays as
 * it is drawn. The callbacks are empty functions: trying again or choosing a side changes nothing
 * here. The list is the one sample that takes a query, and playRead supplies that for a named
 * status.
 */
import { CircleCheck, Workflow } from 'lucide-react'
import { playRead } from '@/core/query/testing'
import { Badge, UnreadCount } from '@/ui/badge'
import { Button } from '@/ui/button'
import { ChangedElsewhereNote } from '@/ui/changed-elsewhere'
import { Kbd } from '@/ui/kbd'
import { LoadedList } from '@/ui/loaded-list'
import { ListSkeleton, Skeleton, TableSkeleton } from '@/ui/skeleton'
import { Spinner } from '@/ui/spinner'
import { EmptyList, EmptyState, FailureLine, FailureNote, FailureState, LoadingNote } from '@/ui/states'
import { Chapter, Specimen } from './specimen'

/**
 * LoadedList is drawn six times: two layouts, inline or not, by three statuses. Its items are
 * empty in each, so the success case is the one for an empty list. What stands for emptiness
 * depends on the layout: plain text when inline, an EmptyList with an icon otherwise. The statuses
 * are marked `as const` so that they keep their literal types and don't widen to string when
 * passed to playRead.
 */
export function Feedback() {
  // The outer key is made with String, because a React key can't be a boolean. The counts 2, 27
  // and 140 have one, two and three digits, so the badge is seen at each width. Boxes with a fixed
  // width surround the skeletons and the full states, which shows them in the room a list or panel
  // would give and not across the page.
  return (
    <Chapter title="Feedback">
      <Specimen name="Badge">
        <Badge>Draft</Badge>
        <Badge tone="primary">New</Badge>
        <Badge tone="success" icon={<CircleCheck />}>
          Connected
        </Badge>
        <Badge tone="warning">Needs review</Badge>
        <Badge tone="danger">Failed</Badge>
        <Badge tone="info">Beta</Badge>
      </Specimen>
      <Specimen name="UnreadCount, Kbd">
        <UnreadCount count={2} />
        <UnreadCount count={27} />
        <UnreadCount count={140} />
        <Kbd>Ctrl+K</Kbd>
        <Kbd>⌘K</Kbd>
      </Specimen>
      <Specimen name="Spinner">
        <Spinner label="Loading" />
        <Spinner className="size-6 text-primary" />
      </Specimen>
      <Specimen name="LoadedList">
        {[true, false].map((inline) => (
          <div key={String(inline)} className="flex w-88 flex-col gap-3">
            {(['pending', 'error', 'success'] as const).map((status) => (
              <LoadedList
                key={status}
                inline={inline}
                query={playRead(status)}
                name="flows"
                items={[]}
                empty={inline ? 'No flows yet' : <EmptyList icon={<Workflow />} title="No flows yet" />}
              />
            ))}
          </div>
        ))}
      </Specimen>
      <Specimen name="Skeleton, ListSkeleton, TableSkeleton">
        <Skeleton className="h-9 w-40" />
        <div className="w-64">
          <ListSkeleton label="Loading channels" />
        </div>
        <div className="w-88">
          <TableSkeleton label="Loading members" rows={2} />
        </div>
      </Specimen>
      <Specimen name="EmptyState, FailureState">
        <div className="flex w-88 rounded-lg border border-border">
          <EmptyState
            icon={<Workflow />}
            title="No flows yet"
            description="A flow does the same steps each time, so that nobody has to."
            action={<Button variant="primary">New flow</Button>}
          />
        </div>
        <div className="flex w-88 rounded-lg border border-border">
          <FailureState
            title="Couldn't load the flows"
            description="The workspace didn't answer. Check your connection."
            onRetry={() => {}}
          />
        </div>
      </Specimen>
      <Specimen name="ChangedElsewhereNote">
        <ChangedElsewhereNote
          what="the description"
          mine="Plans for the summer sale, and who does what"
          theirs="Plans for the summer sale. Prices are in the sheet."
          onKeepMine={() => {}}
          onTakeTheirs={() => {}}
          className="w-150"
        />
      </Specimen>
      <Specimen name="EmptyList, FailureNote, FailureLine, LoadingNote">
        <div className="flex w-150 flex-col gap-3">
          <FailureNote action={{ label: 'Try again', onClick: () => {} }}>
            Couldn't load the members. The workspace didn't answer.
          </FailureNote>
          <FailureNote>The name is taken.</FailureNote>
          <FailureLine>Couldn't save that. Try again.</FailureLine>
          <LoadingNote>Loading the members…</LoadingNote>
          <EmptyList icon={<Workflow />} title="No flows yet" />
        </div>
      </Specimen>
    </Chapter>
  )
}
