import { toast } from 'sonner'
import { isAbortError } from '@/core/api/errors'
import { messageOf } from '@/core/message-of'

/** Says beside the page what could not be done, and why: in the service's own words where it gave some. */
export function tellFailure(what: string, error: unknown): void {
  if (isAbortError(error)) return
  const reason = messageOf(error, '')
  toast.error(what, reason ? { description: reason } : undefined)
}
