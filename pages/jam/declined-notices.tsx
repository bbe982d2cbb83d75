/*
 * Listens to the active workspace's events and shows a short notice for each person who declines
 * this call. The notices live in useFleeting, which is given five seconds and whose ids tell two
 * people of the same name apart.
 */
import { PhoneOff } from 'lucide-react'
import { useAuth } from '@/core/accounts/auth-provider'
import { useUserEvents } from '@/core/realtime/user-events'
import { useFleeting } from '@/core/use-fleeting'

const SHOWN_MS = 5000

/** Says for a while who doesn't come to the call. */
export function DeclinedNotices({ jamId }: { jamId: string }) {
  const { activeWorkspaceId } = useAuth()
  const [notices, show] = useFleeting<{ name: string }>(SHOWN_MS)
  useUserEvents({
    companyId: activeWorkspaceId,
    onJamDeclined: ({ jam_id, declined_by_name }) => {
      // The events aren't limited to this call, so those of other jams are dropped here. A missing
      // or blank name becomes "A teammate".
      if (jam_id === jamId) show({ name: declined_by_name?.trim() || 'A teammate' })
    },
  })
  return (
    <output className="pointer-events-none absolute inset-x-0 top-14 z-10 flex flex-col items-center gap-1.5">
      {notices.map(({ id, name }) => (
        <p
          key={id}
          className="flex items-center gap-2 rounded-full border bg-surface-raised px-3 py-1.5 text-sm shadow-raised"
        >
          <PhoneOff className="size-3.5 text-danger" />
          {name} declined the jam
        </p>
      ))}
    </output>
  )
}
