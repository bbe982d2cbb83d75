/** The system sound of an incoming call: repeated on macOS, one beep elsewhere. */
import { type ChildProcess, spawn } from 'node:child_process'

import type { Host } from '../host'

const startPlayer = (): ChildProcess =>
  spawn('afplay', ['/System/Library/Sounds/Glass.aiff'], { stdio: 'ignore' })

export function registerRingtone({ runtime, bridge }: Host, start = startPlayer): void {
  let player: ChildProcess | null = null
  let unwatchPage = () => {}

  function play() {
    const started = start()
    player = started
    // A player that fails would fail again at once, so only a finished sound is repeated.
    started.on('error', (error) => console.warn('[ringtone] the sound player did not start:', error))
    started.on('exit', (code) => {
      if (player === started && code === 0) play()
    })
  }

  function stop() {
    unwatchPage()
    const stopped = player
    player = null
    stopped?.kill()
  }

  bridge.trustedHandle('playSystemSound', ({ page }) => {
    stop()
    // A window that closes while it rings may not get to say so.
    unwatchPage = page.on('destroyed', stop)
    if (runtime.facts.platform === 'darwin') play()
    else runtime.system.beep()
  })
  bridge.trustedHandle('stopSystemSound', stop)
}
