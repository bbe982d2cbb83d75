/**
 * The desktop application as users start it, with a practice workspace of its own. Several run side by side.
 */
import { resolve } from 'node:path'

import { startPracticeWorkspace, type PracticeWorkspace } from '@practice/workspace/server'

import { launchHost, type RunningHost } from './host'

export interface Desktop extends RunningHost {
  readonly practice: PracticeWorkspace
}

export interface DesktopOptions {
  args?: string[]
  env?: Record<string, string>
  /** The home of an earlier run. It outlives this one too. */
  home?: string
  /** One that runs already, and outlives the application. */
  practice?: PracticeWorkspace
}

/** The built pages, and what they hand to the host, know their services as port 3001 of this machine. */
const redirected = (port: number) => `
  import { Socket } from 'node:net'
  const { connect } = Socket.prototype
  Socket.prototype.connect = function (...call) {
    const [to] = [call[0]].flat()
    if (Number(to?.port) === 3001) Object.assign(to, { host: '127.0.0.1', port: ${port} })
    return connect.apply(this, call)
  }`

export async function startDesktop({
  args,
  env,
  home,
  practice: given,
}: DesktopOptions = {}): Promise<Desktop> {
  const practice = given ?? (await startPracticeWorkspace({ agentPace: 0 }))
  const flags = `--host-resolver-rules=MAP localhost:3001 127.0.0.1:${practice.port} --allow-loopback-in-peer-connection`
  try {
    const host = await launchHost({
      script: resolve('build/host.js'),
      args,
      home,
      nodeArgs: ['--import', `data:text/javascript,${encodeURIComponent(redirected(practice.port))}`],
      env: {
        ORVEL_API_BASE: practice.url,
        ORVEL_UPDATE_FEED_URL: '',
        ...practice.agentSettings,
        ORVEL_CHROMIUM_FLAGS: flags,
        ...env,
      },
    })
    return {
      ...host,
      practice,
      async stop() {
        await host.stop()
        if (!given) await practice.close()
      },
    }
  } catch (error) {
    if (!given) await practice.close()
    throw error
  }
}
