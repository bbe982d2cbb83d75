/** What all ways to a connected tool server share: one piece of work at a time, and one place for what went wrong. */
import { useMemo, useState } from 'react'
import { abortError, errorStatus, isAbortError } from '@/core/api/errors'
import { useMcpServers } from '@/core/data/mcp'
import { useSecrets } from '@/core/data/secrets'
import { messageOf } from '@/core/message-of'
import type { McpServerConfig } from '@/core/records'
import { openMcpAuthorizeWindow, type StartMcpSignIn } from '../auth-window'
import { SECRET_NAME_PATTERN } from './mcp-config'

const NO_SERVERS: readonly McpServerConfig[] = []

export function useMcpOperations() {
  const servers = useMcpServers()
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const [testFailed, setTestFailed] = useState(false)

  /** Answers whether it succeeded. */
  const work = async (otherwise: string, step: () => Promise<unknown>): Promise<boolean> => {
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
    setBusy(false)
    return isDone
  }

  /** Not every backend answers with the server as it stands now. */
  const save = async <Saved extends Pick<McpServerConfig, 'id' | 'name' | 'config' | 'enabled'>>(
    server: Saved,
  ) => ((await servers.update(server)) as McpServerConfig | null) ?? { trusted: false, ...server }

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
    /** Answers whether the sign-in has begun. */
    signIn: (start: StartMcpSignIn): Promise<boolean> =>
      openMcpAuthorizeWindow(start, {
        onBlocked: () => setError('Pop-up blocked. Allow pop-ups for this site and try again.'),
        run: (step) => work('Could not start the connection.', step),
      }),
    /** What a test finds wanting may still be connected without one; what was cancelled meanwhile is not. */
    test: async (name: string, config: McpServerConfig['config'], isWanted: () => boolean) => {
      const [test] = await Promise.allSettled([servers.test(name, config)])
      if (!isWanted()) throw abortError()
      if (test.status === 'fulfilled') return
      if (errorStatus(test.reason) === 422) setTestFailed(true)
      throw test.reason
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
