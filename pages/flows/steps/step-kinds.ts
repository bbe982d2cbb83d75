/** Every kind of step. A new one is a file in `kinds/` and a line here. */
import { KeyRound, Puzzle, Repeat, Sparkles, Wrench } from 'lucide-react'
import type { FlowNode } from '@/core/flow-graph'
import { isFilledText } from '@/core/json-record'
import { actionStep } from './kinds/action'
import { aiStep } from './kinds/ai'
import { codeStep } from './kinds/code'
import { delayStep } from './kinds/delay'
import { httpStep } from './kinds/http'
import { loopStep } from './kinds/loop'
import { messageStep } from './kinds/message'
import { ifStep, OTHERWISE, routerStep, switchStep } from './kinds/router'
import { storeStep } from './kinds/store'
import { subFlowStep } from './kinds/sub-flow'
import { triggerStep } from './kinds/trigger'
import { webFetchStep } from './kinds/web-fetch'
import { webSearchStep } from './kinds/web-search'
import type { FlowBranch, FlowNodeStyle, StepKind } from './step-kind'

/** In the order in which the step picker offers them. */
export const STEP_KINDS: readonly StepKind[] = [
  triggerStep,
  actionStep,
  aiStep,
  routerStep,
  httpStep,
  webSearchStep,
  webFetchStep,
  delayStep,
  subFlowStep,
  loopStep,
  storeStep,
  codeStep,
  messageStep,
  ifStep,
  switchStep,
]

const byType = new Map(STEP_KINDS.map((kind) => [kind.type, kind]))

/** A graph may hold steps that only newer versions know. They show, move and stay as they are. */
const unknownStep: StepKind = {
  type: '',
  name: 'Step',
  look: { icon: Puzzle, accent: 'bg-hue-slate/12 text-foreground', label: 'Step' },
  card: { kind: 'actionNode' },
}

export const stepKind = (type: string): StepKind => byType.get(type) ?? unknownStep

/** The name of a new step of this type. */
export const flowNodeTypeLabel = (type: string): string => stepKind(type).name

export const isBranchingNodeType = (type: string): boolean => stepKind(type).branches !== undefined

/** Each flow has one, where it begins. */
export const isTrigger = ({ type }: Pick<FlowNode, 'type'>): boolean => type === triggerStep.type

/** What a step hands on, where its kind, or the tool that it calls, says it. */
export function outputSchemaOf({ type, config }: FlowNode, ofTool?: unknown): unknown {
  const { outputSchema } = stepKind(type)
  return typeof outputSchema === 'function' ? outputSchema(config, ofTool) : outputSchema
}

/** The ways out of a step, in order; none of one that doesn't branch. */
export const flowNodeBranches = (node: Pick<FlowNode, 'type' | 'config'>): FlowBranch[] =>
  stepKind(node.type).branches?.(node.config) ?? []

const BRANCH_TITLES = new Map(
  [OTHERWISE, ...loopStep.branches!({})].map(({ label, title }) => [label, title]),
)

/** What an edge shows of its label. */
export const edgeDisplayLabel = (label: unknown): string | undefined =>
  isFilledText(label) ? (BRANCH_TITLES.get(label) ?? label) : undefined

/** Where variables come from that no step hands on, by their key and by the id that stands for them. */
const SOURCES = new Map<string, FlowNodeStyle>(
  (
    [
      ['UTILITIES', '__utils__', Sparkles, 'bg-hue-amber/12 text-hue-amber', 'Utilities'],
      ['LOOP_CTX', '__loop__', Repeat, 'bg-hue-cyan/12 text-hue-cyan', 'Loop'],
      ['SECRETS', '__secrets__', KeyRound, 'bg-hue-red/12 text-hue-red', 'Secrets'],
      ['INPUT', '__input__', Wrench, 'bg-hue-slate/12 text-foreground', 'Input'],
    ] as const
  ).flatMap(([key, id, icon, accent, label]) => [
    [key, { icon, accent, label }],
    [id, { icon, accent, label }],
  ]),
)

/** How a step of this type shows, or another source of variables. */
export const flowNodeStyle = (key: string | undefined): FlowNodeStyle =>
  SOURCES.get(key ?? '') ?? stepKind(key ?? '').look
