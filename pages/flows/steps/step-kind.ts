/**
 * What a kind of step is, in one record: how a new one begins, how it looks, where it branches, what it must have
 * before it can run, what it repeats, stores and hands on. Each kind is a file in `kinds/`, and `step-kinds.ts` lists
 * them. A new one needs nothing else but its settings in `panels/step-panels.tsx`.
 */
import type { LucideIcon } from 'lucide-react'
import type { FlowActionSchema, FlowGraph, FlowNode } from '@/core/flow-graph'
import { type JsonRecord, textValue } from '@/core/json-record'

/** One way out of a step that branches. */
export interface FlowBranch {
  /** What the edge stores. */
  label: string
  /** What people read. */
  title: string
}

/** How a kind of step, or another source of variables, shows on cards, chips and in lists. */
export interface FlowNodeStyle {
  icon: LucideIcon
  /** Classes for a tile or a chip: the hue of its text and, fainter, of its ground. */
  accent: string
  label: string
}

/** A step with all that a check may ask about. */
export interface CheckedStep {
  node: FlowNode
  /** The node's, or an empty one. */
  config: JsonRecord
  graph: FlowGraph
  /** How the catalogue of connected apps describes an action now; nothing while it isn't known. */
  findAction: (provider: string, name: string) => Pick<FlowActionSchema, 'input_schema'> | undefined
  /** Whether an edge with this label leaves the step. */
  hasBranch: (label: string) => boolean
}

/** What channels and direct messages are called, by their ids. */
export type PlaceNames = ReadonlyMap<unknown, string>

/** The card that shows the step on the canvas. */
interface StepCard {
  kind: 'triggerNode' | 'actionNode' | 'routerNode' | 'aiNode' | 'loopNode' | 'utilityNode'
  /** The line below the step's name, in place of the name of its kind. */
  subtitle?: (config: JsonRecord, places: PlaceNames) => string
  /** What it hands on is for other steps, and says nothing to people. */
  hidesOutput?: true
}

type StepCategory = 'ai' | 'utility'

export interface StepKind {
  type: string
  /** What a new step is called. */
  name: string
  look: FlowNodeStyle
  card: StepCard
  /** How the step picker offers it. Steps that come with the flow or with an app have none. */
  offer?: {
    /** Its key in the picker is `tool:<id>`. */
    id: string
    description?: string
    category: StepCategory
    isHighlight?: true
    /** The settings of a new step, made afresh each time. */
    config: () => Record<string, unknown>
  }
  /** Only of a kind that branches. */
  branches?: (config: JsonRecord) => FlowBranch[]
  /** The label of the branch that runs again and again. It ends within the step, and never meets the others. */
  repeats?: string
  /** The names that people have given to its branches. Edges follow them when they are changed. */
  namedBranches?: (config: JsonRecord) => string[]
  /** A sentence for each thing that is missing before the step can run. */
  check?: (step: CheckedStep) => string[]
  /** The JSON schema of what it hands on. `ofTool` is what the tool that it calls says of itself. */
  outputSchema?: JsonRecord | ((config: JsonRecord, ofTool?: unknown) => unknown)
  /** The key under which later steps find what it stores. */
  storeKey?: (config: JsonRecord) => string | undefined
  /** Gives stored settings, of any age and origin, the form that the rest of the application reads. */
  sound?: (config: JsonRecord) => Record<string, unknown>
  /** Only of a kind that was written in another way once: as it is written now, with the label of an edge that leaves it. */
  renewed?: { node: (node: FlowNode) => FlowNode; label?: (label: string | undefined) => string }
}

/** Whether nothing was given, or nothing but blanks. */
export const isBlank = (value: unknown): boolean =>
  value === undefined || value === null || (typeof value === 'string' && textValue(value) === undefined)

/** Whether only a run knows what it is: it refers to what earlier steps hand on. */
export const inputUsesVariables = (input: unknown): boolean => JSON.stringify(input ?? {}).includes('{{')

interface OutputFieldSchema {
  /** None for anything at all. */
  type?: string
  description: string
  isOptional?: true
  items?: JsonRecord
}

/** An object with exactly these fields. */
export function outputObject(fields: Record<string, OutputFieldSchema>): JsonRecord {
  const entries = Object.entries(fields)
  return {
    type: 'object',
    additionalProperties: false,
    properties: Object.fromEntries(
      entries.map(([name, field]) => {
        const { isOptional: _, ...schema } = field
        return [name, schema]
      }),
    ),
    required: entries.filter(([, { isOptional }]) => !isOptional).map(([name]) => name),
  }
}
