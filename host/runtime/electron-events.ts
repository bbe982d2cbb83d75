import type { Remove } from './runtime'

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
