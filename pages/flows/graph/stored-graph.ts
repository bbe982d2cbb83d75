/** Graphs as they come from the backend and from agents, of any age, made into what the builder works with. */
import type {
  FlowActionSchema,
  FlowEdge,
  FlowGraph,
  FlowNode,
  FlowTriggerConfig,
  FlowTriggerType,
} from '@/core/flow-graph'
import { isFilledText, isRecord, type JsonRecord } from '@/core/json-record'
import { lookUp } from '@/core/look-up'
import { routerCases } from '../steps/kinds/router'
import { configOf, flowNodeTypeLabel } from '../steps/step-kinds'

const TRIGGER_TYPES: ReadonlySet<unknown> = new Set<FlowTriggerType>([
  'manual',
  'webhook',
  'integration',
  'recurring',
])

export const isFlowTriggerType = (value: unknown): value is FlowTriggerType => TRIGGER_TYPES.has(value)

/** Members that are records, with those of their own members that are texts. */
const TRIGGER_RECORDS: Readonly<Record<string, readonly string[]>> = {
  schedule: ['cron', 'timezone', 'project_id'],
  trigger_ref: ['provider', 'name'],
  filters: [],
}

const isTextOrNone = (value: unknown): boolean =>
  value === undefined || value === null || typeof value === 'string'

function isSoundMember([name, value]: [name: string, value: unknown]): boolean {
  if (name === 'cron') return false
  if (name === 'connection_id') return isTextOrNone(value)
  const texts = lookUp(TRIGGER_RECORDS, name)
  return !texts || (isRecord(value) && texts.every((text) => isTextOrNone(value[text])))
}

/**
 * A kind of trigger that this version knows, without the time table that once stood here, and without what has another
 * form than the trigger's settings read.
 */
export const soundTriggerConfig = (stored: JsonRecord): Record<string, unknown> => ({
  ...Object.fromEntries(Object.entries(stored).filter(isSoundMember)),
  type: isFlowTriggerType(stored.type) ? stored.type : 'manual',
})

const textOr = (value: unknown, otherwise: string): string => (typeof value === 'string' ? value : otherwise)

const soundRouterConfig = (config: JsonRecord) => ({
  value: textOr(config.value, ''),
  cases: routerCases(config).map(({ name, operator, operand }) => ({
    name: isFilledText(name) ? name : 'Branch',
    operator: operator ?? '==',
    operand: textOr(operand, ''),
  })),
})

function soundNode(stored: FlowNode): FlowNode {
  const node = { ...stored, name: textOr(stored.name, flowNodeTypeLabel(stored.type)) }
  if (node.type === 'ROUTER') return { ...node, config: soundRouterConfig(configOf(node)) }
  if (node.type === 'TRIGGER') return { ...node, config: soundTriggerConfig(configOf(node)) }
  return node
}

/** A step without an id can't be told from others, nor can an edge without ends: nothing could be done with them. */
const isNode = (value: unknown): value is FlowNode => isRecord(value) && typeof value.id === 'string'
const isEdge = (value: unknown): value is FlowEdge =>
  isRecord(value) && typeof value.from === 'string' && typeof value.to === 'string'

const listOf = <Kind>(value: unknown, isKind: (one: unknown) => one is Kind): Kind[] =>
  Array.isArray(value) ? value.filter(isKind) : []

/** What the graph's trigger step says starts it. */
const triggerOf = (nodes: readonly FlowNode[]): FlowGraph['trigger'] => {
  const type = nodes.find((node) => node.type === 'TRIGGER')?.config.type
  return { type: isFlowTriggerType(type) ? type : 'manual' }
}

export function normalizeFlowGraph(stored: unknown): FlowGraph {
  const graph: JsonRecord = isRecord(stored) ? stored : {}
  const nodes = listOf(graph.nodes, isNode).map(soundNode)
  return {
    nodes,
    edges: listOf(graph.edges, isEdge),
    trigger: triggerOf(nodes),
    action_schemas: isRecord(graph.action_schemas)
      ? (graph.action_schemas as Record<string, FlowActionSchema>)
      : {},
  }
}

const NEW_TRIGGER: FlowNode = {
  id: 'trigger_node',
  type: 'TRIGGER',
  name: 'Trigger',
  config: { type: 'manual' },
}

function ensureTriggerNode(stored: unknown): FlowGraph {
  const graph = normalizeFlowGraph(stored)
  if (graph.nodes.some(({ type }) => type === 'TRIGGER')) return graph
  const reached = new Set(graph.edges.map(({ to }) => to))
  const first = graph.nodes.find(({ id }) => !reached.has(id))
  return {
    ...graph,
    nodes: [NEW_TRIGGER, ...graph.nodes],
    edges: first ? [...graph.edges, { from: NEW_TRIGGER.id, to: first.id }] : graph.edges,
  }
}

/** The graph of a new flow. */
export const emptyFlowGraph = (): FlowGraph => ensureTriggerNode(undefined)

export const flowTriggerConfig = ({ nodes }: FlowGraph): FlowTriggerConfig | undefined =>
  nodes.find(({ type }) => type === 'TRIGGER')?.config

const hasSchemaProperties = (schema: unknown): boolean =>
  isRecord(schema) && isRecord(schema.properties) && Object.keys(schema.properties).length > 0

const renamed = (name: string, from: string): string => (name === from ? 'Router' : name)

function migratedNode(node: FlowNode): FlowNode {
  const config = configOf(node)
  switch (node.type) {
    case 'IF': {
      const { left, operator, right } = isRecord(config.condition) ? config.condition : {}
      return {
        ...node,
        type: 'ROUTER',
        name: renamed(node.name, 'If'),
        config: {
          value: left ?? '',
          cases: [{ name: 'Branch 1', operator: operator || '==', operand: right ?? '' }],
        },
      }
    }
    case 'SWITCH':
      return {
        ...node,
        type: 'ROUTER',
        name: renamed(node.name, 'Switch'),
        config: { value: config.value ?? '', cases: config.cases ?? [] },
      }
    case 'AI': {
      if (config.output_kind) return node
      const { output_mode: mode } = config
      const isStructured = mode === 'auto' || (mode === 'manual' && hasSchemaProperties(config.output_schema))
      return { ...node, config: { ...config, output_kind: isStructured ? 'structured' : 'text' } }
    }
    default:
      return node
  }
}

function migratedLabel(label: string | undefined): string {
  if (label === 'true') return 'Branch 1'
  return !label || label === 'false' ? 'default' : label
}

/** Writes the two branching steps of the past as routers, and says of each agent step what it hands on. */
function migrateLegacyRouters(stored: unknown): FlowGraph {
  const graph = normalizeFlowGraph(stored)
  const ifs = new Set(graph.nodes.filter(({ type }) => type === 'IF').map(({ id }) => id))
  return {
    ...graph,
    nodes: graph.nodes.map(migratedNode),
    edges: ifs.size
      ? graph.edges.map((edge) => (ifs.has(edge.from) ? { ...edge, label: migratedLabel(edge.label) } : edge))
      : graph.edges,
  }
}

/** What every graph goes through on its way into the builder. */
export const openGraph = (stored: unknown): FlowGraph => migrateLegacyRouters(ensureTriggerNode(stored))
