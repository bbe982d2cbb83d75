/**
 * A flow in the parts that people change by themselves: its name, each setting of a step, and what follows a step. So
 * two who work on one flow keep what each has changed.
 */
import { deepEqual } from '@/core/deep-equal'
import type { FlowActionSchema, FlowEdge, FlowGraph, FlowNode } from '@/core/flow-graph'
import { ChangedElsewhere, joinChanges } from '@/core/shared-edit'
import { findNode, schemaOf } from '../graph/read-graph'
import { isTrigger } from '../steps/step-kinds'
import { triggerType } from '../steps/trigger-kinds'

export interface EditedFlow {
  displayName: string
  graph: FlowGraph
}

/** By paths: `["name"]`, `["step",id,"config",setting]`, `["next",id,branch]`. */
type Parts = Record<string, unknown>
type Path = [kind: 'name'] | [kind: 'next', id: string, branch: string] | [kind: 'step', ...path: string[]]

const keyOf = (...path: Path): string => JSON.stringify(path)
const pathOf = (key: string) => JSON.parse(key) as Path

/** A step that isn't in all versions is one part: half of it would be of no use. */
function partsOf({ displayName, graph }: EditedFlow, versions: readonly EditedFlow[]): Parts {
  const parts: Parts = { [keyOf('name')]: displayName }
  for (const node of graph.nodes) {
    const { id, config, ...members } = node
    const whole = { ...members, schema: schemaOf(graph, id) }
    if (versions.some((other) => !findNode(other.graph, id))) parts[keyOf('step', id)] = { ...whole, config }
    else {
      for (const [name, value] of Object.entries(whole)) parts[keyOf('step', id, name)] = value
      for (const [name, value] of Object.entries(config)) parts[keyOf('step', id, 'config', name)] = value
    }
  }
  for (const { from, to, label = '' } of graph.edges) {
    const key = keyOf('next', from, label)
    parts[key] = [...((parts[key] as string[] | undefined) ?? []), to]
  }
  return parts
}

function flowOf(parts: Parts): EditedFlow {
  const steps = new Map<string, Record<string, unknown> & { config: Record<string, unknown> }>()
  const edges: FlowEdge[] = []
  for (const [key, value] of Object.entries(parts)) {
    const [kind, id = '', name, setting] = pathOf(key)
    if (kind === 'next')
      edges.push(...(value as string[]).map((to) => ({ from: id, to, ...(name && { label: name }) })))
    if (kind !== 'step') continue
    const step = steps.get(id) ?? { config: {} }
    steps.set(id, step)
    if (name === undefined) Object.assign(step, value)
    else if (setting === undefined) step[name] = value
    else step.config[setting] = value
  }
  const nodes: FlowNode[] = []
  const schemas: Record<string, FlowActionSchema> = {}
  for (const [id, { schema, ...step }] of steps) {
    nodes.push({ ...step, id } as unknown as FlowNode)
    if (schema) schemas[id] = schema as FlowActionSchema
  }
  return {
    displayName: String(parts[keyOf('name')]),
    graph: {
      nodes,
      // Somebody may have taken away the step that it led to.
      edges: edges.filter(({ from, to }) => steps.has(from) && steps.has(to)),
      trigger: { type: triggerType(nodes.find(isTrigger)?.config.type) },
      action_schemas: schemas,
    },
  }
}

/** The same, with some of its parts as another version has them. */
function withPartsOf(other: Parts, parts: Parts, keys: readonly string[]): Parts {
  const changed = { ...parts }
  for (const key of keys) {
    if (key in other) changed[key] = other[key]
    else delete changed[key]
  }
  return changed
}

/** What a flow that somebody edits was made from. */
export interface FlowOrigin {
  base: EditedFlow
  /** How the service had that when it was last read. It may write things in its own way. */
  known: EditedFlow
  /** What it had before it was last saved here. How it writes what the save has changed shows with the next reading. */
  before: EditedFlow
  /** What a save may have left there, though its answer got lost: nobody else has written that. */
  sent: EditedFlow
}

export const originOf = (flow: EditedFlow, before = flow): FlowOrigin => ({
  base: flow,
  known: flow,
  before,
  sent: flow,
})

/** `theirs` has the words of the base wherever nobody else has changed them. */
function partsOfAll(origin: FlowOrigin, mine: EditedFlow, latest: EditedFlow) {
  const versions = [origin.base, origin.known, origin.before, origin.sent, mine, latest]
  const parts = (flow: EditedFlow) => partsOf(flow, versions)
  const base = parts(origin.base)
  const known = parts(origin.known)
  const before = parts(origin.before)
  const sent = parts(origin.sent)
  const told = parts(latest)
  const isUnchanged = (key: string) =>
    !deepEqual(before[key], known[key]) || [known, sent].some((own) => deepEqual(told[key], own[key]))
  const unchanged = Object.keys({ ...base, ...known, ...told }).filter(isUnchanged)
  return { base, mine: parts(mine), theirs: withPartsOf(base, told, unchanged) }
}

interface JoinedFlow {
  /** What others have made of it, with one's own changes on top. */
  joined: EditedFlow
  /** What these changes were made from now. */
  origin: FlowOrigin
}

/** The same flow with the user's decision on one part: nobody else counts as having changed it. */
export function decideOn(
  { part, latest }: FlowConflict,
  isMineKept: boolean,
  origin: FlowOrigin,
  mine: EditedFlow,
): JoinedFlow {
  const parts = partsOfAll(origin, mine, latest)
  const withTheirs = (own: Parts) => flowOf(withPartsOf(parts.theirs, own, [part]))
  return {
    joined: isMineKept ? mine : withTheirs(parts.mine),
    origin: { ...origin, base: withTheirs(parts.base) },
  }
}

function describePart(key: string, flows: readonly EditedFlow[]) {
  const nameOf = (id: string) =>
    flows.map(({ graph }) => findNode(graph, id)?.name).find((name) => name?.trim()) ?? id
  const [kind, id = '', name, setting] = pathOf(key)
  const textOf = (value: unknown): string | null => {
    if (value === undefined) return null
    if (kind === 'next') return (value as string[]).map(nameOf).join(', ')
    return typeof value === 'string' ? value : JSON.stringify(value, null, 2)
  }
  const step = `“${nameOf(id)}”`
  const names = {
    name: 'the name of the flow',
    next: name ? `what follows ${step} by “${name}”` : `what follows ${step}`,
    step: name === undefined ? `the step ${step}` : `“${setting ?? name}” of ${step}`,
  }
  return { what: names[kind], textOf }
}

/** A part that both have changed, the first of several: the user decides on it. */
export class FlowConflict extends ChangedElsewhere {
  /** As in "the name of the flow". */
  readonly what: string
  readonly mine: string | null
  readonly theirs: string | null

  constructor(
    readonly part: string,
    versions: Record<'mine' | 'theirs', Parts>,
    mine: EditedFlow,
    /** The service's version. */
    readonly latest: EditedFlow,
  ) {
    super([part])
    const { what, textOf } = describePart(part, [mine, latest])
    this.what = what
    this.mine = textOf(versions.mine[part])
    this.theirs = textOf(versions.theirs[part])
  }
}

/** Throws a `FlowConflict` where both have changed the same part. */
export function joinFlows(origin: FlowOrigin, mine: EditedFlow, theirs: EditedFlow): JoinedFlow {
  if (deepEqual(theirs, origin.known))
    return { joined: mine, origin: { ...originOf(theirs), base: origin.base } }
  const parts = partsOfAll(origin, mine, theirs)
  try {
    const joined = joinChanges(parts.base, parts.mine, parts.theirs)
    return {
      joined: deepEqual(joined, parts.mine) ? mine : flowOf(joined),
      origin: { ...originOf(theirs), base: flowOf(parts.theirs) },
    }
  } catch (thrown) {
    throw thrown instanceof ChangedElsewhere
      ? new FlowConflict(thrown.members[0]!, parts, mine, theirs)
      : thrown
  }
}

/** Takes one change back, and nothing that was changed by itself since. What returns stands where it was. */
export function takeBack(change: Record<'before' | 'after', EditedFlow>, latest: EditedFlow): EditedFlow {
  const versions = [change.before, change.after, latest]
  const before = partsOf(change.before, versions)
  const after = partsOf(change.after, versions)
  const now = partsOf(latest, versions)
  const untouched = Object.keys({ ...before, ...now }).filter((key) => deepEqual(before[key], after[key]))
  return flowOf(withPartsOf(now, before, untouched))
}
