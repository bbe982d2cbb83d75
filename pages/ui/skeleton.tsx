import { cn } from './cn'

/** Holds the place of one thing that is still loading; give it that thing's size. */
export function Skeleton({ className }: { className?: string }) {
  return <div aria-hidden className={cn('rounded-md bg-selected motion-safe:animate-pulse', className)} />
}

const lengths = ['w-3/5', 'w-4/5', 'w-2/5', 'w-3/4', 'w-1/2']

/** Holds the place of a list. The label is announced: "Loading members". */
export function ListSkeleton({ label, rows = 5 }: { label: string; rows?: number }) {
  return (
    <div className="flex flex-col gap-px">
      <output className="sr-only">{label}</output>
      {Array.from({ length: rows }, (_, row) => (
        <div key={row} className="flex h-7 items-center gap-2 px-2">
          <Skeleton className="size-4" />
          <Skeleton className={cn('h-2.5', lengths[row % lengths.length])} />
        </div>
      ))}
    </div>
  )
}

interface TableSkeletonProps {
  label: string
  rows?: number
  /** A search stands above the table. */
  hasSearch?: boolean
}

/** Holds the place of a table in a card. */
export const TableSkeleton = ({ label, rows = 4, hasSearch }: TableSkeletonProps) => (
  <>
    {hasSearch && <Skeleton className="h-8" />}
    <div className="rounded-lg border bg-surface-raised">
      <output className="sr-only">{label}</output>
      <div className="h-9 border-b" />
      {Array.from({ length: rows }, (_, row) => (
        <div key={row} className="flex h-[3.25rem] items-center border-b px-4 last:border-b-0">
          <Skeleton className={cn('h-2.5', lengths[row % lengths.length])} />
        </div>
      ))}
    </div>
  </>
)
