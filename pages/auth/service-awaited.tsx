import { recheckAccount } from '@/core/accounts/start-up'
import { useAsyncInterval } from '@/core/clock'
import { BusyNote } from './busy-note'

const RETRY_INTERVAL = 5000

/** Stands where a signed-in person's page will be, as long as the service doesn't tell who they are. */
export function ServiceAwaited() {
  useAsyncInterval(recheckAccount, RETRY_INTERVAL, { runInBackground: true })
  return (
    <div className="grid min-h-dvh place-items-center">
      <BusyNote title="Waiting for Orvel">
        The service can't be reached right now. You are still signed in, and this page goes on by itself.
      </BusyNote>
    </div>
  )
}
