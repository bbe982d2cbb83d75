/** Graphs as they come from the backend and from agents, of any age, made into what the builder works with. */
import type { FlowActionSchema, FlowEdge, FlowGraph, FlowNode, FlowTriggerConfig } from '@/core/flow-graph'
import { isRecord, type JsonRecord } from '@/core/json-record'
import { triggerStep } from '../steps/kinds/trigger'
import { isTrigger, stepKind } from '../steps/step-kinds'
import { soundTriggerConfig, triggerType } from '../steps/trigger-kinds'

function soundNode({ name, config, ...node }: FlowNode): FlowNode {
  const kind = stepKind(node.type)
  const settings = isRecord(config) ? config : {}
  return {
    ...node,
    name: typeof name === 'string' ? name : kind.name,
    config: kind.sound?.(settings) ?? settings,
  }
}

/** A step without an id can't be told from others, nor can an edge without ends: nothing could be done with them. */
const isNode = (value: unknown): value is FlowNode => isRecord(value) && typeof value.id === 'string'
const isEdge = (value: unknown): value is FlowEdge =>
  isRecord(value) && typeof value.from === 'string' && typeof value.to === 'string'

const listOf = <Kind>(value: unknown, isKind: (one: unknown) => one is Kind): Kind[] =>
  Array.isArray(value) ? value.filter(isKind) : []

export function normalizeFlowGraph(stored: unknown): FlowGraph {
  const graph: JsonRecord = isRecord(stored) ? stored : {}
  const nodes = listOf(graph.nodes, isNode).map(soundNode)
  return {
    nodes,
    edges: listOf(graph.edges, isEdge),
    trigger: { type: triggerType(nodes.find(isTrigger)?.config.type) },
    action_schemas: isRecord(graph.action_schemas)
      ? (graph.action_schemas as Record<string, FlowActionSchema>)
      : {},
  }
}

const NEW_TRIGGER: FlowNode = {
  id: 'trigger_node',
  type: triggerStep.type,
  name: triggerStep.name,
  config: soundTriggerConfig({}),
}

function ensureTriggerNode(stored: unknown): FlowGraph {
  const graph = normalizeFlowGraph(stored)
  if (graph.nodes.some(isTrigger)) return graph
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
  nodes.find(isTrigger)?.config

/** Writes steps of the past, with the edges that leave them, as they are written now. */
function renewSteps(graph: FlowGraph): FlowGraph {
  const renewals = new Map(graph.nodes.map(({ id, type }) => [id, stepKind(type).renewed]))
  return {
    ...graph,
    nodes: graph.nodes.map((node) => renewals.get(node.id)?.node(node) ?? node),
    edges: graph.edges.map((edge) => {
      const label = renewals.get(edge.from)?.label
      return label ? { ...edge, label: label(edge.label) } : edge
    }),
  }
}

/** What every graph goes through on its way into the builder. */
export const openGraph = (stored: unknown): FlowGraph => renewSteps(ensureTriggerNode(stored))
