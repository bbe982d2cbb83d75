/*
 * Edits when a recurring trigger runs, in which time zone and project, and with what input. The
 * stored cron is parsed into a timing for the builder, and a changed timing goes back as a cron
 * into the step's config. The timing is also held in local state beside the cron it belongs to;
 * comparing that cron with the stored one tells whether the config was changed elsewhere. The
 * fields for the input come from the input_schema in the same config.
 */
import { useState } from 'react'
import { detectTimeZone } from '@/core/time-zone'
import { useProjects } from '@/core/data/shared-lists'
import type { FlowTriggerConfig } from '@/core/flow-graph'
import { parseCronToTiming, timingToCron } from '@/core/schedule-timing'
import { ScheduleTimingBuilder } from '@/schedules/schedule-timing-builder'
import { Field } from '@/ui/field'
import { LoadedList } from '@/ui/loaded-list'
import { Select, SelectItems } from '@/ui/select'
import { useTypedText } from '../inputs/use-typed-text'
import { TriggerInputForm } from '../triggers/trigger-input-form'
import {
  type InputTexts,
  readTriggerInput,
  triggerInputFields,
  writeTriggerInput,
} from '../triggers/trigger-inputs'
import { PanelNote, PanelSection, type StepPanelProps, useStepConfig } from './panel-parts'

/** Shown until somebody says when the flow runs. */
const DEFAULT_RECURRING_CRON = '0 9 * * 1-5'

export function RecurringTriggerConfig({ node }: StepPanelProps) {
  const [config, change] = useStepConfig<FlowTriggerConfig>(node)
  const { schedule = {}, input_schema } = config
  const { projects, ...query } = useProjects()
  // A project whose file_system_type is 'git' can't be picked here. When no others are left, the
  // list shows its empty text.
  const places = projects.filter(({ file_system_type }) => file_system_type !== 'git')
  // Kept here, so that the values of a mode that was left can be gone back to, until somebody else changes it.
  const timingOf = (cron: string | undefined) => ({
    cron,
    timing: parseCronToTiming(cron || DEFAULT_RECURRING_CRON),
  })
  const [kept, setKept] = useState(() => timingOf(schedule.cron))
  // When the stored cron has changed elsewhere, this render already works with the freshly parsed
  // timing instead of the outdated one.
  const { timing } = kept.cron === schedule.cron ? kept : timingOf(schedule.cron)
  // Setting state during a render makes React render again at once. That ends after one round,
  // because the kept cron then equals the stored one.
  if (kept.cron !== schedule.cron) setKept(timingOf(schedule.cron))
  const fields = triggerInputFields(input_schema)
  const input = useTypedText(
    schedule.input,
    (stored) => writeTriggerInput(fields, stored),
    (texts: InputTexts) => readTriggerInput(fields, texts),
  )
  /** Who changes nothing of the timing has chosen the one that is shown. */
  const shown = {
    cron: schedule.cron || timingToCron(timing),
    timezone: schedule.timezone || detectTimeZone(),
  }
  // Later spreads win: the stored schedule, then what is shown, then the change. So picking just a
  // project on an untouched trigger also stores the shown cron and time zone.
  const changeSchedule = (changes: typeof schedule) =>
    change({ schedule: { ...schedule, ...shown, ...changes } })
  return (
    <>
      <PanelSection title="When to run">
        <ScheduleTimingBuilder
          value={timing}
          onChange={(next) => {
            const cron = timingToCron(next)
            // Kept under the same cron that is written next, so the comparison above finds them
            // equal. Otherwise the timing would be parsed anew from the cron, and the values of a
            // mode that was left would be lost.
            setKept({ cron, timing: next })
            changeSchedule({ cron })
          }}
          timezone={shown.timezone}
          onTimezoneChange={(timezone) => changeSchedule({ timezone })}
        />
      </PanelSection>
      <Field label="Project" hint="Runs are recorded in this project.">
        <LoadedList inline query={query} name="projects" items={places} empty="No projects found">
          <Select
            value={schedule.project_id}
            onValueChange={(project_id) => changeSchedule({ project_id })}
            placeholder="Select a project"
          >
            <SelectItems of={places.map(({ id, name }) => [id, name])} />
          </Select>
        </LoadedList>
      </Field>
      {fields.length > 0 && (
        <PanelSection title="Input for each run">
          <TriggerInputForm
            fields={fields}
            values={input.text}
            onChange={(next) => changeSchedule({ input: input.type(next) })}
          />
        </PanelSection>
      )}
      <PanelNote>
        Saving the flow creates or updates its schedule. Pause it from the Schedules page.
      </PanelNote>
    </>
  )
}
