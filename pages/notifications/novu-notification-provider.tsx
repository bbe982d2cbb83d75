import { type ReactNode, Suspense, useEffect, useState } from 'react'
import { later } from '@/ui/later'

const InboxConnection = later(() => import('./inbox-connection'), 'InboxConnection', {
  isExpected: false,
  frame: () => null,
})

/** Begins when the page has something to show: nothing on it waits for the inbox. */
const whenIdle = (work: () => void): (() => void) => {
  if (!('requestIdleCallback' in window)) {
    const timer = setTimeout(work)
    return () => clearTimeout(timer)
  }
  const idle = requestIdleCallback(work, { timeout: 3000 })
  return () => cancelIdleCallback(idle)
}

/** Keeps the notification inbox of the signed-in user open beside the workspace's pages. */
export function NovuNotificationProvider({ children }: { children: ReactNode }) {
  const [isIdle, setIsIdle] = useState(false)
  useEffect(() => whenIdle(() => setIsIdle(true)), [])
  return (
    <>
      {children}
      {isIdle && (
        <Suspense>
          <InboxConnection />
        </Suspense>
      )}
    </>
  )
}
