/** How the places of values are written, "steps.search.output.results.0.title", and what people read instead. */
import type { FlowGraph } from '@/core/flow-graph'
import { textValue } from '@/core/json-record'
import { indexPlaceholderLabel, isIndex } from '../graph/schema-fields'
import { isTrigger } from '../steps/step-kinds'
import { splitVariableExpression } from './date-transform'
import { splitTemplate } from './template-text'

export const LOOP_WORDS = ['item', 'index', 'items', 'items_count'] as const

type VariableRef =
  | { kind: 'steps'; nodeId: string; fieldPath: string }
  | { kind: 'trigger' | 'input'; fieldPath: string }
  | { kind: 'loop'; name: string; fieldPath: string }
  | { kind: 'store'; key: string }
  | { kind: 'secret'; name: string }
  | { kind: 'builtin' | 'unknown'; path: string }

/** What follows the head and a dot: nothing for the head alone, undefined for another path. */
const below = (path: string, head: string): string | undefined =>
  path === head ? '' : path.startsWith(`${head}.`) ? path.slice(head.length + 1) : undefined

const STEP = /^steps\.([a-zA-Z_]\w*)(?:\.(.*))?$/s
const UTILITY = /^(?:now|uuid)$|^(?:now|random|run|flow)\./

export function parseVariablePath(text: string): VariableRef {
  const path = text.trim()
  const input = below(path, 'input')
  if (input !== undefined) return { kind: 'input', fieldPath: input }
  const trigger =
    below(path, 'trigger.input') ??
    below(path, 'steps.trigger.input') ??
    (path === 'steps.trigger' ? '' : undefined)
  if (trigger !== undefined) return { kind: 'trigger', fieldPath: trigger }
  if (path.startsWith('store.')) return { kind: 'store', key: path.slice(6) }
  if (path.startsWith('secrets.')) return { kind: 'secret', name: path.slice(8) }
  const step = STEP.exec(path)
  if (step) {
    const [, nodeId = '', rest = ''] = step
    return { kind: 'steps', nodeId, fieldPath: below(rest, 'output') ?? rest }
  }
  const word = path.split('.', 1)[0]!
  if ((LOOP_WORDS as readonly string[]).includes(word))
    return { kind: 'loop', name: word, fieldPath: below(path, word)! }
  return { kind: UTILITY.test(path) ? 'builtin' : 'unknown', path }
}

const joinPath = (...parts: string[]): string => parts.filter(Boolean).join('.')

/** The same value as scripts write it; none of what they can't reach. */
export function variableCodePath(path: string): string | undefined {
  const ref = parseVariablePath(path)
  switch (ref.kind) {
    case 'steps':
      return joinPath('steps', ref.nodeId, ref.fieldPath)
    case 'trigger':
      return joinPath('steps.trigger.input', ref.fieldPath)
    case 'input':
      return joinPath('input', ref.fieldPath)
    case 'loop':
      return joinPath(ref.name, ref.fieldPath)
    case 'secret':
      return `secrets.${ref.name}`
    default:
      return undefined
  }
}

export const ENTIRE_VALUE = '(entire value)'

const fieldPathLabel = (fieldPath: string): string =>
  fieldPath ? indexPlaceholderLabel(fieldPath) : ENTIRE_VALUE

interface IndexSegment {
  /** Among the segments of the path. */
  position: number
  value: number
  /** The list that it counts in. */
  label: string
}

export const indexSegments = (path: string): IndexSegment[] =>
  path
    .split('.')
    .flatMap((segment, position, segments) =>
      isIndex(segment) ? { position, value: Number(segment), label: segments[position - 1] ?? 'item' } : [],
    )

/** Puts the path's own indices in place of each "[n]". */
export function fillIndexLabels(label: string, path: string): string {
  const values = indexSegments(path).values()
  return label.replaceAll('[n]', (placeholder) => {
    const next = values.next()
    return next.done ? placeholder : `[${next.value.value}]`
  })
}

export function setIndexSegment(path: string, position: number, index: number): string {
  const segments = path.split('.')
  if (!isIndex(segments[position] ?? '')) return path
  const whole = Number.isFinite(index) ? Math.max(0, Math.trunc(index)) : 0
  return segments.with(position, whole.toFixed()).join('.')
}

/** What a step is called in labels. The trigger also goes by the word that paths use for it. */
export function flowNodeDisplayName(graph: FlowGraph | undefined, id: string): string {
  if (!graph) return id
  const node = graph.nodes.find((node) => (id === 'trigger' ? isTrigger(node) : node.id === id))
  return textValue(node?.name) ?? (id === 'trigger' ? 'Trigger' : id)
}

interface LabelOptions {
  graph?: FlowGraph | undefined
  /** The name of the step, where the caller knows it. */
  group?: string | undefined
}

/** Both parts of what a chip shows. */
interface VariableLabel {
  primary: string
  /** Where the value comes from. */
  secondary?: string
}

const SEPARATOR = ' › '

export function variableChipLabel(path: string, { graph, group }: LabelOptions = {}): VariableLabel {
  const ref = parseVariablePath(path)
  switch (ref.kind) {
    case 'steps': {
      const secondary = group || flowNodeDisplayName(graph, ref.nodeId)
      return ref.fieldPath ? { primary: fieldPathLabel(ref.fieldPath), secondary } : { primary: secondary }
    }
    case 'trigger':
      return {
        primary: ref.fieldPath ? fieldPathLabel(ref.fieldPath) : 'input',
        secondary: group || flowNodeDisplayName(graph, 'trigger'),
      }
    case 'input':
      return ref.fieldPath
        ? { primary: fieldPathLabel(ref.fieldPath), secondary: 'Input' }
        : { primary: 'input', secondary: 'Previous step' }
    case 'loop':
      return {
        primary: joinPath(ref.name, ref.fieldPath && fieldPathLabel(ref.fieldPath)),
        secondary: 'Loop',
      }
    case 'store':
      return { primary: ref.key, secondary: 'Store' }
    case 'secret':
      return { primary: ref.name, secondary: 'Secrets' }
    case 'builtin':
      return { primary: ref.path, secondary: 'Utilities' }
    default:
      return { primary: path }
  }
}

/** A template to be read: names stand in place of references. */
export const templateInWords = (template: string, graph: FlowGraph): string =>
  splitTemplate(template)
    .map((segment) => {
      if ('text' in segment) return segment.text
      const { path } = splitVariableExpression(segment.expression)
      return fillIndexLabels(variableChipLabel(path, { graph }).primary, path)
    })
    .join('')

/** The whole name in one line, for tooltips and explanations. */
export function variableDisplayLabel(path: string, options: LabelOptions = {}): string {
  const { kind } = parseVariablePath(path)
  const { primary, secondary } = variableChipLabel(path, options)
  if (kind === 'input' && secondary !== 'Input') return 'Input (previous step)'
  if (kind === 'builtin' && options.group === secondary) return primary
  return secondary === undefined ? primary : secondary + SEPARATOR + primary
}
