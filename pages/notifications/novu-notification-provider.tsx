import { type ComponentType, type ReactNode, useEffect, useState } from 'react'
import { untilFetched } from '@/core/until-fetched'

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
  const [Connection, setConnection] = useState<ComponentType>()
  useEffect(
    () =>
      whenIdle(() => {
        void untilFetched(() => import('./inbox-connection')).then(({ InboxConnection }) =>
          setConnection(() => InboxConnection),
        )
      }),
    [],
  )
  return (
    <>
      {children}
      {Connection && <Connection />}
    </>
  )
}
