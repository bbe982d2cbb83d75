/** Stands in for the driver's library: runs the driver's daemon, and plays macOS where it is asked for grants. */
import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'

export const EmbeddedPermissionMode = { Standard: 'standard' }

export const EmbeddedDriverHostOptions = { create: (options) => ({ ...options }) }

/** What the user has granted, and what the application has asked for. */
export const macOs = {
  accessibility: false,
  screenRecording: false,
  /** Grants whatever the application asks for. */
  agrees: true,
  requests: 0,
  openedPanes: 0,
}

const grants = () => ({ accessibility: macOs.accessibility, screenRecording: macOs.screenRecording })

export const currentMacOsPermissionStatus = grants

/**
 * If the user does not agree, the request is counted and the grants stay as they were.
 */
export function requestMacOsPermissions() {
  macOs.requests++
  if (macOs.agrees) Object.assign(macOs, { accessibility: true, screenRecording: true })
  return grants()
}

export function openMacOsScreenRecordingSettings() {
  macOs.openedPanes++
}

export class EmbeddedCuaDriverHost {
  static withOptions = (options) => new EmbeddedCuaDriverHost(options)

  /**
   * Goes up with each successful start, so that a caller can tell one daemon from the next.
   */
  #generation = 0
  #run = null
  /** The desktop that all its daemons work on. */
  #desktop = join(tmpdir(), `practice-desktop-${randomUUID()}.json`)

  constructor(options) {
    this.options = options
  }

  connection() {
    return this.#run?.connection ?? null
  }

  async start() {
    // While a daemon runs, its connection is given again and no second one is spawned.
    if (this.#run) return this.#run.connection
    const { binaryPath, inheritStderr } = this.options
    // The daemon gets these variables and not the whole environment. Its input is a pipe that
    // stays open, since the daemon ends when that closes.
    const daemon = spawn(binaryPath, ['daemon'], {
      env: {
        PATH: process.env.PATH,
        CUA_DESKTOP: this.#desktop,
        CUA_PRACTICE_VERSION: process.env.CUA_PRACTICE_VERSION,
      },
      stdio: ['pipe', 'pipe', inheritStderr ? 'inherit' : 'ignore'],
    })
    // A daemon ended by a signal has a null code, which becomes undefined here.
    const exited = new Promise((resolve) =>
      daemon.once('exit', (code) => resolve({ code: code ?? undefined })),
    )
    // Rejects when the program can't be spawned or ends before its first line. Once that line has
    // come, the race is settled and a later end does not make `start` fail.
    const failed = new Promise((_, reject) => {
      const fail = (reason) => reject({ tag: 'StartFailed', inner: { reason } })
      daemon.once('error', ({ message }) => fail(message))
      void exited.then(() => fail('the daemon ended at once'))
    })
    failed.catch(() => {}) // its end is told by `waitForExit`
    const [line] = await Promise.race([once(createInterface(daemon.stdout), 'line'), failed])
    const environment = [
      { name: 'CUA_DESKTOP', value: this.#desktop },
      { name: 'CUA_DAEMON', value: String(daemon.pid) },
    ]
    const run = {
      daemon,
      exited,
      connection: {
        generation: ++this.#generation,
        driverVersion: JSON.parse(line).version,
        pid: daemon.pid,
        mcp: { command: binaryPath, args: ['mcp'], environment },
      },
    }
    this.#run = run
    // The check keeps the end of an old daemon from clearing a newer run.
    void exited.then(() => {
      if (this.#run === run) this.#run = null
    })
    return run.connection
  }

  async waitForExit(generation) {
    // An older generation, or one whose daemon has already ended, gets an empty answer at once.
    // With generation 2 running, asking for 1 does not wait.
    if (this.#run?.connection.generation !== generation) return {}
    return this.#run.exited
  }

  async stop() {
    const run = this.#run
    run?.daemon.kill()
    // `start` attached its own step to `exited` earlier, so `#run` is already null when this goes
    // on. `restart` relies on that; otherwise `start` would give back the old connection.
    await run?.exited
  }

  async restart() {
    await this.stop()
    return this.start()
  }

  uniffiDestroy() {
    void this.stop()
    // The desktop outlives a `stop` or a `restart`, and its file goes only here.
    rmSync(this.#desktop, { force: true })
  }
}
