/** All values that the settings of one step may refer to. */
import type { FlowActionProvider } from '@/core/endpoints/flows'
import type { FlowGraph, FlowNode } from '@/core/flow-graph'
import { groupBy } from '@/core/group-by'
import { textValue } from '@/core/json-record'
import {
  actionRefOf,
  directPredecessorIds,
  edgesBefore,
  findNode,
  schemaOf,
  upstreamNodeIds,
} from '../graph/read-graph'
import { schemaFieldPaths } from '../graph/schema-fields'
import { loopStep } from '../steps/kinds/loop'
import { isTrigger, outputSchemaOf, stepKind } from '../steps/step-kinds'
import { ENTIRE_VALUE, LOOP_WORDS, variableCodePath, variableDisplayLabel } from './variable-path'

export interface FlowVariable {
  /** What stands between the braces. */
  path: string
  label: string
  /** The title under which it is listed. */
  group: string
  kind?: string | undefined
  /** The step that hands it on, "trigger", or what stands for another source. */
  nodeId: string
  nodeType?: string | undefined
  /** How scripts write it; none of what they can't reach. */
  codePath?: string | undefined
  /** The whole name in one line. */
  displayLabel: string
}

type ConnectedActions = readonly FlowActionProvider[] | undefined

/** What a step hands on; nothing where that isn't known. */
function nodeOutputSchema(node: FlowNode, graph: FlowGraph, connectedActions: ConnectedActions): unknown {
  // The schema kept in the graph for this step wins; the one listed with the connected app's
  // action is the fallback. While the connected actions aren't loaded, app is undefined and just
  // the graph's own schema counts.
  const { provider, name } = actionRefOf(node)
  const app = connectedActions?.find((app) => app.provider === provider)
  const listed = app?.actions?.find((action) => action.name === name)
  return outputSchemaOf(node, schemaOf(graph, node.id)?.output_schema ?? listed?.output_schema)
}

/**
 * A variable before its labels are filled in, so displayLabel may still be left out.
 */
type Entry = Omit<FlowVariable, 'displayLabel'> & { displayLabel?: string }

/**
 * Fills in whatever the entry leaves open. It uses || rather than ??, so an empty text is replaced
 * as well. codePath stays undefined for "store." paths and utilities, as variableCodePath gives
 * none for them. Without a graph, a step could be named by nothing but its id or group.
 */
const withVariableLabels = (entry: Entry, graph?: FlowGraph): FlowVariable => ({
  ...entry,
  codePath: entry.codePath || variableCodePath(entry.path),
  displayLabel: entry.displayLabel || variableDisplayLabel(entry.path, { graph, group: entry.group }),
})

/** One for each field of the schema, or one for the whole value. */
function schemaVariables(
  schema: unknown,
  basePath: string,
  source: Pick<FlowVariable, 'group' | 'nodeId' | 'nodeType'>,
  graph: FlowGraph,
): FlowVariable[] {
  const fields = schemaFieldPaths(schema)
  // The list is therefore never empty: a step with an unknown output still offers
  // "steps.n1.output" as "(entire value)". stepVariables and groupVariables count on this first
  // entry for the title.
  if (fields.length === 0)
    return [withVariableLabels({ ...source, path: basePath, label: ENTIRE_VALUE, kind: 'object' }, graph)]
  // The field's own path is relative, so it is taken out and put below the base: "rows.0.sum"
  // under "steps.n1.output" becomes "steps.n1.output.rows.0.sum".
  return fields.map(({ path, ...field }) =>
    withVariableLabels({ ...source, ...field, path: `${basePath}.${path}` }, graph),
  )
}

/**
 * Built once when the module loads, and the same objects go into every catalogue, so they must not
 * be changed. As the group equals the source name "Utilities", variableDisplayLabel leaves it out
 * and the display label is the bare path, such as "now.iso()".
 */
const UTILITY_VARIABLES: FlowVariable[] = (
  [
    ['now', 'Now (RFC3339)', 'string'],
    ['now.iso()', 'Now ISO', 'string'],
    ['now.date()', 'Today (YYYY-MM-DD)', 'string'],
    ['now.time()', 'Time (HH:mm:ss)', 'string'],
    ['now.datetime()', 'Date + time', 'string'],
    ['now.unix()', 'Unix seconds', 'number'],
    ['now.unix_ms()', 'Unix milliseconds', 'number'],
    ['now.add(1h).iso()', 'Now + 1 hour', 'string'],
    ['now.add(1d).date()', 'Tomorrow', 'string'],
    ['now.sub(1d).date()', 'Yesterday', 'string'],
    ['now.format("YYYY-MM-DD HH:mm")', 'Custom format', 'string'],
    ['uuid', 'UUID', 'string'],
    ['random.hex(16)', 'Random hex (16)', 'string'],
    ['random.int(1,100)', 'Random int (1–100)', 'number'],
    ['run.id', 'Run ID', 'string'],
    ['flow.id', 'Flow ID', 'string'],
  ] as const
).map(([path, label, kind]) =>
  withVariableLabels({ path, label, kind, group: 'Utilities', nodeId: '__utils__', nodeType: 'UTILITIES' }),
)

/**
 * Letters, digits and underscores alone: "total" passes, while a key with braces, dots or spaces
 * does not.
 */
const STORE_KEY = /^\w+$/

/** What a Store step keeps under its key. A key that is only known when the flow runs gives none. */
function storeVariable({ id, type, config }: FlowNode, graph: FlowGraph): FlowVariable[] {
  // Kinds without a storeKey function give undefined here and so offer no stored value.
  const key = stepKind(type).storeKey?.(config)
  if (!key || !STORE_KEY.test(key)) return []
  const source = { nodeId: id, nodeType: type, group: 'Store' }
  return [withVariableLabels({ ...source, path: `store.${key}`, label: key, kind: 'string' }, graph)]
}

type VariablesOf = (node: FlowNode, graph: FlowGraph, connectedActions: ConnectedActions) => FlowVariable[]

/** A step is never changed in place: while somebody types in one, all others keep what they offer. */
function remembering(variablesOf: VariablesOf): VariablesOf {
  // Keyed by the node object, so an edited step, being a new object, misses and is worked out
  // afresh, and entries of dropped nodes can be collected.
  const known = new WeakMap<FlowNode, { sources: unknown[]; variables: FlowVariable[] }>()
  return (node, graph, connectedActions) => {
    // Besides the node, these two are all that is compared, and by identity. The wrapped function
    // must not depend on anything else that can change, or an outdated list would come back. A
    // caller that builds a new connectedActions array each time gets no reuse.
    const sources = [schemaOf(graph, node.id), connectedActions]
    const before = known.get(node)
    // The remembered array itself is handed out, so callers must treat it as read-only.
    if (before?.sources.every((source, place) => source === sources[place])) return before.variables
    const variables = variablesOf(node, graph, connectedActions)
    known.set(node, { sources, variables })
    return variables
  }
}

/**
 * Offers the fields of a step's output, then its stored value. A kind without an outputSchema
 * offers nothing at all, not even a stored value.
 */
const stepVariables = remembering((node, graph, connectedActions) => {
  const kind = stepKind(node.type)
  if (!kind.outputSchema) return []
  // Paths call the trigger by a fixed word, whatever its id: a trigger with the id "start" gives
  // "trigger.input.email", not "steps.start.output.email".
  const [nodeId, basePath] = isTrigger(node)
    ? ['trigger', 'trigger.input']
    : [node.id, `steps.${node.id}.output`]
  // A step's own name comes first. An unnamed step with an action gets an empty group, which makes
  // variableChipLabel fall back to the step's id; other unnamed steps take the name of their kind.
  const source = {
    group: textValue(node.name) ?? (actionRefOf(node).name ? '' : kind.name),
    nodeId,
    nodeType: node.type,
  }
  // The order matters: both parts share the node id and so land in one group, whose title is taken
  // from its first entry. Were the stored value first, the step would be listed as "Store".
  return [
    ...schemaVariables(nodeOutputSchema(node, graph, connectedActions), basePath, source, graph),
    ...storeVariable(node, graph),
  ]
})

/**
 * Needs a key for each of LOOP_WORDS, as loopVariables looks the kind up by word.
 */
const LOOP_KINDS = { item: 'any', index: 'integer', items: 'array', items_count: 'integer' }

const loopVariables = (): FlowVariable[] =>
  LOOP_WORDS.map((word) =>
    withVariableLabels({
      path: word,
      label: word,
      group: 'Loop',
      kind: LOOP_KINDS[word],
      nodeId: '__loop__',
      nodeType: loopStep.type,
    }),
  )

const PREVIOUS_STEP = { group: 'Input (previous step)', nodeId: '__input__' }

/**
 * Doesn't depend on the graph, so one object serves all catalogues. Its display label becomes
 * "Input (previous step)".
 */
const wholeInput = withVariableLabels({
  ...PREVIOUS_STEP,
  path: 'input',
  label: ENTIRE_VALUE,
  kind: 'object',
})

/**
 * Has a memory of its own, apart from that of stepVariables, though both are keyed by the same
 * nodes. Without known fields it gives an empty list, since wholeInput already covers the whole
 * value.
 */
const inputVariables = remembering((previous, graph, connectedActions) =>
  schemaFieldPaths(nodeOutputSchema(previous, graph, connectedActions)).map(({ path, ...field }) =>
    withVariableLabels({
      ...PREVIOUS_STEP,
      ...field,
      path: `input.${path}`,
      displayLabel: `Input › ${field.label}`,
    }),
  ),
)

/**
 * Takes the name alone; the secret's value never enters the catalogue. "TOKEN" gives the path
 * "secrets.TOKEN" and the label "Secrets › TOKEN".
 */
const secretVariable = (name: string): FlowVariable =>
  withVariableLabels({
    path: `secrets.${name}`,
    label: name,
    group: 'Secrets',
    kind: 'string',
    nodeId: '__secrets__',
    nodeType: '__secrets__',
  })

/** Whether a loop runs the step again and again. */
const isInLoopBody = (graph: FlowGraph, id: string): boolean =>
  edgesBefore(graph, id).some(({ from, label }) => {
    // A loop can have several exits, and just the edge labelled with its repeats value leads into
    // the body. The check for undefined keeps an unlabelled edge from an ordinary step from
    // counting as a match.
    const { repeats } = stepKind(findNode(graph, from)?.type ?? '')
    return repeats !== undefined && label === repeats
  })

interface CatalogOptions {
  includeBuiltins?: boolean
  /**
   * Covers both the whole input and its fields.
   */
  includeInput?: boolean
  secretNames?: readonly string[]
}

/**
 * Gathers what the step nodeId may refer to. The order of the parts is kept by groupVariables, and
 * it also decides between equal scores in rankVariableSuggestions.
 */
export function buildVariableCatalog(
  graph: FlowGraph,
  nodeId: string,
  connectedActions: ConnectedActions,
  { includeBuiltins = true, includeInput = true, secretNames = [] }: CatalogOptions = {},
): FlowVariable[] {
  const nodes = new Map(graph.nodes.map((node) => [node.id, node]))
  // With several predecessors, the first one describes the fields of "input". With none, the whole
  // input is still offered, but no fields.
  const previous = nodes.get(directPredecessorIds(graph, nodeId)[0] ?? '')
  return [
    ...(includeBuiltins ? UTILITY_VARIABLES : []),
    ...upstreamNodeIds(graph, nodeId).flatMap((id) => {
      const node = nodes.get(id)
      return node ? stepVariables(node, graph, connectedActions) : []
    }),
    ...(isInLoopBody(graph, nodeId) ? loopVariables() : []),
    ...(includeInput ? [wholeInput] : []),
    ...(includeInput && previous ? inputVariables(previous, graph, connectedActions) : []),
    ...secretNames.map(secretVariable),
  ]
}

/**
 * Holds at least one option, which groupVariables and the picker's Enter key rely on when they
 * read the first without a check.
 */
export interface VariableGroup {
  /**
   * The nodeId of its variables, so two steps of the same name stay apart.
   */
  key: string
  title: string
  nodeType: string | undefined
  options: FlowVariable[]
}

/** By the step that hands them on, in the order in which they come. */
export const groupVariables = (variables: readonly FlowVariable[]): VariableGroup[] =>
  [...groupBy(variables, ({ nodeId }) => nodeId)].map(([key, options]) => ({
    key,
    title: options[0]!.group,
    nodeType: options[0]!.nodeType,
    options,
  }))

/** How well a variable fits what somebody has typed in lower case; undefined for not at all. */
function scoreVariableMatch(variable: FlowVariable, query: string): number | undefined {
  // The checks run from the best fit down and the first that holds decides. For "now", the label
  // "Now ISO" scores 100; "hex" scores 80 in "Random hex (16)"; "util" reaches 40 through the
  // group "Utilities".
  const label = variable.label.toLowerCase()
  if (label.startsWith(query)) return 100
  if (label.includes(query)) return 80
  if (variable.displayLabel.toLowerCase().includes(query)) return 70
  if (variable.path.toLowerCase().includes(query)) return 60
  if (variable.group.toLowerCase().includes(query)) return 40
  // The kind must fit exactly: "string" finds all texts with 20, while "str" finds none by their
  // kind.
  return variable.kind?.toLowerCase() === query ? 20 : undefined
}

export interface VariableSuggestion {
  variable: FlowVariable
  /** Where the query stands in the label. */
  match?: readonly [start: number, end: number] | undefined
}

/**
 * A blank query keeps the catalogue's order and marks no match; otherwise the best fits come
 * first. The limit is applied after sorting, so a good fit late in the list isn't lost.
 */
export function rankVariableSuggestions(
  variables: readonly FlowVariable[],
  typed: string,
  limit = 50,
): VariableSuggestion[] {
  const query = typed.trim().toLowerCase()
  if (!query) return variables.slice(0, limit).map((variable) => ({ variable }))
  return variables
    .flatMap((variable) => {
      // Builds a new array, so the sort below leaves the caller's list alone. That sort is stable:
      // equal scores stay in catalogue order.
      const score = scoreVariableMatch(variable, query)
      return score === undefined ? [] : { variable, score }
    })
    .sort((one, other) => other.score - one.score)
    .slice(0, limit)
    .map(({ variable }) => {
      // A variable may have been found by its path or group instead, and then there is nothing to
      // mark in the label. "iso" in "Now ISO" gives [4, 7], the end being exclusive.
      const start = variable.label.toLowerCase().indexOf(query)
      return { variable, match: start === -1 ? undefined : [start, start + query.length] }
    })
}
