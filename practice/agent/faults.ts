/** Ways to fail that a host must cope with. An agent that shows one does nothing else. */
import { closeSync } from 'node:fs'

/** Lives as long as its host. */
const liveOn = () => process.stdin.resume()

export const faults: Record<string, () => void> = {
  crash() {
    for (const line of ['opening the workspace', 'error: the disk is full', 'closing the workspace'])
      console.error(line)
    process.exitCode = 1
  },
  quit() {},
  killed: () => process.kill(process.pid, 'SIGKILL'),
  /** Takes every line and answers none. */
  mute: liveOn,
  /** Breaks the pipe on which the host writes. It can't hear its host's end either, so it ends by itself. */
  deaf() {
    closeSync(0)
    setTimeout(() => {}, 60_000)
  },
  /** Says nothing on standard output. */
  grumble() {
    liveOn()
    setInterval(() => console.error('still busy'), 1000)
  },
}
