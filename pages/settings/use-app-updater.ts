import { useEffect, useState } from 'react'
import type { AppUpdaterState } from '@host/bridge'
import { desktopBridge } from '@/core/desktop/bridge'

/** The desktop's updater. Without one there is no state, and the actions do nothing. */
export function useAppUpdater() {
  const [state, setState] = useState<AppUpdaterState | null>(null)
  const [checking, setChecking] = useState(false)

  useEffect(() => {
    const updater = desktopBridge()?.updater
    const stopListening = updater?.onState?.(setState)
    // A state that was pushed meanwhile is the newer one.
    void updater?.getState?.().then((answer) => setState((pushed) => pushed ?? answer))
    return stopListening
  }, [])

  const check = async () => {
    const updater = desktopBridge()?.updater
    if (!updater?.check) return
    setChecking(true)
    try {
      const answer = await updater.check()
      if (answer) setState(answer)
    } finally {
      setChecking(false)
    }
  }
  return {
    state,
    checking,
    check,
    install: async () => desktopBridge()?.updater?.install?.(),
    openDownload: async () => desktopBridge()?.updater?.openDownload?.(),
  }
}
