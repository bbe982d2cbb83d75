import type { FlowGraph } from '@/core/flow-graph'
import { cn } from '@/ui/cn'
import { findNode } from '../graph/read-graph'
import { storeStep } from '../steps/kinds/store'
import { triggerStep } from '../steps/kinds/trigger'
import type { FlowNodeStyle } from '../steps/step-kind'
import { flowNodeStyle } from '../steps/step-kinds'
import { parseVariablePath } from './variable-path'

/** A variable of the catalogue names its step; what stands in a text only has its path. */
interface VariableSource {
  nodeType?: string | undefined
  nodeId?: string | undefined
  path?: string | undefined
  graph?: FlowGraph | undefined
}

const SOURCE_OF_KIND = {
  builtin: '__utils__',
  loop: '__loop__',
  input: '__input__',
  secret: '__secrets__',
  store: storeStep.type,
  trigger: triggerStep.type,
  unknown: undefined,
}

/** How the place looks where a value comes from. */
export function variableSourceStyle({ nodeType, nodeId, path = '', graph }: VariableSource): FlowNodeStyle {
  // What is no step, as "__loop__", has a look of its own.
  if (nodeId) return flowNodeStyle(nodeId.startsWith('__') ? nodeId : nodeType)
  const ref = parseVariablePath(path)
  return flowNodeStyle(
    ref.kind === 'steps' ? graph && findNode(graph, ref.nodeId)?.type : SOURCE_OF_KIND[ref.kind],
  )
}

export function VariableSourceIcon(source: VariableSource) {
  const { icon: Icon, accent } = variableSourceStyle(source)
  return (
    <span aria-hidden className={cn('grid size-5 shrink-0 place-items-center rounded-md', accent)}>
      <Icon className="size-3" />
    </span>
  )
}
