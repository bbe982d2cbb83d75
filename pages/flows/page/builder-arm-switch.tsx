/*
 * Shows the switch that lets a flow's trigger start it, and carries out the switching. The trigger
 * is read from the graph in the builder store, so the switch follows edits at once, while its on
 * or off state comes from the flow record or the webhook query. Switching saves the flow, then
 * runs the call it was handed, then calls outdateFlow.
 */
import { outdateFlow } from '@/core/data/shared-lists'
import { FlowApiError, flowApi, type FlowRecord } from '@/core/endpoints/flows'
import { messageOf } from '@/core/message-of'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { useCachedQuery } from '@/core/query/use-cached-query'
import { useFlowBuilderStore } from '../builder/flow-store'
import { flowTriggerConfig } from '../builder/stored-graph'
import { triggerKind } from '../steps/trigger-kinds'
import { TriggerSwitch } from '../triggers/trigger-switch'

/** The flow is saved first: what is armed is what the builder shows. */
function useArming(flowId: string) {
  const { isPending, mutate } = useCachedMutation({
    async mutationFn(arm: () => Promise<unknown>) {
      await useFlowBuilderStore.getState().saveFlow()
      // A save that fails leaves its reason in saveError. Without this check a flow would be armed
      // in a state that the builder no longer shows.
      if (useFlowBuilderStore.getState().saveError !== null) return
      await arm()
      await outdateFlow(flowId)
    },
    onError(thrown) {
      // It may be switched all the same, and only the answer have got lost.
      void outdateFlow(flowId)
      // The builder may have gone on to another flow in the meantime, whose banner must not show
      // this error.
      if (useFlowBuilderStore.getState().flowId === flowId)
        useFlowBuilderStore.setState({
          saveError: messageOf(thrown instanceof FlowApiError && thrown, 'Could not update flow status'),
          saveErrorDetails: [],
        })
    },
  })
  return { pending: isPending, onChange: mutate }
}

/** Lets the trigger of the flow start it, or not, where there is something to switch. */
export function BuilderArmSwitch({ flow }: { flow: FlowRecord }) {
  const trigger = useFlowBuilderStore(({ graph }) => flowTriggerConfig(graph))
  const kind = triggerKind(trigger?.type).switch
  // Asked for only where the trigger kind needs an address. Until there is an answer, the flow
  // record's own webhook fields are used below.
  const { data: webhook } = useCachedQuery({
    queryKey: queryKeys.flows.webhook(flow.id),
    queryFn: () => flowApi.getWebhook(flow.id),
    enabled: kind?.needsAddress === true,
  })
  const arming = useArming(flow.id)
  if (!kind) return null
  return (
    <>
      <span aria-hidden className="h-4 w-px shrink-0 bg-border @max-3xs:hidden" />
      <TriggerSwitch
        {...arming}
        flowId={flow.id}
        trigger={trigger}
        isOn={kind.isArmed({
          webhookEnabled: webhook?.enabled ?? flow.webhook_enabled,
          triggerSubscriptionEnabled: flow.trigger_subscription_enabled,
        })}
        hasAddress={Boolean(webhook ? webhook.prefix : flow.webhook_configured)}
        place="inBuilder"
      />
    </>
  )
}
