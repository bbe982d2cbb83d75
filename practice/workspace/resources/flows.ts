/*
 * Routes around stored flows: editing, test steps, runs, the building agent's thread, webhooks,
 * and the catalogues of actions and triggers. Most handlers resolve the flow with requireFlow and
 * then read or change that stored object directly, so webhook and subscription settings live on
 * the flow itself. A run starts either from the execute route or from the public webhook route,
 * which finds the flow by its secret. The two catalogues merge connected apps with what the
 * enabled tool servers list when asked.
 */
import type {
  FlowAction,
  FlowActionProvider,
  FlowRecord,
  FlowRun,
  TestStepResult,
  TriggerTestAnalysis,
  FlowTriggerProvider,
  FlowWebhookInfo,
} from '@/core/endpoints/flows'

import type { FlowGraph } from '@/core/flow-graph'

import { record } from '../fields'
import { del, get, post, publicPost, put, Refusal, text, withId } from '../http/call'
import type { CallContext } from '../http/call'
import { addConversation, threadRecord } from '../talks/conversations'
import { runRecord, startRun } from '../flows/flow-runs'
import {
  addFlow,
  changeFlow,
  deleteFlow,
  flowRecord,
  flows as storedFlows,
  flowsOf,
  requireFlow,
} from '../flows/flows'
import type { StoredFlow } from '../flows/flows'
import { providerOf, requireFlowTool } from '../flows/provider-tools'
import { serviceOf, usableConnections } from '../integrations/integrations'
import { askServer, mcpServersOf } from '../integrations/mcp-servers'
import { listActions } from '../integrations/tool-client'
import { flowActionsOf, flowEvents } from '../seed/flow-apps'
import { newId, stableId } from '../world'

/** Whoever turns a flow on sees it run. */
const FIRST_NEWS_MS = 20_000

function saveFlow(context: CallContext): FlowRecord {
  const { body, world } = context
  const flow = requireFlow(context)
  // Only the outer shape is checked: the trigger has to be an object and not null. Whether the
  // graph makes sense is left to the valid flag, which the client sends and which counts as true
  // only when it is exactly true.
  if (typeof body.trigger !== 'object' || body.trigger === null)
    throw new Refusal(400, 'The flow could not be saved.', { details: ['It has no graph.'] })
  changeFlow(world, flow, {
    display_name: text(body.display_name),
    trigger: body.trigger as FlowGraph,
    valid: body.valid === true,
  })
  return flowRecord(flow)
}

/**
 * Searches the runs of the flow in the path only, so a run id that belongs to another flow is not
 * found here.
 */
const requireRun = (context: CallContext) => withId(requireFlow(context).runs, context.params.runId, 'run')

/**
 * Serves both the first secret and a rotation. Overwriting the old secret ends the old address at
 * once, because the webhook route compares with the stored value. Whether the webhook is on stays
 * as it was.
 */
function newSecret({ headers }: CallContext, flow: StoredFlow): { url: string } {
  flow.webhookSecret = newId()
  return { url: `http://${headers.host}/api/webhooks/flows/${flow.webhookSecret}` }
}

/** The thread of the agent that builds this flow with the caller. */
function aiThread(context: CallContext) {
  const { world, companyId, userId } = context
  const flow = requireFlow(context)
  // The flow remembers one thread id for each user. If that conversation is no longer in the
  // world, the lookup misses and a new thread replaces the remembered id.
  const known = world.conversations.get(flow.threads.get(userId) ?? '')
  if (known) return threadRecord(known)
  const thread = addConversation(world, {
    company_id: companyId,
    kind: 'agent',
    project_id: stableId(`personal ${companyId} ${userId}`),
    title: `Build ${flow.display_name}`,
    agent_type: 'cloud',
    created_by: userId,
  })
  // Without this entry the next call would open a second thread for the same user.
  flow.threads.set(userId, thread.id)
  return threadRecord(thread)
}

/** Each connected app once, by the connection that the caller may use. */
function connectedApps(context: CallContext) {
  // When several connections share a provider, the last one wins, since a later Map entry replaces
  // the value of an earlier one. The provider keeps the place in the order that its first
  // connection had.
  const byProvider = new Map(usableConnections(context).map((one) => [one.provider, one]))
  return [...byProvider.values()].map(({ provider, connection_id, label }) => ({
    provider,
    provider_label: serviceOf(provider)?.display_name ?? provider,
    logo_url: serviceOf(provider)?.logo ?? '',
    connection_id,
    label,
  }))
}

/** Each tool server with what it lists itself. */
const connectedServers = (context: CallContext) =>
  Promise.all(
    mcpServersOf(context)
      .filter(({ enabled }) => enabled)
      .map(async (server) => {
        // One server that fails must not spoil the list, as Promise.all rejects when a single
        // promise does. A failure therefore becomes text in unavailable, with actions left empty.
        const listed = { actions: [] as FlowAction[], unavailable: '' }
        try {
          listed.actions = await askServer(context, server, listActions)
        } catch (failure) {
          listed.unavailable = (failure as Error).message
        }
        return {
          provider: providerOf(server),
          provider_label: server.name,
          logo_url: '',
          connection_id: `mcp:${server.id}`,
          ...listed,
        }
      }),
  )

/**
 * Underscores in the name become spaces and the search is trimmed and lowercased: "List iss" finds
 * list_issues. With no search, or a blank one, every name matches.
 */
const contains = (name: string, search: string | null): boolean =>
  name.replaceAll('_', ' ').includes((search ?? '').trim().toLowerCase())

/** What a flow could be started by, of what a tool has given. */
function analysisOf(data: unknown): TriggerTestAnalysis {
  // Takes the first array among the entries as the records, and the first item of that array as
  // the pattern for the fields. From total: 2 and issues: [{ id: 7, title: 'A' }] come
  // detected_records 'issues', fields id and title, suggested_id ['id'], and a schema with id as
  // number and title as string. With no array, detected_records is null.
  const lists = Object.entries(record(data)).filter(([, value]) => Array.isArray(value))
  const [name, items] = lists[0] ?? []
  const fields = Object.entries(record((items as unknown[] | undefined)?.[0]))
  return {
    detected_records: name ?? null,
    lists: lists.map(([key]) => key),
    fields: fields.map(([key]) => key),
    suggested_id: fields.some(([key]) => key === 'id') ? ['id'] : [],
    record_schema: {
      type: 'object',
      properties: Object.fromEntries(fields.map(([key, value]) => [key, { type: typeof value }])),
    },
    text_only: typeof data === 'string',
  }
}

/** Runs the tool, but refuses what might change something until the caller has agreed. */
async function testStep(context: CallContext): Promise<TestStepResult> {
  // Called for its check alone; the flow itself is not used further on.
  requireFlow(context)
  const { provider, name, input, confirmed, sample, poll } = context.body
  const { tool, run } = await requireFlowTool(context, text(provider), text(name))
  // The name decides, and the underscore is part of the pattern: list_issues counts as reading,
  // create_issue does not.
  const isRead = /^(search|list|get|read|track)_/.test(tool.name)
  // With a sample the tool is not run, so no agreement is needed. Otherwise a tool that does not
  // read is refused with the code confirm_required until the same request comes with confirmed set
  // to true.
  if (sample === undefined && !isRead && confirmed !== true)
    throw new Refusal(409, 'This tool may change something. Run it anyway?', { code: 'confirm_required' })
  const output = sample ?? (await run(input))
  // A step that polls gets an analysis of the output in place of the output schema. Here
  // confirmed_read is true for a reading tool or after agreement, but not for a sample alone.
  if (poll !== undefined) {
    const trigger = { ...analysisOf(output), confirmed_read: isRead || confirmed === true }
    return { output: { data: output }, trigger }
  }
  return {
    output,
    output_schema: tool.output_schema,
    output_source: sample === undefined ? (tool.output_source ?? 'sampled') : 'sampled',
    output_errors: [],
  }
}

export const flows = [
  get<FlowRecord[]>('/flows', (context) => flowsOf(context).map(flowRecord)),
  post<FlowRecord>('/flows', (context) => flowRecord(addFlow(context, text(context.body.display_name)))),
  get<FlowRecord>('/flows/:id', (context) => flowRecord(requireFlow(context))),
  put<FlowRecord>('/flows/:id', saveFlow),
  del('/flows/:id', (context) => deleteFlow(context.world, requireFlow(context))),
  get<unknown[]>('/flows/:id/versions', (context) => requireFlow(context).versions),
  post<TestStepResult>('/flows/:id/test-step', testStep),
  post<{ run_id: string }>('/flows/:id/execute', (context) => ({
    run_id: startRun(context.world, requireFlow(context), context.body.input).run.id,
  })),

  get<FlowRun[]>('/flows/:id/runs', (context) => requireFlow(context).runs.map(runRecord)),
  get<FlowRun>('/flows/:id/runs/:runId', (context) => runRecord(requireRun(context))),
  del('/flows/:id/runs/:runId', (context) => requireRun(context).stop.abort()),
  post('/flows/:id/ai/thread', aiThread),

  get<FlowWebhookInfo>('/flows/:id/webhook', (context) => {
    const { webhookSecret, isWebhookOn } = requireFlow(context)
    // Despite its name, prefix holds the last six characters of the secret, or null when there is
    // none.
    return { enabled: isWebhookOn, prefix: webhookSecret?.slice(-6) ?? null }
  }),
  put('/flows/:id/webhook', (context) => {
    const flow = requireFlow(context)
    // Without a secret the switch is refused in both directions, even for turning the webhook off.
    if (!flow.webhookSecret) throw new Refusal(409, 'Generate a webhook secret first.')
    flow.isWebhookOn = context.body.enabled === true
  }),
  post<{ url: string }>('/flows/:id/webhook/secret', (context) => newSecret(context, requireFlow(context))),
  post<{ url: string }>('/flows/:id/webhook/rotate', (context) => newSecret(context, requireFlow(context))),
  del('/flows/:id/webhook/secret', (context) => {
    // Both fields are cleared together, so that no webhook stays on without a secret, and a new
    // secret has to be switched on again.
    Object.assign(requireFlow(context), { webhookSecret: null, isWebhookOn: false })
  }),
  /** The address is all that a caller needs to know. */
  publicPost<{ run_id: string }>('/webhooks/flows/:secret', ({ world, params, body }) => {
    // A flow matches only while its webhook is on. A cleared secret is null and never equals the
    // text from the path.
    const flow = [...storedFlows(world).values()].find(
      ({ webhookSecret, isWebhookOn }) => isWebhookOn && webhookSecret === params.secret,
    )
    if (!flow) throw new Refusal(404, 'This address starts nothing.')
    return { run_id: startRun(world, flow, body).run.id }
  }),
  put('/flows/:id/trigger-subscription', (context) => {
    const flow = requireFlow(context)
    flow.isSubscribed = context.body.enabled === true
    // The first news is due 20 seconds after this call. The time is set on each call, whichever
    // way the switch goes.
    flow.nextNewsAt = context.world.now().getTime() + FIRST_NEWS_MS
  }),

  get<FlowActionProvider[]>('/flow-integration-actions', async (context) => {
    // The search narrows the actions within each provider but drops no provider: one without a
    // match stays in the list with empty actions.
    const apps = connectedApps(context).map((app) => ({ ...app, actions: flowActionsOf(app.provider) }))
    return [...apps, ...(await connectedServers(context))].map((provider) => ({
      ...provider,
      actions: provider.actions.filter(({ name }) => contains(name, context.query.get('q'))),
    }))
  }),
  get<FlowTriggerProvider[]>('/flow-integration-triggers', async (context) => [
    ...connectedApps(context)
      .filter(({ provider }) => flowEvents[provider])
      .map(({ connection_id, label, ...app }) => ({
        ...app,
        triggers: flowEvents[app.provider]!,
        connections: [{ id: connection_id, connection_id, label }],
      })),
    ...(await connectedServers(context)).map(({ connection_id, actions, ...server }) => ({
      ...server,
      triggers: actions.map((tool) => ({ ...tool, id: tool.name })),
      connections: [{ id: connection_id, connection_id, label: server.provider_label }],
    })),
  ]),
]
