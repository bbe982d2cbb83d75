import type { ReactNode } from 'react'
import { AgentStreamTree } from '@/chat/cards/agent-stream-tree'
import { traceFromAgentRun } from '@/chat/cards/stored-run'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import type { AgentRun } from '@/core/endpoints/messages'
import { schedulesApi } from '@/core/endpoints/schedules'
import { queryKeys } from '@/core/query/query-keys'
import type { ScheduleRun } from '@/core/records'
import { cn } from '@/ui/cn'
import { Spinner } from '@/ui/spinner'
import { formatScheduleTime } from './schedule-run'

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="flex flex-col gap-1">
    <h3 className="text-sm font-medium text-muted-foreground">{title}</h3>
    {children}
  </section>
)

const WHILE_RUNNING_MS = 5_000

interface ScheduleRunTraceViewProps {
  scheduleId: string
  run: ScheduleRun
}

/** One run: what was asked, what the agent did, and what came of it. */
export function ScheduleRunTraceView({ scheduleId, run: listed }: ScheduleRunTraceViewProps) {
  const { data, isLoading, error } = useWorkspaceQuery({
    queryKey: (company) => [...queryKeys.schedules.runs(company, scheduleId), listed.id, 'trace'],
    queryFn: async () => {
      const run = await schedulesApi.getRun(scheduleId, listed.id)
      // A run that has not come to anything has no record, and still has a prompt and an end.
      const stored: AgentRun = await schedulesApi.getRunAgentRun(scheduleId, listed.id).catch(() => ({}))
      return { run, stored }
    },
    refetchInterval: ({ state }) => (state.data?.run.status === 'running' ? WHILE_RUNNING_MS : undefined),
  })
  const run = data?.run ?? listed
  const trace = data ? traceFromAgentRun(data.stored) : []
  const isFailed = run.status === 'failed'
  const response = run.result?.trim() || data?.stored.content?.trim() || run.error_message?.trim()
  return (
    <div className="flex flex-col gap-4">
      <p className="flex items-center gap-1.5 text-sm text-muted-foreground">
        {formatScheduleTime(run.started_at)} ·{' '}
        <span className="inline-block first-letter:uppercase">{run.status}</span>
        {run.status === 'running' && <Spinner />}
      </p>
      {isLoading && (
        <output className="flex items-center gap-2 text-muted-foreground">
          <Spinner />
          Loading run…
        </output>
      )}
      {error && (
        <p role="alert" className="text-danger">
          {error.message || 'Failed to load run'}
        </p>
      )}
      {run.prompt && (
        <Section title="Prompt">
          <p className="whitespace-pre-wrap">{run.prompt}</p>
        </Section>
      )}
      {trace.length > 0 && (
        <Section title={`Trace (${trace.length})`}>
          <AgentStreamTree trace={trace} />
        </Section>
      )}
      {response && (
        <Section title={isFailed ? 'Error' : 'Response'}>
          <p className={cn('whitespace-pre-wrap', isFailed && 'text-danger')}>{response}</p>
        </Section>
      )}
      {data && trace.length === 0 && !response && (
        <p className="text-muted-foreground">
          {run.status === 'running' ? 'Waiting for agent output…' : 'No output recorded.'}
        </p>
      )}
    </div>
  )
}
