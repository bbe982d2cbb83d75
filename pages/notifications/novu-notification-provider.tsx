import { type ComponentType, type ReactNode, useEffect, useState } from 'react'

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
        import('./inbox-connection').then(
          ({ InboxConnection }) => setConnection(() => InboxConnection),
          (error: unknown) => console.error('[novu] the inbox could not be loaded', error),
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
