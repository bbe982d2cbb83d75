import { useState } from 'react'
import { outdateFlow } from '@/core/data/shared-lists'
import { FlowApiError, flowApi, type FlowRecord } from '@/core/endpoints/flows'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedQuery } from '@/core/query/use-cached-query'
import { useFlowBuilderStore } from '../builder/flow-store'
import { flowTriggerConfig } from '../builder/stored-graph'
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

/** The flow is saved first: what is armed is what the builder shows. */
function useArming(flowId: string, arm: (on: boolean) => Promise<unknown>) {
  const [isPending, setPending] = useState(false)
  const change = async (on: boolean) => {
    setPending(true)
    try {
      await useFlowBuilderStore.getState().saveFlow()
      if (useFlowBuilderStore.getState().saveError !== null) return
      await arm(on)
      await outdateFlow(flowId)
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
  const { data: webhook } = useCachedQuery({
    queryKey: queryKeys.flows.webhook(flow.id),
    queryFn: () => flowApi.getWebhook(flow.id),
  })
  const arming = useArming(flow.id, (enabled) => flowApi.setWebhookEnabled(flow.id, enabled))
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
  const arming = useArming(flow.id, (enabled) => flowApi.setTriggerSubscriptionEnabled(flow.id, enabled))
  return (
    <FlowArmSwitch
      {...arming}
      checked={flow.trigger_subscription_enabled === true}
      disabled={!isTriggerArmable(trigger)}
      disabledHint="Pick an integration event first"
    />
  )
}
