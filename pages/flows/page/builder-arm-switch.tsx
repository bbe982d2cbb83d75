import { useEffect, useRef, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { FlowApiError, flowApi, type FlowRecord } from '@/core/endpoints/flows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedQuery } from '@/core/query/use-cached-query'
import { useLatest } from '@/core/use-latest'
import { useFlowBuilderStore } from '../builder/flow-store'
import { flowTriggerConfig } from '../builder/stored-graph'
import { isMcpProvider } from '../steps/mcp-provider'
import { isTriggerArmable } from '../steps/trigger-kinds'
import { FlowArmSwitch } from '../triggers/flow-arm-switch'

/** Lets the trigger of the flow start it, or not, where there is something to switch. */
export function BuilderArmSwitch({ flow }: { flow: FlowRecord }) {
  const kind = useFlowBuilderStore(({ graph }) => flowTriggerConfig(graph)?.type)
  if (kind !== 'webhook' && kind !== 'integration') return null
  return (
    <>
      <span aria-hidden className="h-4 w-px shrink-0 bg-border" />
      {kind === 'webhook' ? <WebhookArmSwitch flow={flow} /> : <SubscriptionArmSwitch flow={flow} />}
    </>
  )
}

const useRefreshedFlows = () => {
  const { activeWorkspaceId } = useAuth()
  return () => queryClient.invalidateQueries({ queryKey: queryKeys.flows.all(activeWorkspaceId) })
}

/** The flow is saved first: what is armed is what the builder shows. */
function useArming(flowId: string, arm: (on: boolean) => Promise<unknown>) {
  const refreshFlows = useRefreshedFlows()
  const [isPending, setPending] = useState(false)
  const change = async (on: boolean) => {
    setPending(true)
    try {
      await useFlowBuilderStore.getState().saveFlow()
      if (useFlowBuilderStore.getState().saveError !== null) return
      await arm(on)
      await refreshFlows()
    } catch (thrown) {
      if (useFlowBuilderStore.getState().flowId === flowId)
        useFlowBuilderStore.setState({
          saveError: thrown instanceof FlowApiError ? thrown.message : 'Could not update flow status',
          saveErrorDetails: [],
        })
    } finally {
      setPending(false)
    }
  }
  return { pending: isPending, onCheckedChange: (on: boolean) => void change(on) }
}

function WebhookArmSwitch({ flow }: { flow: FlowRecord }) {
  const queryKey = queryKeys.flows.webhook(flow.id)
  const { data: webhook } = useCachedQuery({ queryKey, queryFn: () => flowApi.getWebhook(flow.id) })
  const arming = useArming(flow.id, async (enabled) => {
    await flowApi.setWebhookEnabled(flow.id, enabled)
    queryClient.patch(queryKey, (known) => ({ ...known, enabled }))
    await queryClient.invalidateQueries({ queryKey })
  })
  return (
    <FlowArmSwitch
      {...arming}
      checked={(webhook?.enabled ?? flow.webhook_enabled) === true}
      disabled={!(webhook ? webhook.prefix : flow.webhook_configured)}
      disabledHint="Generate a webhook secret first"
    />
  )
}

function SubscriptionArmSwitch({ flow }: { flow: FlowRecord }) {
  const trigger = useFlowBuilderStore(({ graph }) => flowTriggerConfig(graph))
  const savedAt = useFlowBuilderStore((state) => state.lastSavedAt)
  const refreshFlows = useRefreshedFlows()
  /** What is known since the flow was opened. */
  const [isOn, setOn] = useState<boolean>()
  const arming = useArming(flow.id, async (enabled) => {
    await flowApi.setTriggerSubscriptionEnabled(flow.id, enabled)
    setOn(enabled)
  })

  // The backend stops asking a tool whose settings no longer fit.
  const isPolled = isMcpProvider(trigger?.trigger_ref?.provider)
  const checkedAt = useRef(savedAt)
  const check = useLatest(async () => {
    const saved = await flowApi.get(flow.id)
    // Who has switched it since has saved the flow before.
    const isCurrent = useFlowBuilderStore.getState().lastSavedAt === savedAt
    if (!isCurrent || saved?.trigger_subscription_enabled === true) return
    setOn(false)
    await refreshFlows()
  })
  useEffect(() => {
    if (!isPolled || arming.pending || checkedAt.current === savedAt) return
    checkedAt.current = savedAt
    check()().catch((error: unknown) => console.warn('[flows] the subscription was not checked', error))
  }, [isPolled, arming.pending, savedAt, check])
  return (
    <FlowArmSwitch
      {...arming}
      checked={isOn ?? flow.trigger_subscription_enabled === true}
      disabled={!isTriggerArmable(trigger)}
      disabledHint="Pick an integration event first"
    />
  )
}
