import type { FlowGraph } from '@/core/flow-graph'
import { cn } from '@/ui/cn'
import { findNode } from '../graph/read-graph'
import { storeStep } from '../steps/kinds/store'
import { triggerStep } from '../steps/kinds/trigger'
import type { FlowNodeStyle } from '../steps/step-kind'
import { flowNodeStyle } from '../steps/step-kinds'
import { parseVariablePath } from './variable-path'

interface VariableSource {
  nodeType?: string | undefined
  nodeId?: string | undefined
  path?: string | undefined
  graph?: FlowGraph | null | undefined
}

const SOURCE_IDS: readonly (string | undefined)[] = ['__utils__', '__loop__', '__input__']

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
export function variableSourceStyle({ nodeType, nodeId, path, graph }: VariableSource): FlowNodeStyle {
  const typeOf = (id = '') => graph && findNode(graph, id)?.type
  if (nodeType) return flowNodeStyle(SOURCE_IDS.includes(nodeId) ? nodeId : nodeType)
  if (path) {
    const ref = parseVariablePath(path)
    const source = ref.kind === 'steps' ? typeOf(ref.nodeId) : SOURCE_OF_KIND[ref.kind]
    if (source) return flowNodeStyle(source)
  }
  return flowNodeStyle(nodeId === 'trigger' ? triggerStep.type : typeOf(nodeId))
}

export function VariableSourceIcon({ className, ...source }: VariableSource & { className?: string }) {
  const { icon: Icon, accent } = variableSourceStyle(source)
  return (
    <span aria-hidden className={cn('grid size-5 shrink-0 place-items-center rounded-md', accent, className)}>
      <Icon className="size-3" />
    </span>
  )
}
