/** Starts or wakes the user's own Google Chrome. */
import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'

import type { RequestAnswer } from '../bridge'
import type { Host } from '../host'

type ChromeLaunchResult = RequestAnswer<'chromeNative.ensureChrome'>
type Command = [program: string, ...args: string[]]

export async function ensureChromeRunning(
  host: Pick<Host, 'runtime' | 'env'>,
  address?: string,
): Promise<ChromeLaunchResult> {
  const url = chromeLaunchUrl(address)
  if (url === null) return { ok: false, error: 'Only http(s) URLs can be opened in Chrome' }
  for (const [program, ...args] of launchCommands(host, url ? [url] : []))
    if (await spawnDetached(program, args, host.env)) return { ok: true, via: program }
  return { ok: false, error: 'Could not launch Google Chrome' }
}

/** The address in its standard form, empty for none; null for one that must not be opened. */
function chromeLaunchUrl(address = ''): string | null {
  const text = address.trim()
  if (!text) return ''
  const url = URL.canParse(text) ? new URL(text) : null
  return url && /^https?:$/.test(url.protocol) ? url.href : null
}

/** In the order in which they are tried. The address is one argument of its own, and no shell reads it. */
function launchCommands({ runtime, env }: Pick<Host, 'runtime' | 'env'>, url: [string?]): Command[] {
  const address = url.filter((one) => one !== undefined)
  const { platform } = runtime.facts
  if (platform === 'darwin') return [['open', '-a', 'Google Chrome', ...address]]
  if (platform === 'win32') {
    const chrome = windowsChromeCandidates(env).find((path) => existsSync(path))
    if (chrome) return [[chrome, ...address]]
    return address.length > 0 ? [['explorer.exe', ...address]] : []
  }
  const browsers = ['google-chrome', 'google-chrome-stable', 'chromium'].map((program): Command => [
    program,
    ...address,
  ])
  return address.length > 0 ? [...browsers, ['xdg-open', ...address]] : browsers
}

const windowsChromeCandidates = (env: Host['env']): string[] =>
  [env.PROGRAMFILES, env['PROGRAMFILES(X86)'], env.LOCALAPPDATA]
    .filter((folder) => folder !== undefined)
    .map((folder) => join(folder, 'Google', 'Chrome', 'Application', 'chrome.exe'))

/** Whether the program started. It outlives the application. */
function spawnDetached(program: string, args: string[], env: Host['env']): Promise<boolean> {
  const child = spawn(program, args, { env, detached: true, stdio: 'ignore' })
  return new Promise((resolve) => {
    child.once('error', () => resolve(false))
    child.once('spawn', () => {
      child.unref()
      resolve(true)
    })
  })
}
