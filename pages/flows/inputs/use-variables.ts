import { useMemo } from 'react'
import { useSecrets } from '@/core/data/secrets'
import { useFlowBuilderStore } from '../builder/flow-store'
import { useConnectedActions } from '../steps/connected-apps'
import { buildVariableCatalog, type FlowVariable } from '../variables/variable-catalog'

const NONE: FlowVariable[] = []

/** What the settings of a step may refer to. Fields that need it only now and then aren't redrawn in between. */
export function useTemplateVariables(nodeId: string, isNeeded = true): FlowVariable[] {
  const { data: connectedActions } = useConnectedActions()
  const { data: secretNames } = useSecrets(true)
  const graph = useFlowBuilderStore((state) => (isNeeded ? state.graph : undefined))
  return useMemo(
    () => (graph ? buildVariableCatalog(graph, nodeId, connectedActions, { secretNames }) : NONE),
    [graph, nodeId, connectedActions, secretNames],
  )
}

/** What the script of a step may read. */
export function useCodeVariables(nodeId: string): FlowVariable[] {
  const variables = useTemplateVariables(nodeId)
  return useMemo(() => variables.filter(({ codePath }) => codePath), [variables])
}
