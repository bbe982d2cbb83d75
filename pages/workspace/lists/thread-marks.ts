/** Which agent threads run, and which wait for the user to allow a tool. */
import { useMemo } from 'react'
import { KeyedStore, useAllKeys, useKey, useKeysAmong } from '@/core/stores/keyed-store'

/** Nobody tells when an agent's machine vanishes, so the mark lapses unless it is set again. */
const RUNNING_MARK_MS = 120_000

const running = new KeyedStore<true>()
const pendingApproval = new KeyedStore<true>()
/** How often somebody has told whether the thread waits: what was asked before that says nothing any more. */
const tellings = new Map<string, number>()
const lapses = new Map<string, ReturnType<typeof setTimeout>>()

export function setThreadRunning(threadId: string, isRunning: boolean): void {
  clearTimeout(lapses.get(threadId))
  lapses.delete(threadId)
  if (isRunning)
    lapses.set(
      threadId,
      setTimeout(() => setThreadRunning(threadId, false), RUNNING_MARK_MS),
    )
  running.set(threadId, isRunning || undefined)
}

export function setThreadPendingApproval(threadId: string, isPending: boolean): void {
  tellings.set(threadId, (tellings.get(threadId) ?? 0) + 1)
  pendingApproval.set(threadId, isPending || undefined)
}

export const isPendingApproval = (threadId: string): boolean => pendingApproval.get(threadId) === true

/** For when nobody may have told that one of these threads has begun to wait, or waits no more. */
export async function reviewPendingApprovals(
  threadIds: readonly string[],
  isWaiting: (threadId: string) => Promise<boolean>,
  isWanted: () => boolean,
): Promise<void> {
  for (const threadId of threadIds) {
    if (!isWanted()) return
    const told = tellings.get(threadId)
    // One of which that can't be known stays as it is.
    const waits = await isWaiting(threadId).catch(() => undefined)
    if (waits !== undefined && isWanted() && tellings.get(threadId) === told)
      setThreadPendingApproval(threadId, waits)
  }
}

export function clearThreadMarks(): void {
  for (const lapse of lapses.values()) clearTimeout(lapse)
  lapses.clear()
  running.replaceAll([])
  pendingApproval.replaceAll([])
}

/** For a row: redraws with the marks of this thread alone. */
export const useThreadMarks = (threadId: string | null | undefined) => ({
  isRunning: useKey(running, threadId) ?? false,
  isPendingApproval: useKey(pendingApproval, threadId) !== undefined,
})

/** For a row that stands for several threads. */
export const useMarksAmong = (threadIds: readonly string[]) => ({
  runningIds: useKeysAmong(running, threadIds),
  pendingApprovalIds: useKeysAmong(pendingApproval, threadIds),
})

const useMarkedIds = <Mark>(marks: KeyedStore<Mark>): ReadonlySet<string> => {
  const all = useAllKeys(marks)
  return useMemo(() => new Set(Object.keys(all)), [all])
}

export const useRunningThreadIds = () => useMarkedIds(running)
export const usePendingApprovalThreadIds = () => useMarkedIds(pendingApproval)
