/** What the service keeps of a flow: a trigger and the steps that follow it, joined by edges. */

export interface FlowNode {
  id: string
  /** "HTTP". A stored graph may name one that this version doesn't know. */
  type: string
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

export type FlowTriggerType = 'manual' | 'webhook' | 'integration' | 'recurring'

/** The config of the trigger step: what starts the flow, and what its runs are given. */
export interface FlowTriggerConfig {
  /** A newer service may know others. */
  type?: FlowTriggerType | (string & {})
  /** The JSON schema of what a run is given. */
  input_schema?: unknown
  /** Only of a flow that runs by itself. */
  schedule?: {
    cron?: string
    timezone?: string
    project_id?: string
    input?: Record<string, unknown>
  }
  /** The event of a connected app, or the tool that is asked again and again. */
  trigger_ref?: { provider?: string; name?: string }
  output_schema?: unknown
  connection_id?: string | null
  filters?: Record<string, unknown>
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
