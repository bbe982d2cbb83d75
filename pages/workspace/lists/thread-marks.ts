/** Which agent threads run, and which wait for the user to allow a tool. */
import { useMemo } from 'react'
import { KeyedStore, useAllKeys, useKey, useKeysAmong } from '@/core/stores/keyed-store'

/** Nobody tells when an agent's machine vanishes, so the mark lapses unless it is set again. */
const RUNNING_MARK_MS = 120_000

const running = new KeyedStore<true>()
/** By the number of the mark: what was asked about one says nothing about the next. */
const pendingApproval = new KeyedStore<number>()
let latestMark = 0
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

export const setThreadPendingApproval = (threadId: string, isPending: boolean): void =>
  pendingApproval.set(threadId, isPending ? ++latestMark : undefined)

/** For when nobody may have told that a thread waits no more. One of which that isn't known stays marked. */
export async function reviewPendingApprovals(
  isWaiting: (threadId: string) => Promise<boolean>,
): Promise<void> {
  for (const [threadId, mark] of Object.entries(pendingApproval.all())) {
    const waits = await isWaiting(threadId).catch(() => true)
    if (!waits && pendingApproval.get(threadId) === mark) setThreadPendingApproval(threadId, false)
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
