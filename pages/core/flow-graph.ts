/** What the service keeps of a flow: a trigger and the steps that follow it, joined by edges. */
export type FlowNodeType =
  | 'TRIGGER'
  | 'ACTION'
  | 'AI'
  | 'ROUTER'
  | 'HTTP'
  | 'WEBSEARCH'
  | 'WEBFETCH'
  | 'DELAY'
  | 'SUB_FLOW'
  | 'LOOP'
  | 'STORE'
  | 'CODE'
  | 'MESSAGE'

export interface FlowNode {
  id: string
  /** A stored graph may name one that this version doesn't know. */
  type: FlowNodeType | (string & {})
  name: string
  /** Its fields are the affair of the step's kind. */
  config: Record<string, unknown>
}

export interface FlowEdge {
  from: string
  to: string
  /** The branch that it leaves a branching step by. */
  label?: string
}

/** The tool that a step calls, as the catalogue described it when the step was made. */
export interface FlowActionSchema {
  action_ref: { provider: string; name: string }
  input_schema?: unknown
  output_schema?: unknown
  /** How the shape of the output is known. */
  output_source?: 'declared' | 'sampled' | 'text'
  /** The tool runs whatever its inputs say. */
  opaque?: true
}

export interface FlowGraph {
  /** Their order has a meaning: checks, and what they find first, follow it. */
  nodes: readonly FlowNode[]
  edges: readonly FlowEdge[]
  /** Says again what the trigger step says. */
  trigger: { type: string }
  action_schemas: Readonly<Record<string, FlowActionSchema>>
}
