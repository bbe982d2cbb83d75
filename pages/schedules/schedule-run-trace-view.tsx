import { type ReactNode } from 'react'
import { isPendingReply } from '@/chat/engine/message/message-status'
import { AgentStreamTree } from '@/chat/cards/agent-stream-tree'
import { traceFromAgentRun } from '@/chat/cards/stored-run'
import type { AgentTraceStep } from '@/chat/engine/message/chat-message'
import { CopyIconButton } from '@/ui/copy-snippet'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { schedulesApi } from '@/core/endpoints/schedules'
import { messageOf } from '@/core/message-of'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import type { ScheduleRun } from '@/core/records'
import { useChange } from '@/core/use-change'
import { cn } from '@/ui/cn'
import { Spinner } from '@/ui/spinner'
import { FailureNote, LoadingNote } from '@/ui/states'
import { useScheduleRunStream } from './run-stream'
import { formatScheduleTime } from './schedule-run'

/** What the backend has kept of the agent's work. */
interface StoredWork {
  trace: readonly AgentTraceStep[]
  text: string
}

interface RunReading {
  run: ScheduleRun
  work?: StoredWork | undefined
}

/** The run's record, else what its conversation ends with. Undefined when neither can be read. */
async function readWork(scheduleId: string, runId: string): Promise<StoredWork | undefined> {
  try {
    const stored = await schedulesApi.getRunAgentRun(scheduleId, runId)
    return { trace: traceFromAgentRun(stored), text: stored.content?.trim() ?? '' }
  } catch {
    // The conversation may still tell what came of it.
  }
  try {
    const { messages } = await schedulesApi.getRunHistory(scheduleId, runId)
    const text = messages
      .filter(({ role }) => role === 'assistant')
      .flatMap(({ content }) => (content ?? []).map((part) => part.text?.trim()))
      .findLast(Boolean)
    if (!text || isPendingReply(text)) return undefined
    return { trace: [{ id: `history-${runId}`, type: 'message', content: text, status: 'completed' }], text }
  } catch {
    return undefined
  }
}

/** The end of a step may have gone unheard. */
const withoutRunning = (step: AgentTraceStep): AgentTraceStep =>
  step.status === 'running' ? { ...step, status: 'completed' } : step

const lastWords = (trace: readonly AgentTraceStep[]): string | undefined =>
  trace
    .filter(({ type }) => type === 'message')
    .map(({ content }) => content?.trim())
    .findLast(Boolean)

export const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="flex flex-col gap-1">
    <h3 className="text-sm font-medium text-muted-foreground">{title}</h3>
    {children}
  </section>
)

interface ScheduleRunTraceViewProps {
  scheduleId: string
  /** As it is listed. Another one needs a view of its own. */
  run: ScheduleRun
  showCopy?: boolean
}

/** One run: what was asked, what the agent does or has done, and what came of it. */
export function ScheduleRunTraceView({
  scheduleId,
  run: listed,
  showCopy = true,
}: ScheduleRunTraceViewProps) {
  const { data, isLoading, error, refetch } = useWorkspaceQuery({
    queryKey: (company) => [...queryKeys.schedules.runs(company, scheduleId), listed.id, 'trace'],
    queryFn: async ({ queryKey }): Promise<RunReading> => {
      const run = await schedulesApi.getRun(scheduleId, listed.id)
      const work = await readWork(scheduleId, listed.id)
      // What was read before is better than nothing.
      return { run, work: work ?? queryClient.getQueryData<RunReading>(queryKey)?.work }
    },
    staleTime: 0,
  })
  const run = data?.run ?? listed
  const isLive = data?.run.status === 'running'
  const live = useScheduleRunStream(
    isLive ? (run.session_key ?? null) : null,
    async () => (await refetch()).data?.run.status !== 'running',
  )

  // The end may have been told while nobody could hear it. The list of runs learns of it all the same.
  useChange(`${live.reconnectEpoch}|${listed.status}`, () => isLive && refetch())

  // Until the backend has stored the work, a run that has just ended shows what was heard of it.
  const told = { trace: isLive ? live.trace : live.trace.map(withoutRunning), text: live.content }
  const works = isLive ? [told, data?.work] : [data?.work, told]
  const trace = works.find((work) => work && work.trace.length > 0)?.trace ?? []
  const isFailed = run.status === 'failed'
  const reason = run.error_message?.trim() || listed.error_message?.trim()
  const outcome =
    run.result?.trim() ||
    // What the agent said before it failed stands in its trace.
    (isFailed && reason) ||
    works.find((work) => work?.text)?.text ||
    lastWords(trace) ||
    reason
  return (
    <div className="flex flex-col gap-4">
      <p className="flex items-center gap-1.5 text-sm text-muted-foreground">
        {formatScheduleTime(run.started_at)} ·{' '}
        <span className="inline-block first-letter:uppercase">{run.status}</span>
        {isLive && (
          <>
            <Spinner /> Live
          </>
        )}
        {showCopy && (
          <CopyIconButton
            size="sm"
            label="Copy run JSON"
            text={() => JSON.stringify({ detail: data?.run ?? null, trace }, null, 2)}
            className="ml-auto"
          />
        )}
      </p>
      {isLoading && <LoadingNote>Loading run…</LoadingNote>}
      {error && <FailureNote>{messageOf(error, 'Failed to load run')}</FailureNote>}
      {data?.run.prompt && (
        <Section title="Prompt">
          <p className="whitespace-pre-wrap">{data.run.prompt}</p>
        </Section>
      )}
      {trace.length > 0 && (
        <Section title={`${isLive ? 'Live trace' : 'Trace'} (${trace.length})`}>
          <AgentStreamTree trace={trace} />
        </Section>
      )}
      {data && outcome && (
        <Section title={isFailed ? 'Error' : 'Response'}>
          <p className={cn('wrap-anywhere whitespace-pre-wrap', isFailed && 'text-danger')}>{outcome}</p>
        </Section>
      )}
      {data && trace.length === 0 && !outcome && (
        <p className="text-muted-foreground">
          {isLive ? 'Waiting for agent output…' : 'No output recorded.'}
        </p>
      )}
    </div>
  )
}
