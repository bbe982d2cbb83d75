import { Webhook } from 'lucide-react'
import { isRecord, textValue } from '@/core/json-record'
import { isMcpProvider } from '../mcp-provider'
import { type CheckedStep, isBlank, type StepKind, stepPanel } from '../step-kind'

function checkSchedule({ schedule }: CheckedStep['config']): string[] {
  const { cron, timezone, project_id } = isRecord(schedule) ? schedule : {}
  return [
    ...(isBlank(cron) ? ['Schedule is required'] : []),
    ...(isBlank(timezone) ? ['Timezone is required'] : []),
    ...(isBlank(project_id) ? ['Project is required'] : []),
  ]
}

function checkEvent({ trigger_ref, connection_id, filters }: CheckedStep['config']): string[] {
  const { provider, name } = isRecord(trigger_ref) ? trigger_ref : {}
  if (isBlank(provider) || isBlank(name))
    return ['No integration trigger selected — pick a provider and event in the step settings']
  if (!isMcpProvider(textValue(provider))) return []
  if (isBlank(connection_id)) return ['Choose a connection — pick this tool again from the connected app']
  return JSON.stringify(filters ?? {}).includes('{{')
    ? ['Tool inputs must be fixed values, since a trigger has no earlier step to read from']
    : []
}

export const triggerStep: StepKind = {
  type: 'TRIGGER',
  name: 'Trigger',
  look: { icon: Webhook, accent: 'bg-hue-green/12 text-hue-green', label: 'Trigger' },
  card: { kind: 'triggerNode' },
  check({ config }) {
    if (config.type === 'recurring') return checkSchedule(config)
    return config.type === 'integration' ? checkEvent(config) : []
  },
  Panel: stepPanel(async () => (await import('../../panels/trigger-config-panel')).TriggerConfigPanel),
}
