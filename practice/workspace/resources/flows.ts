import type {
  FlowActionProvider,
  FlowRecord,
  FlowRun,
  TestStepResult,
  FlowTriggerProvider,
  FlowWebhookInfo,
} from '@/core/endpoints/flows'

import type { FlowGraph } from '@/core/flow-graph'

import { del, get, post, publicPost, put, Refusal, text } from '../http/call'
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
import { serviceOf, usableConnections } from '../integrations/integrations'
import { mcpServersOf } from '../integrations/mcp-servers'
import { flowActionsOf, flowEvents, handbookTools } from '../seed/flow-apps'
import { newId, stableId } from '../world'

/** Whoever turns a flow on sees it run. */
const FIRST_NEWS_MS = 20_000

function saveFlow(context: CallContext): FlowRecord {
  const { body, world } = context
  const flow = requireFlow(context)
  if (typeof body.trigger !== 'object' || body.trigger === null)
    throw new Refusal(400, 'The flow could not be saved.', { details: ['It has no graph.'] })
  changeFlow(world, flow, {
    display_name: text(body.display_name),
    trigger: body.trigger as FlowGraph,
    valid: body.valid === true,
  })
  return flowRecord(flow)
}

function requireRun(context: CallContext) {
  const run = requireFlow(context).runs.find(({ id }) => id === context.params.runId)
  if (!run) throw new Refusal(404, 'There is no such run.')
  return run
}

function newSecret({ headers }: CallContext, flow: StoredFlow): { url: string } {
  flow.webhookSecret = newId()
  return { url: `http://${headers.host}/api/webhooks/flows/${flow.webhookSecret}` }
}

/** The thread of the agent that builds this flow with the caller. */
function aiThread(context: CallContext) {
  const { world, companyId, userId } = context
  const flow = requireFlow(context)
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
  flow.threads.set(userId, thread.id)
  return threadRecord(thread)
}

/** Each connected app once, by the connection that the caller may use. */
function connectedApps(context: CallContext) {
  const byProvider = new Map(usableConnections(context).map((one) => [one.provider, one]))
  return [...byProvider.values()].map(({ provider, connection_id, label }) => ({
    provider,
    provider_label: serviceOf(provider)?.display_name ?? provider,
    logo_url: serviceOf(provider)?.logo ?? '',
    connection_id,
    label,
  }))
}

const connectedServers = (context: CallContext) =>
  mcpServersOf(context)
    .filter(({ enabled }) => enabled)
    .map(({ id, name }) => ({
      provider: `mcp-${name}`,
      provider_label: name,
      logo_url: '',
      connection_id: `mcp:${id}`,
    }))

const contains = (name: string, search: string | null): boolean =>
  name.replaceAll('_', ' ').includes((search ?? '').trim().toLowerCase())

/** Answers as the tool would, and refuses what might change something until the caller has agreed. */
function testStep(context: CallContext): TestStepResult {
  requireFlow(context)
  const { provider, name, input, confirmed, sample, poll } = context.body
  const tools = text(provider).startsWith('mcp-') ? handbookTools : flowActionsOf(text(provider))
  const tool = tools.find((one) => one.name === name)
  if (!tool) throw new Refusal(404, 'There is no such tool.')
  const isRead = /^(search|list|get|read|track)_/.test(tool.name)
  if (sample === undefined && !isRead && confirmed !== true)
    throw new Refusal(409, 'This tool may change something. Run it anyway?', { code: 'confirm_required' })
  const pages = [{ id: 'p1', title: 'Returns and exchanges' }]
  const data = tool.output_source === 'text' ? 'Two rows.' : { pages, asked: input }
  if (poll !== undefined) {
    return {
      output: { data: sample ?? data },
      trigger: {
        detected_records: 'pages',
        lists: ['pages'],
        fields: ['id', 'title'],
        suggested_id: ['id'],
        record_schema: { type: 'object', properties: { id: { type: 'string' }, title: { type: 'string' } } },
        text_only: tool.output_source === 'text',
        confirmed_read: isRead || confirmed === true,
      },
    }
  }
  return {
    output: sample ?? data,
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
    return { enabled: isWebhookOn, prefix: webhookSecret?.slice(-6) ?? null }
  }),
  put('/flows/:id/webhook', (context) => {
    const flow = requireFlow(context)
    if (!flow.webhookSecret) throw new Refusal(409, 'Generate a webhook secret first.')
    flow.isWebhookOn = context.body.enabled === true
  }),
  post<{ url: string }>('/flows/:id/webhook/secret', (context) => newSecret(context, requireFlow(context))),
  post<{ url: string }>('/flows/:id/webhook/rotate', (context) => newSecret(context, requireFlow(context))),
  del('/flows/:id/webhook/secret', (context) => {
    Object.assign(requireFlow(context), { webhookSecret: null, isWebhookOn: false })
  }),
  /** The address is all that a caller needs to know. */
  publicPost<{ run_id: string }>('/webhooks/flows/:secret', ({ world, params, body }) => {
    const flow = [...storedFlows(world).values()].find(
      ({ webhookSecret, isWebhookOn }) => isWebhookOn && webhookSecret === params.secret,
    )
    if (!flow) throw new Refusal(404, 'This address starts nothing.')
    return { run_id: startRun(world, flow, body).run.id }
  }),
  put('/flows/:id/trigger-subscription', (context) => {
    const flow = requireFlow(context)
    flow.isSubscribed = context.body.enabled === true
    flow.nextNewsAt = context.world.now().getTime() + FIRST_NEWS_MS
  }),

  get<FlowActionProvider[]>('/flow-integration-actions', (context) => {
    const found = <Tool extends { name: string }>(tools: Tool[]) =>
      tools.filter(({ name }) => contains(name, context.query.get('q')))
    return [
      ...connectedApps(context).map((app) => ({ ...app, actions: found(flowActionsOf(app.provider)) })),
      ...connectedServers(context).map((server) => ({ ...server, actions: found(handbookTools) })),
    ]
  }),
  get<FlowTriggerProvider[]>('/flow-integration-triggers', (context) => [
    ...connectedApps(context)
      .filter(({ provider }) => flowEvents[provider])
      .map(({ connection_id, label, ...app }) => ({
        ...app,
        triggers: flowEvents[app.provider]!,
        connections: [{ id: connection_id, connection_id, label }],
      })),
    ...connectedServers(context).map(({ connection_id, ...server }) => ({
      ...server,
      triggers: handbookTools.map(({ name, ...tool }) => ({ ...tool, id: name, name })),
      connections: [{ id: connection_id, connection_id, label: server.provider_label }],
    })),
  ]),
]
