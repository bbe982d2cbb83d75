import type { Remove } from './runtime'

/** How each event of the runtime's interface is heard from Electron. */
export type Hearing<Events> = { [Name in keyof Events]: (listener: Events[Name]) => void }

/**
 * Registers a listener through Electron's own typed `on` and answers what removes it. Electron hands out the
 * event record first; the adapted listener drops it, so it stays registered behind a switch.
 */
export function listen<Listener extends (...args: never[]) => void>(
  listener: Listener,
  register: (listener: Listener) => void,
): Remove {
  let active = true
  const guarded = (...args: Parameters<Listener>) => {
    if (active) listener(...args)
  }
  register(guarded as Listener)
  return () => {
    active = false
  }
}
