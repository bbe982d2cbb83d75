/** Whether a flow starts by itself, and the switch for it where there is one. */
import { outdateFlow } from '@/core/data/shared-lists'
import { flowApi } from '@/core/endpoints/flows'
import { schedulesApi } from '@/core/endpoints/schedules'
import { changeEntry } from '@/core/query/list-changes'
import { outdate } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import type { Schedule } from '@/core/records'
import { describeCron } from '@/core/schedule-timing'
import { useEditSaver } from '@/core/use-edit-saver'
import { cn } from '@/ui/cn'
import { isTriggerArmable } from '../steps/trigger-kinds'
import { FlowArmSwitch } from '../triggers/flow-arm-switch'
import type { ListedFlow } from './listed-flow'

type StatusProps = ListedFlow & { companyId: string }

export function FlowStatus(listed: StatusProps) {
  switch (listed.trigger?.type) {
    case 'webhook':
      return <WebhookSwitch {...listed} />
    case 'integration':
      return <SubscriptionSwitch {...listed} />
    case 'recurring':
      return <ScheduleSwitch {...listed} />
    default:
      return <ManualStatus {...listed} />
  }
}

function ManualStatus({ isActive, enabledSchedule }: StatusProps) {
  const timing = enabledSchedule && describeCron(enabledSchedule.cron_expression, enabledSchedule.timezone)
  return (
    <div className="min-w-0">
      <p className={cn('flex items-center gap-1.5', isActive ? 'text-success' : 'text-muted-foreground')}>
        <span aria-hidden className="size-1.5 rounded-full bg-current" />
        {isActive ? 'On' : 'Off'}
      </p>
      <p title={timing} className="truncate text-xs text-muted-foreground first-letter:uppercase">
        {timing ?? 'No schedule'}
      </p>
    </div>
  )
}

/** Sends what the switch says, and waits for the list that tells of it. */
function useArming(flowId: string, arm: (id: string, on: boolean) => Promise<unknown>) {
  return useCachedMutation({
    mutationFn: (on: boolean) => arm(flowId, on),
    onSuccess: () => outdateFlow(flowId),
  })
}

function WebhookSwitch({ flow }: StatusProps) {
  const { isPending, mutate } = useArming(flow.id, flowApi.setWebhookEnabled)
  return (
    <FlowArmSwitch
      checked={flow.webhook_enabled === true}
      disabled={!flow.webhook_configured}
      disabledHint="Generate a webhook secret in the flow builder first"
      pending={isPending}
      onCheckedChange={(on) => mutate(on)}
    />
  )
}

function SubscriptionSwitch({ flow, trigger }: StatusProps) {
  const { isPending, mutate } = useArming(flow.id, flowApi.setTriggerSubscriptionEnabled)
  return (
    <FlowArmSwitch
      checked={flow.trigger_subscription_enabled === true}
      disabled={!isTriggerArmable(trigger)}
      disabledHint="Pick an integration event on this flow first"
      pending={isPending}
      onCheckedChange={(on) => mutate(on)}
    />
  )
}

function ScheduleSwitch({ schedule, companyId }: StatusProps) {
  const id = schedule?.id ?? ''
  const { draft, edit } = useEditSaver<boolean>(`flow-schedule:${id}`, {
    save: async (enabled) => {
      const queryKey = queryKeys.schedules.all(companyId)
      try {
        await schedulesApi.update(id, { enabled })
        queryClient.patch(queryKey, changeEntry<Schedule>(id, { enabled }))
      } finally {
        void outdate(queryKey)
      }
    },
    forgetsRefused: true,
  })
  return (
    <FlowArmSwitch
      checked={draft ?? schedule?.enabled ?? false}
      disabled={!schedule}
      disabledHint="This flow's schedule is missing. Open the flow and save it to create it again."
      pending={false}
      onCheckedChange={edit}
    />
  )
}
