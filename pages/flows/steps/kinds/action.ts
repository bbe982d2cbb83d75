/*
 * Describes the step that calls a tool of a connected app, and above all checks it. checkAction
 * first needs a provider and an action name; without them it stops at that one problem. Then it
 * gathers what is wrong with an MCP tool and which required inputs are missing. The problems are
 * texts for the user, and an empty list means the step may run.
 */
import { Puzzle } from 'lucide-react'
import type { FlowGraph } from '@/core/flow-graph'
import { isFilledText, isRecord, type JsonRecord } from '@/core/json-record'
import { actionRefOf, schemaOf } from '../../graph/read-graph'
import { isMcpProvider } from '../mcp-provider'
import { type CheckedStep, inputUsesVariables, isBlank, type StepKind } from '../step-kind'

/** What a tool may carry out as it stands: data of a run must not get in there. */
const CARRIED_OUT = ['command', 'code', 'script']

/**
 * Keyed by the config object itself: an edit that makes a new object gets a new text, and the
 * entry of the old one can be collected with it.
 */
const textOfConfig = new WeakMap<object, string>()

/** A config is never changed in place, so its text is written once. */
function asText(config: Record<string, unknown> | undefined): string {
  if (!config) return ''
  const text = textOfConfig.get(config) ?? JSON.stringify(config)
  textOfConfig.set(config, text)
  return text
}

/**
 * For the id "a" it looks for "steps.a.output.data" in the configs of the graph. The id is
 * escaped, so its signs match literally, and the word boundary keeps "steps.a.output.database"
 * from counting. The plain search comes first and spares most texts the pattern.
 */
function isDataRead({ nodes }: FlowGraph, id: string): boolean {
  const path = `steps.${id}.output.data`
  const reference = new RegExp(String.raw`${path.replaceAll(/[\\^$.*+?()[\]{}|]/g, String.raw`\$&`)}\b`)
  return nodes.some(({ config }) => {
    const text = asText(config)
    return text.includes(path) && reference.test(text)
  })
}

/** What only tools of an MCP server must fulfil. */
function validateMcpToolNode({
  node,
  config,
  graph,
}: Omit<CheckedStep, 'findAction' | 'hasBranch'>): string[] {
  // Without a connection the other checks are left out.
  if (isBlank(config.connection_id))
    return ['Choose a connection — pick this tool again from the connected app']
  const schema = schemaOf(graph, node.id)
  const input = isRecord(config.input) ? config.input : {}
  return [
    ...CARRIED_OUT.filter((name) => schema?.opaque && inputUsesVariables(input[name])).map(
      (name) => `"${name}" must be a fixed value, since a variable could change what the tool runs`,
    ),
    ...(schema?.output_source === 'text' && isDataRead(graph, node.id)
      ? ["Another step reads this tool's data, but its output shape is unknown — use Test step"]
      : []),
  ]
}

/**
 * Entries that are no filled text are dropped, and a missing schema requires nothing.
 */
const requiredInputs = (schema: unknown): string[] =>
  isRecord(schema) && Array.isArray(schema.required) ? schema.required.filter(isFilledText) : []

function checkAction(step: CheckedStep): string[] {
  const { node, config, graph, findAction } = step
  const { provider, name } = actionRefOf(node)
  if (!provider || !name) return ['No integration action selected — pick an action in the step settings']
  // The schema kept in the graph goes before the one from the list of connected apps. With
  // neither, no input counts as required.
  const schema = schemaOf(graph, node.id)?.input_schema ?? findAction(provider, name)?.input_schema
  const input = isRecord(config.input) ? config.input : {}
  // An own property is asked for, so that a required input called "toString" isn't taken as given
  // because objects inherit one.
  const given = (input: JsonRecord, name: string) => Object.hasOwn(input, name) && !isBlank(input[name])
  return [
    ...(isMcpProvider(provider) ? validateMcpToolNode(step) : []),
    ...requiredInputs(schema)
      .filter((name) => !given(input, name))
      .map((name) => `Required input "${name}" is missing — fill it in the step settings`),
  ]
}

export const actionStep: StepKind = {
  type: 'ACTION',
  name: 'Action',
  look: { icon: Puzzle, accent: 'bg-hue-blue/12 text-hue-blue', label: 'Action' },
  card: { kind: 'actionNode' },
  check: checkAction,
  // The config has no say here: the shape is the one passed in for the tool.
  outputSchema: (_config, ofTool) => ofTool,
}
