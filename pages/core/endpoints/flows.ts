import { errorStatus } from '../api/errors'
import type { FlowActionSchema } from '../flow-graph'
import { isFilledText, isRecord } from '../json-record'
import type { IsoTime } from '../records'
import { at, del, get, listed, post, put, query } from './operation'

export interface FlowRecord {
  id: string
  /** `trigger` is the stored graph, of any age. */
  version?: { display_name?: string | null; trigger?: unknown } | null
  run_count?: number | null
  updated_at?: IsoTime | null
  webhook_enabled?: boolean | null
  webhook_configured?: boolean | null
  trigger_subscription_enabled?: boolean | null
  /** Why the last look at a polled tool failed. */
  trigger_poll_error?: string | null
}

export interface FlowStepResult {
  step_name: string
  /** Older runs name the step alone. */
  node_id?: string | null
  success?: boolean | null
  output?: unknown
  error?: string | null
}

export interface FlowRun {
  id: string
  status: 'RUNNING' | 'SUCCESS' | 'FAILED' | (string & {})
  started_at: IsoTime
  finished_at?: IsoTime | null
  /** The name of the step that runs now. */
  current_step?: string | null
  error?: string | null
  /** In the order in which the steps ran. */
  output?: FlowStepResult[] | null
}

export interface FlowWebhookInfo {
  enabled?: boolean | null
  /** The end of the secret URL, once there is one. */
  prefix?: string | null
}

/** What the test of a polled tool says about the records that it found. */
export interface TriggerTestAnalysis {
  problem?: string | null
  detected_records?: string | null
  confirmed_read?: boolean | null
  record_schema?: unknown
  fields?: string[] | null
  lists?: string[] | null
  suggested_id?: string[] | null
  text_only?: boolean | null
  volatile?: string[] | null
}

export interface TestStepResult {
  output?: unknown
  output_schema?: unknown
  output_source?: FlowActionSchema['output_source']
  output_errors?: string[] | null
  trigger?: TriggerTestAnalysis | null
}

export interface TestStepRequest {
  provider: string
  name: string
  /** Empty when there is none. */
  connection_id: string
  input?: Record<string, unknown>
  confirmed?: boolean
  sample?: unknown
  poll?: Record<string, unknown>
}

export interface FlowUpdate {
  display_name: string
  trigger: unknown
  valid: boolean
  notes: string[]
}

/** The backend refused, and says why. */
export class FlowApiError extends Error {
  override readonly name = 'FlowApiError'

  constructor(
    message: string,
    readonly status: number,
    /** One sentence each. */
    readonly details: string[] = [],
    readonly code?: string,
  ) {
    super(message)
  }
}

const saysSomething = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''

/** A failure without an answer (no network, too late, cancelled) stays what it is. */
function explained(thrown: unknown): unknown {
  const status = errorStatus(thrown)
  if (status === undefined || !(thrown instanceof Error)) return thrown
  const body = 'body' in thrown && isRecord(thrown.body) ? thrown.body : {}
  return new FlowApiError(
    saysSomething(body.error) ? body.error : thrown.message,
    status,
    Array.isArray(body.details) ? body.details.filter(saysSomething) : [],
    typeof body.code === 'string' ? body.code : undefined,
  )
}

type Operation = (...args: never[]) => Promise<unknown>

/** The same table, whose refusals are explained. */
const explaining = <Table extends Record<string, Operation>>(table: Table): Table =>
  Object.fromEntries(
    Object.entries(table).map(([name, run]) => [
      name,
      async (...args: never[]) => {
        try {
          return await run(...args)
        } catch (thrown) {
          throw explained(thrown)
        }
      },
    ]),
  ) as Table

const RUN_STATUSES: readonly string[] = ['RUNNING', 'SUCCESS', 'FAILED']

const soundRun = (run: FlowRun): FlowRun => ({
  ...run,
  // One in a state that nobody here knows, as while it waits for its turn, goes on until it has ended.
  status: RUN_STATUSES.includes(run.status) || run.finished_at ? run.status : 'RUNNING',
  output: Array.isArray(run.output) ? run.output.filter(isRecord) : [],
})

export const flowApi = explaining({
  list: () => listed(get<FlowRecord[]>(at`/flows`)),
  create: (displayName: string) => post<FlowRecord>(at`/flows`, { display_name: displayName }),
  get: (flowId: string) => get<FlowRecord | undefined>(at`/flows/${flowId}`),
  update: (flowId: string, flow: FlowUpdate) => put(at`/flows/${flowId}`, flow),
  delete: (flowId: string) => del(at`/flows/${flowId}`),
  listVersions: (flowId: string) => listed(get<unknown[]>(at`/flows/${flowId}/versions`)),
  testStep: (flowId: string, test: TestStepRequest) =>
    post<TestStepResult | undefined>(at`/flows/${flowId}/test-step`, test),
  execute: (flowId: string, input?: Record<string, unknown>) =>
    post<{ run_id: string }>(at`/flows/${flowId}/execute`, { input }),

  getRun: async (flowId: string, runId: string) =>
    soundRun(await get<FlowRun>(at`/flows/${flowId}/runs/${runId}`)),
  listRuns: async (flowId: string) => (await listed(get<FlowRun[]>(at`/flows/${flowId}/runs`))).map(soundRun),
  stopRun: (flowId: string, runId: string) => del(at`/flows/${flowId}/runs/${runId}`),

  /** The thread of the agent that builds this flow. */
  aiThread: (flowId: string) =>
    post<{ id: string; project_id: string; session_id: string }>(at`/flows/${flowId}/ai/thread`),

  getWebhook: (flowId: string) => get<FlowWebhookInfo>(at`/flows/${flowId}/webhook`),
  setWebhookEnabled: (flowId: string, enabled: boolean) => put(at`/flows/${flowId}/webhook`, { enabled }),
  /** These two alone tell the whole URL. */
  createWebhookSecret: (flowId: string) => post<{ url?: string }>(at`/flows/${flowId}/webhook/secret`),
  rotateWebhookSecret: (flowId: string) => post<{ url?: string }>(at`/flows/${flowId}/webhook/rotate`),
  deleteWebhookSecret: (flowId: string) => del(at`/flows/${flowId}/webhook/secret`),
  setTriggerSubscriptionEnabled: (flowId: string, enabled: boolean) =>
    put(at`/flows/${flowId}/trigger-subscription`, { enabled }),
})

/** An app of the workspace, with what flows can do by it. */
export interface FlowActionProvider {
  /** Those of MCP servers begin with "mcp-". */
  provider: string
  provider_label?: string | null
  logo_url?: string | null
  connection_id?: string | null
  /** Why its actions can't be listed. */
  unavailable?: string | null
  actions?: FlowAction[] | null
}

export interface FlowAction {
  name: string
  description?: string | null
  input_schema?: unknown
  output_schema?: unknown
  output_source?: FlowActionSchema['output_source'] | null
  opaque?: boolean | null
}

/** An app of the workspace, with the events that can start a flow. */
export interface FlowTriggerProvider {
  provider: string
  provider_label?: string | null
  logo_url?: string | null
  triggers?: FlowTriggerEvent[] | null
  connections?: { id?: string; connection_id: string; label?: string | null }[] | null
}

export interface FlowTriggerEvent {
  id: string
  name?: string | null
  description?: string | null
  input_schema?: unknown
  output_schema?: unknown
}

/** As the backend tells them; `flows/steps/connected-apps.ts` gives them their names and logos. */
export const connectedAppsApi = {
  listActions: (search?: string) =>
    get<FlowActionProvider[]>(
      at`/flow-integration-actions`,
      isFilledText(search) ? query({ q: search }) : '',
    ),
  listTriggers: () => get<FlowTriggerProvider[]>(at`/flow-integration-triggers`),
}
