import { PhoneOff } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { useUserEvents } from '@/core/realtime/user-events'

const SHOWN_MS = 5000

interface Notice {
  key: string
  name: string
}

/** Says for a while who doesn't come to the call. */
export function DeclinedNotices({ jamId }: { jamId: string }) {
  const { activeWorkspaceId } = useAuth()
  const [notices, setNotices] = useState<readonly Notice[]>([])
  const timers = useRef(new Set<ReturnType<typeof setTimeout>>())
  useEffect(() => {
    const running = timers.current
    return () => running.forEach(clearTimeout)
  }, [])

  useUserEvents({
    companyId: activeWorkspaceId,
    onJamDeclined: ({ jam_id, declined_by, declined_by_name }) => {
      if (jam_id !== jamId) return
      const notice = {
        key: `${declined_by}-${Date.now()}`,
        name: declined_by_name?.trim() || 'A teammate',
      }
      setNotices((all) => [...all, notice])
      const timer = setTimeout(() => {
        timers.current.delete(timer)
        setNotices((all) => all.filter((one) => one !== notice))
      }, SHOWN_MS)
      timers.current.add(timer)
    },
  })
  return (
    <output className="pointer-events-none absolute inset-x-0 top-14 z-10 flex flex-col items-center gap-1.5">
      {notices.map(({ key, name }) => (
        <p
          key={key}
          className="flex items-center gap-2 rounded-full border bg-surface-raised px-3 py-1.5 text-sm shadow-raised"
        >
          <PhoneOff className="size-3.5 text-danger" />
          {name} declined the jam
        </p>
      ))}
    </output>
  )
}
