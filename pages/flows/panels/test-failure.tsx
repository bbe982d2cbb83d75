import type { ReactNode } from 'react'
import { FlowApiError } from '@/core/endpoints/flows'
import { messageOf } from '@/core/message-of'
import { FailureLine } from '@/ui/states'

interface TestFailureProps {
  error: object | null
  /** What to do about a tool that may change something, and so wasn't run. */
  children: ReactNode
}

/** Why the test of a tool has no answer. */
export function TestFailure({ error, children }: TestFailureProps) {
  const reason = error && messageOf(error, 'The test failed.')
  if (!(error instanceof FlowApiError && error.code === 'confirm_required'))
    return <FailureLine>{reason}</FailureLine>
  return (
    <div
      role="alert"
      className="flex flex-col items-start gap-3 rounded-lg border border-warning/40 bg-warning/5 p-3"
    >
      <p>{reason}</p>
      {children}
    </div>
  )
}
