/** What all ways to a connected tool server share: one piece of work at a time, and one place for what went wrong. */
import { useMemo, useRef, useState } from 'react'
import { abortError, errorStatus, isAbortError } from '@/core/api/errors'
import { useMcpServers } from '@/core/data/mcp'
import { useSecrets } from '@/core/data/secrets'
import { messageOf } from '@/core/message-of'
import type { McpServerConfig } from '@/core/records'
import { openMcpAuthorizeWindow, type StartMcpSignIn } from '../auth-window'
import { SECRET_NAME_PATTERN } from './mcp-config'

/** Does a step on the way to something. It is taken back when a later one fails, or the user has cancelled by then. */
export type Step = <Result>(
  work: () => Promise<Result>,
  takeBack?: (result: Result) => Promise<unknown>,
) => Promise<Result>

/** Ends at once when it is cancelled, whatever is still under way. */
async function inSteps<Result>(
  cancelled: AbortSignal,
  walk: (step: Step) => Promise<Result>,
): Promise<Result> {
  const takeBacks: (() => Promise<unknown>)[] = []
  const cancellation = new Promise<never>((_, reject) =>
    cancelled.addEventListener('abort', () => reject(abortError()), { once: true }),
  )
  try {
    return await Promise.race([
      cancellation,
      walk(async (work, takeBack) => {
        if (cancelled.aborted) throw abortError()
        const done = work()
        if (takeBack) takeBacks.unshift(() => done.then(takeBack))
        return done
      }),
    ])
  } catch (failure) {
    await Promise.allSettled(takeBacks.map((takeBack) => takeBack()))
    throw failure
  }
}

const NO_SERVERS: readonly McpServerConfig[] = []

export function useMcpOperations() {
  const servers = useMcpServers()
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const [testFailed, setTestFailed] = useState(false)
  /** Ends with the dialog in which the work has begun. */
  const attempt = useRef(new AbortController())

  /** Answers whether it succeeded. */
  const work = async (otherwise: string, step: () => Promise<unknown>): Promise<boolean> => {
    const begun = attempt.current
    setBusy(true)
    setError(null)
    let isDone = true
    try {
      await step()
    } catch (failure) {
      isDone = false
      if (!isAbortError(failure)) setError(messageOf(failure, otherwise))
    }
    await servers.refresh()
    if (attempt.current === begun) setBusy(false)
    return isDone
  }

  /** Not every backend answers with the server as it stands now. */
  const save = async <Saved extends Pick<McpServerConfig, 'id' | 'name' | 'config' | 'enabled'>>(
    server: Saved,
  ) => ((await servers.update(server)) as McpServerConfig | null) ?? { trusted: false, ...server }

  /** Creates the server, or changes the known one. */
  const saveInSteps = (
    step: Step,
    known: McpServerConfig | undefined,
    server: Pick<McpServerConfig, 'name' | 'config' | 'enabled'>,
  ): Promise<McpServerConfig> =>
    known
      ? step(
          () => save({ id: known.id, ...server }),
          async () => {
            const restored = await save(known)
            if (known.trusted) await servers.trust(restored)
          },
        )
      : step(
          () => servers.create(server.name, server.config, server.enabled),
          ({ id }) => servers.remove(id),
        )

  return {
    servers,
    /** Hidden ones too. */
    all: servers.data ?? NO_SERVERS,
    busy,
    error,
    setError,
    testFailed,
    clearFailure: () => {
      setError(null)
      setTestFailed(false)
    },
    work,
    save,
    saveInSteps,
    /** Answers whether the sign-in has begun. */
    signIn: (start: StartMcpSignIn, cancelled?: AbortSignal): Promise<boolean> =>
      openMcpAuthorizeWindow(start, {
        cancelled,
        onBlocked: () => setError('Pop-up blocked. Allow pop-ups for this site and try again.'),
        run: (step) => work('Could not start the connection.', step),
      }),
    /** For a dialog that may be closed in the middle: what was cancelled isn't done, or is taken back. */
    connectInSteps: <Result>(walk: (step: Step) => Promise<Result>): Promise<Result> =>
      inSteps(attempt.current.signal, walk),
    /** Its dialog is closed, and others can begin. */
    cancelSteps: () => {
      attempt.current.abort()
      attempt.current = new AbortController()
      setBusy(false)
    },
    /** What it finds wanting may still be connected without one. */
    test: async (name: string, config: McpServerConfig['config']) => {
      const begun = attempt.current
      try {
        await servers.test(name, config)
      } catch (failure) {
        if (errorStatus(failure) === 422 && attempt.current === begun) setTestFailed(true)
        throw failure
      }
    },
    ensureEnabledAndTrusted: async (server: McpServerConfig) => {
      const enabled = server.enabled ? server : await save({ ...server, enabled: true })
      if (!enabled.trusted) await servers.trust(enabled)
    },
  }
}

export type McpOperations = ReturnType<typeof useMcpOperations>

/** Keeps showing what was there when `isHeld` began. */
function useHeld<Value>(value: Value, isHeld: boolean): Value {
  const [held, setHeld] = useState(value)
  if (!isHeld && held !== value) setHeld(value)
  return isHeld ? held : value
}

/** The secrets that a configuration can name. One that is made on the way to a connection may be taken back again. */
export function useNamedSecrets(isShown: boolean, busy: boolean) {
  const secrets = useSecrets(isShown)
  const names = useMemo(
    () => (secrets.data ?? []).filter((name) => SECRET_NAME_PATTERN.test(name)),
    [secrets.data],
  )
  return { secrets, secretNames: useHeld(names, busy) }
}
