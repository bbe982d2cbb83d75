/** What the script of a step may be completed with, and what its references mean. */
import type { FlowGraph } from '@/core/flow-graph'
import type { FlowVariable } from './variable-catalog'
import {
  fillIndexLabels,
  flowNodeDisplayName,
  LOOP_WORDS,
  parseVariablePath,
  variableDisplayLabel,
} from './variable-path'

export interface CodeCompletion {
  name: string
  kind: 'Module' | 'Field' | 'Variable'
  /** Stands beside the name. */
  description?: string
  detail: string
  documentation: string
  /**
   * Set for step ids, whose documentation holds markup with the name escaped.
   */
  isMarkdown?: boolean
  /** More follows behind a dot. */
  leadsOn: boolean
  sortText: string
}

interface CodeCompletions {
  items: CodeCompletion[]
  /** How many characters before the caret they stand for. */
  replaced: number
}

interface Segment {
  name: string
  kind: string | undefined
  sample: string
  displayLabel: string
  hasChildren: boolean
}

/**
 * A prefix has to end with its dot, or `steps.a` would also take in `steps.ab`. A path equal to
 * the prefix is dropped, so `rest` is never empty, and a variable without a code path matches
 * nothing.
 */
const codePathsBelow = (variables: readonly FlowVariable[], prefix: string) =>
  variables.flatMap((variable) => {
    const path = variable.codePath ?? ''
    return path.startsWith(prefix) && path.length > prefix.length
      ? { variable, path, rest: path.slice(prefix.length) }
      : []
  })

/** The next names on the way, below what has been typed of the path. */
function childSegments(
  variables: readonly FlowVariable[],
  prefix: string,
  parent: string,
  typed: string,
): Segment[] {
  // Paths that share their next name become one segment. Below `steps.web.`, both `results.length`
  // and `results.0.title` end up in a single `results` that has children.
  const found = new Map<string, Segment>()
  for (const { variable, path, rest } of codePathsBelow(variables, parent ? `${prefix}${parent}.` : prefix)) {
    const [name = '', ...further] = rest.split('.')
    // Case doesn't count here: `T` finds `title`.
    if (!name || !name.toLowerCase().startsWith(typed.toLowerCase())) continue
    const hasChildren = further.length > 0
    const known = found.get(name)
    if (!known) {
      const kind = hasChildren ? (variable.kind === 'array' ? 'array' : 'object') : variable.kind
      found.set(name, { name, kind, sample: path, displayLabel: variable.displayLabel, hasChildren })
    } else if (hasChildren) {
      known.hasChildren = true
      // A name first met as a plain value becomes an object once something is found below it, but
      // an array stays an array.
      if (known.kind !== 'array') known.kind = 'object'
    } else if (!known.hasChildren && variable.kind) {
      // Between two variables that end at the same name, the later one wins if it has a kind. A
      // name with children keeps what it has.
      Object.assign(known, { kind: variable.kind, sample: path, displayLabel: variable.displayLabel })
    }
  }
  return [...found.values()].toSorted((one, other) => one.name.localeCompare(other.name))
}

function fieldCompletions(
  variables: readonly FlowVariable[],
  prefix: string,
  typedPath: string,
  description: string,
): CodeCompletions {
  const lastDot = typedPath.lastIndexOf('.')
  // Without a dot `lastDot` is -1, and slicing to -1 would leave all but the last letter as the
  // parent. For `results.0.T` the parent is `results.0` and the typed part `T`.
  const parent = typedPath.slice(0, Math.max(lastDot, 0))
  const typed = typedPath.slice(lastDot + 1)
  const items = childSegments(variables, prefix, parent, typed).map(
    ({ name, kind, sample, displayLabel, hasChildren }): CodeCompletion => ({
      name,
      kind: hasChildren ? 'Module' : 'Field',
      description,
      detail: kind ?? (hasChildren ? 'object' : 'field'),
      documentation: displayLabel || sample || name,
      leadsOn: hasChildren,
      sortText: `0_${name}`,
    }),
  )
  // Only the name behind the last dot is replaced, so the path before it stays as typed.
  return { items, replaced: typed.length }
}

const STEP_ID = /^steps\.([a-zA-Z_]\w*)/

function stepIdCompletions(variables: readonly FlowVariable[], typed: string): CodeCompletions {
  // Many variables belong to one step, so they are gathered by id. The first one met gives the
  // name.
  const steps = new Map<string, { id: string; name: string; hasFields: boolean }>()
  for (const { codePath = '', group } of variables) {
    const id = STEP_ID.exec(codePath)?.[1]
    if (!id) continue
    // `steps.web` alone has no fields, `steps.web.results` has. One variable with a field is
    // enough for the whole step.
    const hasFields = codePath.length > `steps.${id}`.length
    const step = steps.get(id) ?? { id, name: group || id, hasFields }
    steps.set(id, { ...step, hasFields: hasFields || step.hasFields })
  }
  const query = typed.toLowerCase()
  // The id has to begin with the query, but the name may hold it anywhere: `news` finds `web`
  // through "Find *news*". The order goes by name, with the id deciding between equal names.
  const items = [...steps.values()]
    .filter(({ id, name }) => id.toLowerCase().startsWith(query) || name.toLowerCase().includes(query))
    .toSorted((one, other) => one.name.localeCompare(other.name) || one.id.localeCompare(other.id))
    .map(({ id, name, hasFields }): CodeCompletion => ({
      name: id,
      kind: 'Variable',
      description: name,
      detail: name,
      documentation: `**${escapeMarkdown(name)}**\n\nNode id: \`${id}\`\n\nAccess fields with \`steps.${id}.…\``,
      isMarkdown: true,
      leadsOn: hasFields,
      sortText: `0_${name}_${id}`,
    }))
  return { items, replaced: typed.length }
}

/**
 * Backticks would end the template literals below, so the marked dot is put in from here.
 */
const DOT = '`.`'

function rootCompletions(variables: readonly FlowVariable[], typed: string): CodeCompletions {
  // The prefix includes the dot, so a bare `input` in the catalog doesn't make the name lead on.
  const leadsTo = (prefix: string) => codePathsBelow(variables, prefix).length > 0
  const root = (
    name: string,
    documentation: string,
    leadsOn: boolean,
    detail = 'object',
  ): CodeCompletion => ({
    name,
    kind: 'Variable',
    detail,
    documentation,
    leadsOn,
    sortText: `0_${name}`,
  })
  // Loop words are offered only if the catalog holds them under the loop's own node id.
  const loopWords = variables.filter(
    ({ nodeId, codePath = '' }) =>
      nodeId === '__loop__' && (LOOP_WORDS as readonly string[]).includes(codePath),
  )
  // `input` and `steps` are listed even when nothing lies below them, whereas `secrets` needs at
  // least one name.
  const items = [
    root('input', `Output of the previous step — type ${DOT} for fields`, leadsTo('input.')),
    root('steps', `All prior step outputs by node id — type ${DOT} for steps`, leadsTo('steps.')),
    ...(leadsTo('secrets.')
      ? [root('secrets', `Workspace secrets by name — type ${DOT} for names`, true)]
      : []),
    root('console', 'console.log / warn / error', false),
    ...loopWords.map(({ codePath = '', displayLabel, kind = 'any' }) =>
      root(codePath, displayLabel || codePath, false, kind),
    ),
  ]
  // Case counts for these names: `ste` finds `steps`, `Ste` finds nothing.
  return { items: items.filter(({ name }) => name.startsWith(typed)), replaced: typed.length }
}

const PREVIOUS_STEP = 'Input (previous step)'

/** A name begins there: it is neither the end of another one nor a member, though it may be spread. */
const START = String.raw`(?<![\w$]|(?<!\.\.)\.)`
/**
 * Needs the dot behind the id; until that is typed, the next pattern applies. Both end at the
 * caret, so what stands earlier in the line doesn't matter.
 */
const IN_STEP = new RegExp(String.raw`${START}steps\.([a-zA-Z_]\w*)\.([\w.]*)$`)
const AT_STEP = new RegExp(String.raw`${START}steps\.(\w*)$`)
const IN_INPUT = new RegExp(String.raw`${START}input\.([\w.]*)$`)
const IN_SECRETS = new RegExp(String.raw`${START}secrets\.(\w*)$`)
/**
 * The name may be empty, so an empty line or a blank before the caret offers every root name.
 * Behind `foo.` even the empty name is refused.
 */
const AT_NAME = new RegExp(String.raw`${START}(?:[a-zA-Z_]\w*)?$`)

/** For the text between the beginning of the line and the caret. */
export function codeCompletions(beforeCaret: string, variables: readonly FlowVariable[]): CodeCompletions {
  const inStep = IN_STEP.exec(beforeCaret)
  if (inStep) {
    const [, id = '', path = ''] = inStep
    // An id that the catalog doesn't know still gets here, and simply ends in an empty list.
    const name = variables.find(({ codePath = '' }) => STEP_ID.exec(codePath)?.[1] === id)?.group
    return fieldCompletions(variables, `steps.${id}.`, path, name || id)
  }
  const atStep = AT_STEP.exec(beforeCaret)
  if (atStep) return stepIdCompletions(variables, atStep[1]!)
  const inInput = IN_INPUT.exec(beforeCaret)
  if (inInput) return fieldCompletions(variables, 'input.', inInput[1]!, PREVIOUS_STEP)
  const inSecrets = IN_SECRETS.exec(beforeCaret)
  if (inSecrets) return fieldCompletions(variables, 'secrets.', inSecrets[1]!, 'Secrets')
  const typed = AT_NAME.exec(beforeCaret)?.[0]
  // An empty match differs from none: `''` offers all root names, `undefined` offers nothing.
  return typed === undefined ? { items: [], replaced: 0 } : rootCompletions(variables, typed)
}

/**
 * The closing word boundary keeps `inputs` from being read as `input`. `matchAll` throws without
 * the `g` flag, and works on a copy of the pattern, so this shared one keeps no position between
 * calls.
 */
const CODE_REFERENCE_PATTERN = new RegExp(String.raw`${START}(?:steps\.[a-zA-Z_]\w*|input)(?:\.\w+)*\b`, 'g')

/**
 * The path is the very text of the line, so its length also gives the end.
 */
interface CodeReference {
  path: string
  /** Counted from 0. */
  start: number
}

export const codeReferences = (line: string): CodeReference[] =>
  [...line.matchAll(CODE_REFERENCE_PATTERN)].map(({ 0: path, index }) => ({ path, start: index }))

/**
 * Words that mean something by themselves. The pattern above passes over a bare `steps` and the
 * loop words.
 */
const SINGLE_WORDS = new Set<string>(['input', 'steps', ...LOOP_WORDS])

/** The reference that a place of a line belongs to; `column` is counted from 0. */
export function codeReferenceAt(line: string, column: number): CodeReference | undefined {
  // The end is included, so a caret right behind the last letter still counts.
  const isAt = ({ path, start }: CodeReference) => start <= column && column <= start + path.length
  const words = [...line.matchAll(/\w+/g)].map(({ 0: path, index }) => ({ path, start: index }))
  // Whole references go first: on `web` in `steps.web.results` the answer is the full path. Single
  // words are tried only where no reference lies.
  return codeReferences(line).find(isAt) ?? words.find((word) => isAt(word) && SINGLE_WORDS.has(word.path))
}

/** Names are other people's words, and no markup. */
const escapeMarkdown = (text: string): string => text.replaceAll(/[\\`*_{}[\]()#+\-.!<>|&]/g, String.raw`\$&`)

/** Where a reference leads, in a paragraph of markdown. */
function describeSource(path: string, graph: FlowGraph): string[] {
  const ref = parseVariablePath(path)
  if (ref.kind === 'trigger') return ['Trigger input']
  if (ref.kind === 'input') return ['Previous step output']
  if (ref.kind !== 'steps') return []
  // The name is escaped but the id isn't, as a backslash within a code span would be shown.
  return [`Node: ${escapeMarkdown(flowNodeDisplayName(graph, ref.nodeId))} (\`${ref.nodeId}\`)`]
}

/** What a reference means, as paragraphs of markdown. */
export function describeCodeReference(
  path: string,
  variables: readonly FlowVariable[],
  graph: FlowGraph,
): string[] {
  const variable = variables.find(({ codePath }) => codePath === path)
  // Labels in the catalog hold `[n]` for a list index, and the path supplies the number:
  // `results.0.title` is titled `results[0].title`. A path that the catalog lacks gets its title
  // from the path itself.
  const title = fillIndexLabels(variable?.displayLabel ?? variableDisplayLabel(path, { graph }), path)
  return [
    `**${escapeMarkdown(title)}**`,
    ...describeSource(path, graph),
    `\`${path}\``,
    ...(variable?.kind ? [`Type: \`${variable.kind}\``] : []),
  ]
}
