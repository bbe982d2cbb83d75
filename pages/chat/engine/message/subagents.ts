/** The parts of its work that an agent has handed to others, as its message lists them. */
import type { ChatMessage, SubagentRun } from './chat-message'
import { changeMessage } from './message-edits'

type Runs = readonly SubagentRun[] | undefined

export const isDispatchSubagentsTool = (name: string | null | undefined): boolean =>
  name?.trim() === 'dispatch_subagents'

const finishedSubagentStatuses: ReadonlySet<string> = new Set(['done', 'stopped', 'error', 'timeout'])

/** A paused one still runs. */
export const isSubagentRunning = ({ status }: SubagentRun): boolean => !finishedSubagentStatuses.has(status)

/** Until it has really started, a run has no conversation to look at. */
export const hasSubagentSession = ({ sessionId }: SubagentRun): boolean => {
  const id = sessionId?.trim() ?? ''
  return id !== '' && !id.startsWith('pending-')
}

export const hasRunningSubagents = (runs: Runs): boolean => runs?.some(isSubagentRunning) ?? false

/** When the card of subagents is worth its place. */
export const hasLiveOrStoppedSubagents = (runs: Runs): boolean =>
  runs?.some((run) => isSubagentRunning(run) || run.status === 'stopped') ?? false

const stopped = (run: SubagentRun, now: number): SubagentRun =>
  isSubagentRunning(run) ? { ...run, status: 'stopped', finishedAt: now, latestActivity: 'Stopped' } : run

/** Subagents end with the message that they work for. */
export const stopMessageSubagents = (
  messages: ChatMessage[],
  messageId: string,
  now = Date.now(),
): ChatMessage[] =>
  changeMessage(messages, messageId, (message) =>
    hasRunningSubagents(message.subagents)
      ? { ...message, subagents: message.subagents!.map((run) => stopped(run, now)) }
      : message,
  )

export const subagentDisplayTitle = ({ title, name }: SubagentRun): string =>
  title?.trim() || name?.trim() || 'subagent'

export const subagentDrawerTarget = (
  runs: Runs,
  sessionId: string | null | undefined,
): { isOpen: boolean; run: SubagentRun | undefined } => {
  const run = runs?.find((each) => each.sessionId === sessionId && hasSubagentSession(each))
  return { isOpen: run !== undefined, run }
}

/** The list's record of the selected run; the selection itself once it has left the list. */
export const refreshSelectedSubagent = (
  selected: SubagentRun | undefined,
  runs: Runs,
): SubagentRun | undefined =>
  selected && (runs?.find(({ sessionId }) => sessionId === selected.sessionId) ?? selected)
