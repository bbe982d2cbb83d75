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
}

export async function startDesktop({ args, env, home }: DesktopOptions = {}): Promise<Desktop> {
  const practice = await startPracticeWorkspace({ agentPace: 0 })
  // The built pages know their service as port 3001 of this machine.
  const flags = `--host-resolver-rules=MAP localhost:3001 127.0.0.1:${practice.port} --allow-loopback-in-peer-connection`
  try {
    const host = await launchHost({
      script: resolve('build/host.js'),
      args,
      home,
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
        await practice.close()
      },
    }
  } catch (error) {
    await practice.close()
    throw error
  }
}
