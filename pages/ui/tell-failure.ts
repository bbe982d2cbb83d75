import { useEffect } from 'react'
import { type Action, toast } from 'sonner'
import { isAbortError } from '@/core/api/errors'
import { messageOf } from '@/core/message-of'

/** Says beside the page what could not be done, and why: in the service's own words where it gave some. */
export function tellFailure(what: string, error: unknown, action?: Action): void {
  if (isAbortError(error)) return
  const reason = messageOf(error, '')
  toast.error(what, { id: what, description: reason || undefined, action })
}

/** The same for a failure that a component has been told of. */
export function useToldFailure(what: string, error: unknown): void {
  useEffect(() => {
    if (error) tellFailure(what, error)
  }, [what, error])
}
