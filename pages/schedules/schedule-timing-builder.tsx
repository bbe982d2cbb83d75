/*
 * Edits when a schedule repeats and in which time zone, holding neither value itself. An input
 * reports the members it changes through `change`, which lays them over the current timing and
 * hands the whole to `onChange`; the time zone takes a path of its own. `ModeFields` shows the
 * inputs that belong to the chosen mode, and members of the other modes stay in the value, so
 * switching back finds them as they were. Wrong entries are passed on as well and explained beside
 * their field, and the summary sentence appears only for a valid timing.
 */
import { CalendarClock } from 'lucide-react'
import { useId, useState } from 'react'
import {
  ALL_WEEKDAYS,
  describeTiming,
  isTimingValid,
  type ScheduleTiming,
  TIMING_MODE_OPTIONS,
  WEEKDAY_OPTIONS,
  WEEKEND_DAYS,
  WORKDAYS,
} from '@/core/schedule-timing'
import { COMMON_TIME_ZONES } from '@/core/time-zone-options'
import { cn } from '@/ui/cn'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { NumberInput } from '@/ui/number-input'
import { Select, SelectItems } from '@/ui/select'
import { FailureLine } from '@/ui/states'

interface ScheduleTimingBuilderProps {
  value: ScheduleTiming
  onChange: (timing: ScheduleTiming) => void
  /** An IANA name. */
  timezone: string
  onTimezoneChange: (timezone: string) => void
}

/**
 * Bare zone names, used both to offer them and to tell whether a given zone is among them.
 */
const timezones = COMMON_TIME_ZONES.map(({ zone }) => zone)

/**
 * Takes just the members that change; the rest of the timing is filled in by the builder.
 */
type Change = (changes: Partial<ScheduleTiming>) => void

/** Says when something repeats, without the language of time tables. */
export function ScheduleTimingBuilder({
  value,
  onChange,
  timezone,
  onTimezoneChange,
}: ScheduleTimingBuilderProps) {
  // Builds on the value of this render. Two calls in one event would both start from it and the
  // second would undo the first, so members that change together belong in one call.
  const change: Change = (changes) => onChange({ ...value, ...changes })
  // One that isn't among them can be chosen again after a look at others.
  const [first] = useState(timezone)
  // Puts zones outside the common ones on top. If the form opened with such a zone X and now has a
  // common one, the list is X and then the common ones. If both are X, the set keeps one, and an
  // empty zone is dropped.
  const zones = [
    ...new Set([first, timezone].filter((zone) => zone && !timezones.includes(zone))),
    ...timezones,
  ]
  // Checked first, so that only a valid timing is put into words. Otherwise this is false, which
  // hides the paragraph below but keeps its live region mounted for the next sentence.
  const sentence = isTimingValid(value) && describeTiming(value, timezone || undefined)
  return (
    <div className="@container flex flex-col gap-4">
      <div className="grid gap-4 @sm:grid-cols-2">
        <Field label="Repeat">
          <Select value={value.mode} onValueChange={(mode) => change({ mode })}>
            <SelectItems of={TIMING_MODE_OPTIONS.map(({ mode, label }) => [mode, label])} />
          </Select>
        </Field>
        <Field label="Timezone">
          <Select value={timezone} onValueChange={onTimezoneChange} placeholder="Choose a timezone">
            <SelectItems of={zones.map((zone) => [zone, zone.replaceAll('_', ' ')])} />
          </Select>
        </Field>
      </div>
      <ModeFields value={value} change={change} />
      <p
        aria-live="polite"
        className={cn('flex items-center gap-2 text-muted-foreground', !sentence && 'hidden')}
      >
        {sentence && (
          <>
            <CalendarClock className="shrink-0" />
            <span>
              <span className="sr-only">Runs: </span>
              {sentence.charAt(0).toUpperCase() + sentence.slice(1)}
            </span>
          </>
        )}
      </p>
    </div>
  )
}

interface ModeFieldsProps {
  value: ScheduleTiming
  change: Change
}

/**
 * Picks the inputs by mode. The props are spread on to the fields whole, so each of them reads the
 * same value and reports through the same `change`.
 */
function ModeFields(fields: ModeFieldsProps) {
  const { value, change } = fields
  switch (value.mode) {
    case 'minutes':
      // Without a `min` the lowest count is 1, which makes this 1 to 59.
      return <CountField {...fields} name="minuteInterval" label="Run every" unit="minutes" max={59} />
    case 'hours':
      // The minute within the hour needs its own `min` of 0, as 0 means on the hour there. The
      // interval keeps the default of 1.
      return (
        <div className="grid grid-cols-2 gap-4">
          <CountField {...fields} name="hourInterval" label="Run every" unit="hours" max={23} />
          <CountField {...fields} name="hourMinute" label="At minute" min={0} max={59} />
        </div>
      )
    case 'days':
      return (
        <>
          <TimeField {...fields} />
          <WeekdayField days={value.daysOfWeek} onChange={(daysOfWeek) => change({ daysOfWeek })} />
        </>
      )
    case 'monthly':
      return (
        <div className="grid grid-cols-2 gap-4">
          <CountField {...fields} name="dayOfMonth" label="Day of month" max={31} />
          <TimeField {...fields} />
        </div>
      )
    case 'custom':
      // Passed on exactly as typed, half-finished text included. Whether it counts as a timing is
      // left to `isTimingValid`.
      return (
        <Field label="Cron expression" hint="Five-field cron: minute hour day-of-month month day-of-week">
          <Input
            value={value.customCron}
            onChange={({ target }) => change({ customCron: target.value })}
            placeholder="0 9 * * 1-5"
            spellCheck={false}
            className="font-mono"
          />
        </Field>
      )
  }
}

/**
 * A native time input gives 24-hour text such as "09:30" whatever the locale displays, and an
 * empty string once it is cleared.
 */
const TimeField = ({ value, change }: ModeFieldsProps) => (
  <Field label="At time">
    <Input
      type="time"
      value={value.time}
      onChange={({ target }) => change({ time: target.value })}
      className="max-w-36"
    />
  </Field>
)

/**
 * Limited to the members that hold a number, so `CountField` can read and write them by name.
 */
interface CountFieldProps extends ModeFieldsProps {
  name: 'minuteInterval' | 'hourInterval' | 'hourMinute' | 'dayOfMonth'
  label: string
  unit?: string
  /** What an empty field means, too. */
  min?: number
  max: number
}

/**
 * Reports a number out of range and passes it on unclamped, so the user sees what was typed: 90
 * with a maximum of 59 stays 90 and gets an error. Zero or an empty result becomes `min` instead.
 * In a field that starts at 1, a typed 0 therefore turns into 1, while the minute field keeps its
 * 0.
 */
function CountField({ value, change, name, label, unit, min = 1, max }: CountFieldProps) {
  const count = value[name]
  // The check for an integer also catches NaN, for which both comparisons are false.
  const isWrong = count < min || count > max || !Number.isInteger(count)
  return (
    <Field label={label} error={isWrong && `Enter a number from ${min} to ${max}.`}>
      <div className="flex items-center gap-2">
        <div className="w-20">
          <NumberInput
            value={count}
            min={min}
            max={max}
            onValueChange={(next) => change({ [name]: next || min })}
          />
        </div>
        {unit && <span className="text-muted-foreground">{unit}</span>}
      </div>
    </Field>
  )
}

/**
 * Compared with the chosen days by content, so ticking the five workdays one by one also lights up
 * "Weekdays".
 */
const DAY_PRESETS = [
  { label: 'Every day', days: ALL_WEEKDAYS },
  { label: 'Weekdays', days: WORKDAYS },
  { label: 'Weekends', days: WEEKEND_DAYS },
]

/**
 * The pressed look hangs on `aria-pressed`, so what is seen and what a screen reader hears can't
 * drift apart.
 */
const dayButtonClass = cn(
  'rounded-md border border-border-control text-sm text-muted-foreground transition-colors select-none',
  'hover:text-foreground disabled:opacity-50',
  'aria-pressed:border-primary aria-pressed:bg-primary-soft aria-pressed:font-medium aria-pressed:text-primary',
)

/**
 * The given days are not to be changed in place; `onChange` gets a new array each time.
 */
interface WeekdayFieldProps {
  days: readonly number[]
  onChange: (days: number[]) => void
}

/**
 * Adds or removes one day and sorts the outcome: with 1 and 3 chosen, pressing 2 gives [1, 3, 2]
 * and then [1, 2, 3]. A preset counts as chosen when the lengths match and each of its days is
 * included, which relies on `days` having no duplicates. The last day can be taken away too; that
 * leaves an empty list and the note at the bottom.
 */
function WeekdayField({ days, onChange }: WeekdayFieldProps) {
  // Ties the heading to the group of days, with an id that stays unique if two builders are on one
  // page.
  const id = useId()
  return (
    <div className="flex flex-col gap-2">
      <div className="flex flex-wrap items-center justify-between gap-2">
        <span id={id} className="text-sm font-medium">
          On these days
        </span>
        <span className="flex gap-1">
          {DAY_PRESETS.map((preset) => (
            <button
              key={preset.label}
              type="button"
              aria-pressed={
                preset.days.length === days.length && preset.days.every((day) => days.includes(day))
              }
              onClick={() => onChange([...preset.days])}
              className={cn(dayButtonClass, 'h-6 px-2 text-xs')}
            >
              {preset.label}
            </button>
          ))}
        </span>
      </div>
      <fieldset aria-labelledby={id} className="grid grid-cols-7 gap-1">
        {WEEKDAY_OPTIONS.map(({ day, label }) => (
          <button
            key={day}
            type="button"
            aria-pressed={days.includes(day)}
            onClick={() =>
              onChange(
                (days.includes(day) ? days.filter((one) => one !== day) : [...days, day]).toSorted(
                  (one, other) => one - other,
                ),
              )
            }
            className={cn(dayButtonClass, 'h-8')}
          >
            {label}
          </button>
        ))}
      </fieldset>
      {days.length === 0 && <FailureLine>Select at least one day.</FailureLine>}
    </div>
  )
}
