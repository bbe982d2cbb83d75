/** Whether a flow starts by itself, and the switch for it where there is one. */
import { toast } from 'sonner'
import { outdateFlow } from '@/core/data/shared-lists'
import { schedulesApi } from '@/core/endpoints/schedules'
import { messageOf } from '@/core/message-of'
import { changeEntry } from '@/core/query/list-changes'
import { outdate } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import type { Schedule } from '@/core/records'
import { describeCron } from '@/core/schedule-timing'
import { useEditSaver } from '@/core/use-edit-saver'
import { cn } from '@/ui/cn'
import { triggerKind } from '../steps/trigger-kinds'
import { FlowArmSwitch } from '../triggers/flow-arm-switch'
import { TriggerSwitch } from '../triggers/trigger-switch'
import type { ListedFlow } from './listed-flow'

type StatusProps = ListedFlow & { companyId: string }

/**
 * The flag is the state that was wanted, not the one the flow is in.
 */
const unswitched = (error: unknown, on: boolean): string =>
  messageOf(error, `Could not turn the flow ${on ? 'on' : 'off'}`)

/**
 * The order of the checks matters. A trigger with its own switch is handled first, because its
 * state lies in the flow record and does not need the schedules. Only after that does an undefined
 * isActive mean that the schedules could not be read.
 */
export function FlowStatus(listed: StatusProps) {
  const { switch: hasSwitch, ownsSchedule } = triggerKind(listed.trigger?.type)
  if (hasSwitch) return <ArmSwitch {...listed} />
  if (listed.isActive === undefined)
    return <span className="text-muted-foreground">Couldn't load its schedule</span>
  return ownsSchedule ? <ScheduleSwitch {...listed} /> : <ManualStatus {...listed} />
}

function ManualStatus({ isActive, enabledSchedule }: StatusProps) {
  // Stays undefined without an enabled schedule, which gives the text "No schedule" and no title.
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

function ArmSwitch({ flow, trigger, isActive = false }: StatusProps) {
  const { isPending, mutate } = useCachedMutation({
    // The variable of the mutation is the request itself: TriggerSwitch hands over a function to
    // call, so webhooks and subscriptions share the pending state and the error handling.
    mutationFn: (arm: () => Promise<unknown>) => arm(),
    onSuccess: () => outdateFlow(flow.id),
    onError(error) {
      // isActive is the state before the click, so its opposite is what was asked for.
      toast.error(unswitched(error, !isActive))
      // It may be switched all the same, and only the answer have got lost.
      void outdateFlow(flow.id)
    },
  })
  return (
    <TriggerSwitch
      flowId={flow.id}
      trigger={trigger}
      isOn={isActive}
      hasAddress={flow.webhook_configured === true}
      place="inList"
      pending={isPending}
      onChange={mutate}
    />
  )
}

function ScheduleSwitch({ schedule, companyId }: StatusProps) {
  const id = schedule?.id ?? ''
  // The draft is the user's latest choice and goes before the stored value below, so the switch
  // moves before the service has answered.
  const { draft, edit } = useEditSaver<boolean>(`flow-schedule:${id}`, {
    save: async (enabled) => {
      const queryKey = queryKeys.schedules.all(companyId)
      try {
        await schedulesApi.update(id, { enabled })
        // Puts the saved value into the cached list at once, so that the switch need not wait for
        // the refetch to agree with the service.
        queryClient.patch(queryKey, changeEntry<Schedule>(id, { enabled }))
      } catch (error) {
        toast.error(unswitched(error, enabled))
        // Thrown on so that the saver learns of the refusal and, with forgetsRefused, drops the
        // draft. Swallowed here, the error would look like a successful save.
        throw error
      } finally {
        // Runs after success and failure alike, since a failed request may still have changed the
        // schedule.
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
