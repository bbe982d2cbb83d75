/**
 * What a kind of step is, in one record: how a new one begins, how it looks, where it branches, what it must have
 * before it can run, what it hands on, and its settings. Each kind is a file in `kinds/`, and `step-kinds.ts` lists
 * them: nothing else names a kind.
 */
import type { LucideIcon } from 'lucide-react'
import { type ComponentType, lazy, type LazyExoticComponent } from 'react'
import type { FlowActionSchema, FlowGraph, FlowNode } from '@/core/flow-graph'
import { type JsonRecord, textValue } from '@/core/json-record'

export interface StepPanelProps {
  node: FlowNode
}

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

/** The card that shows the step on the canvas. */
export type StepCard =
  | { kind: 'triggerNode' | 'actionNode' | 'routerNode' | 'aiNode' }
  | { kind: 'loopNode' | 'utilityNode'; subtitle: (config: JsonRecord) => string }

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
  /** A sentence for each thing that is missing before the step can run. */
  check?: (step: CheckedStep) => string[]
  /** The JSON schema of what it hands on. That of triggers and actions is told by the app behind them. */
  outputSchema?: JsonRecord | ((config: JsonRecord) => unknown)
  /** Its settings. They read and write the step through the builder's store. */
  Panel?: LazyExoticComponent<ComponentType<StepPanelProps>>
}

/** `stepPanel(async () => (await import('../../panels/…')).HttpConfigPanel)` */
export const stepPanel = (
  load: () => Promise<ComponentType<StepPanelProps>>,
): LazyExoticComponent<ComponentType<StepPanelProps>> => lazy(async () => ({ default: await load() }))

/** Whether nothing was given, or nothing but blanks. */
export const isBlank = (value: unknown): boolean =>
  value === undefined || value === null || (typeof value === 'string' && textValue(value) === undefined)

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
