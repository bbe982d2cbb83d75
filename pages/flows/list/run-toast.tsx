/*
 * Shows at the bottom of the page that a run was started, with a link to it, or why it was not,
 * and calls onGone after six seconds. The parent owns the notice and has to clear it then.
 */
import { CircleAlert, CircleCheck } from 'lucide-react'
import { useEffect } from 'react'
import { Link } from 'react-router'
import { flowBuilderPath } from '@/core/paths'
import { useLatest } from '@/core/use-latest'

/**
 * The two shapes are told apart by the presence of the failure key alone.
 */
export type RunNotice = { flowId: string; runId: string } | { failure: string }

const SHOWN_MS = 6000

/** What became of "Run": a new notice takes the place of the one before. */
export function RunToast({ notice, onGone }: { notice: RunNotice | null; onGone: () => void }) {
  const latest = useLatest(onGone)
  // A new notice object clears the old timer and gets its full time. The callback is read only
  // when the timer fires, so a parent that passes a new function on each render does not start the
  // wait over.
  useEffect(() => {
    if (!notice) return undefined
    const timer = setTimeout(() => latest()(), SHOWN_MS)
    return () => clearTimeout(timer)
  }, [notice, latest])
  return (
    <output className="pointer-events-none fixed inset-x-0 bottom-5 z-50 flex justify-center px-4">
      {notice && (
        <span className="floating pointer-events-auto flex max-w-full items-center gap-2.5 rounded-lg bg-popover px-3 py-2.5 text-popover-foreground shadow-overlay">
          {'failure' in notice ? (
            <>
              <CircleAlert className="shrink-0 text-danger" />
              <span className="min-w-0 wrap-anywhere">{notice.failure}</span>
            </>
          ) : (
            <>
              <CircleCheck className="shrink-0 text-success" />
              <span className="font-medium">Run started</span>
              <Link
                to={flowBuilderPath(notice.flowId, { runId: notice.runId })}
                className="font-medium text-primary underline-offset-2 hover:underline"
              >
                View run
              </Link>
            </>
          )}
        </span>
      )}
    </output>
  )
}
