/*
 * Keeps the last known status of the computer-use driver and offers the actions on it. The status
 * is read on mount and whenever the window gets focus, and actions replace it with what they
 * answer. Installing and asking for permissions share one runner, whose failure is returned as
 * `error`; switching on or off reports through the `setError` that the caller hands in.
 */
import type { ComputerUseStatus } from '@host/bridge'
import { useEffect, useState } from 'react'
import { COMPUTER_USE_TOOL_ID } from '@/core/endpoints/project-tools'
import { desktopBridge, type PageBridge } from '@/core/desktop/bridge'
import { messageOf } from '@/core/message-of'
import { useWork } from '@/ui/use-work'
import type { ProjectTools } from './use-project-tools'

type ComputerUse = NonNullable<PageBridge['computerUse']>

/** The driver through which agents operate this computer. Outside the desktop application there is none. */
export function useComputerUse({ setEnabled, setError }: Pick<ProjectTools, 'setEnabled' | 'setError'>) {
  const [status, setStatus] = useState<ComputerUseStatus | null>(null)
  const { running, failure, run: begin } = useWork<'install' | 'permissions'>()
  useEffect(() => {
    const read = () => {
      desktopBridge()
        ?.computerUse?.getStatus?.()
        .then(setStatus, () => {
          // What was known last stands until the window is looked at again.
        })
    }
    read()
    window.addEventListener('focus', read)
    return () => window.removeEventListener('focus', read)
  }, [])

  /** One action at a time; its failure stands under the row. */
  const run = async (
    name: 'install' | 'permissions',
    otherwise: string,
    work: (computerUse: ComputerUse) => Promise<{ status?: ComputerUseStatus; error?: string } | undefined>,
  ): Promise<void> => {
    const computerUse = desktopBridge()?.computerUse
    // A call made while another action runs, or without a bridge, resolves without doing anything.
    if (!computerUse || running) return
    const step = async () => {
      const answer = await work(computerUse)
      // Thrown so that an answered error reaches `begin` in the same way as a rejected call. The
      // status is then left as it was.
      if (answer?.error) throw new Error(answer.error)
      if (answer?.status) setStatus(answer.status)
    }
    await begin(name, step, otherwise)
  }

  return {
    status,
    running,
    error: failure ?? (status?.state === 'failed' ? (status.error ?? null) : null),
    install: () => {
      setError(null)
      return run('install', 'Install failed', async ({ install }) => {
        const answer = await install?.()
        // A success is passed on whole, so that `run` can take its status; a refusal is cut down
        // to its error text.
        if (!answer || answer.success) return answer
        return { error: answer.error || 'Install failed' }
      })
    },
    requestPermissions: () =>
      run('permissions', 'Could not request permissions', async ({ requestPermissions }) =>
        requestPermissions?.(),
      ),
    relaunch: () => void desktopBridge()?.computerUse?.relaunch?.(),
    toggle: async (isOn: boolean) => {
      // The project's setting is changed first and isn't waited for. The driver is started only
      // when switching on, and switching off doesn't stop it here.
      setEnabled(COMPUTER_USE_TOOL_ID, isOn)
      const start = desktopBridge()?.computerUse?.start
      if (!isOn || !start) return
      try {
        const { success, error, status } = await start()
        setStatus(status)
        // A failed start that has a `notReadyReason` raises no error, as the status stored just
        // above already carries the reason.
        if (!success && !status.notReadyReason && error) setError(error)
      } catch (error) {
        setError(messageOf(error, 'Computer Use is on, but the desktop host failed to start.'))
      }
    },
  }
}

export type ComputerUseControl = ReturnType<typeof useComputerUse>
