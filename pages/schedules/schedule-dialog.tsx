/*
 * Edits an existing schedule, or sets up a new one, in two steps that share one draft. `draftOf`
 * turns the stored record into that draft, with the cron expression parsed into a timing the
 * builder can edit. The fields report partial changes to the shared form, and saving turns the
 * timing back into a cron expression for `onSave`. The draft lives above both steps, so going back
 * and forth loses nothing, and the timing step opens only once the task is complete.
 */
import { Check } from 'lucide-react'
import { type FormEvent, useId, useState } from 'react'
import { detectTimeZone } from '@/core/time-zone'
import type { Project, Schedule } from '@/core/records'
import {
  describeTiming,
  isTimingValid,
  parseCronToTiming,
  type ScheduleTiming,
  timingToCron,
} from '@/core/schedule-timing'
import { useSharedForm } from '@/core/use-shared-edit'
import { Button } from '@/ui/button'
import { ChangedElsewhereNotes } from '@/ui/changed-elsewhere'
import { Switch } from '@/ui/choice'
import { cn } from '@/ui/cn'
import { Dialog } from '@/ui/dialog'
import { Field } from '@/ui/field'
import { Input, TextArea } from '@/ui/input'
import { Select, SelectItems } from '@/ui/select'
import { FailureNote } from '@/ui/states'
import { ScheduleTimingBuilder } from './schedule-timing-builder'

/**
 * The members that are plain strings both as edited and as saved; only the timing changes its
 * shape between the two.
 */
type Texts = Record<'project_id' | 'name' | 'description' | 'timezone' | 'message', string>

/**
 * What `onSave` gets: the timing is already a cron expression here.
 */
export type ScheduleForm = Texts & { cron_expression: string; enabled: boolean }

/** As it is edited. */
type Draft = Texts & { timing: ScheduleTiming; enabled: boolean }

/**
 * Every day at 09:00 in the timezone found by `detectTimeZone`. `enabled` has to be given, since
 * `draftOf` reads a missing one as paused.
 */
const newSchedule = () => ({ cron_expression: '0 9 * * *', timezone: detectTimeZone(), enabled: true })

/**
 * Fills each gap, so that the inputs have a string to show from the start. The timezone uses `||`
 * where the others use `??`: an empty one becomes UTC too, while an empty name stays empty.
 * `Partial` lets the three members of a new schedule pass through here as well.
 */
const draftOf = ({ cron_expression, timezone, enabled, name, ...schedule }: Partial<Schedule>): Draft => ({
  project_id: schedule.project_id ?? '',
  name: name ?? '',
  description: schedule.description ?? '',
  timing: parseCronToTiming(cron_expression ?? ''),
  timezone: timezone || 'UTC',
  message: schedule.message ?? '',
  enabled: enabled ?? false,
})

/**
 * Completes the notes about changes made elsewhere. The `Record` over `keyof Draft` makes a new
 * member of the draft fail to compile until it has a name here.
 */
const MEMBER_NAMES: Readonly<Record<keyof Draft, string>> = {
  project_id: 'the project',
  name: 'the name',
  description: 'the description',
  timing: 'when it runs',
  timezone: 'the timezone',
  message: 'the prompt',
  enabled: 'whether it is active',
}

/**
 * The order is that of the step bar, which numbers the steps by their place. `as const` keeps the
 * ids literal, and `StepId` is drawn from them.
 */
const SCHEDULE_DIALOG_STEPS = [
  {
    id: 'task',
    label: 'What to run',
    hint: 'Tell the agent what to do. It gets this prompt on every run.',
  },
  { id: 'timing', label: 'When it runs', hint: 'Choose when the agent runs it.' },
] as const

/**
 * Comes to `'task' | 'timing'`.
 */
type StepId = (typeof SCHEDULE_DIALOG_STEPS)[number]['id']

interface ScheduleDialogProps {
  open: boolean
  /**
   * Also called with false once a save has gone through.
   */
  onOpenChange: (open: boolean) => void
  /** The one that is edited; none for a new one. */
  schedule?: Schedule | undefined
  projects: readonly Pick<Project, 'id' | 'name'>[]
  /** Reads the edited one again, as others have left it. */
  read: () => Promise<Schedule | undefined>
  onSave: (form: ScheduleForm) => Promise<unknown>
}

/** Begins anew each time that it opens. */
export const ScheduleDialog = ({ open, ...props }: ScheduleDialogProps) =>
  open && <OpenScheduleDialog key={props.schedule?.id} {...props} />

/**
 * Holds the step and the draft only while it is mounted, so closing the dialog drops what was not
 * saved.
 */
function OpenScheduleDialog({
  onOpenChange,
  schedule,
  projects,
  read,
  onSave,
}: Omit<ScheduleDialogProps, 'open'>) {
  // Ties the submit buttons to the form: they are handed to the dialog as its footer and so are
  // not inside the form element.
  const formId = useId()
  const [step, setStep] = useState<StepId>('task')
  // Built on each render, so a newer `schedule` prop shows up in it. Its identity changes even
  // where its contents do not.
  const saved = draftOf(schedule ?? newSchedule())
  const edit = useSharedForm({
    onSaved: () => onOpenChange(false),
    unexplained: "Couldn't save the schedule. Try again.",
    saved,
    // A new schedule has nothing stored to read again, so `saved` is the answer; the same goes for
    // a reading that finds none.
    read: async () => {
      const latest = schedule && (await read())
      return latest ? draftOf(latest) : saved
    },
    // The texts are handed on as typed. Trimming is done only for the checks and the preview: a
    // name of " Report " counts as filled in and keeps its spaces.
    write: ({ timing, ...form }) => onSave({ ...form, cron_expression: timingToCron(timing) }),
  })
  const { value: form, change, isBusy: isSaving, error } = edit

  // None when the draft names a project that is not in the list. The task then counts as
  // incomplete until another one is picked, even though `project_id` is filled.
  const project = projects.find(({ id }) => id === form.project_id)
  const isTaskComplete = Boolean(project && form.name.trim() && form.message.trim())
  const canSave = isTaskComplete && isTimingValid(form.timing)
  // Enter in a field and the footer buttons both end up here. `step` keeps the value of this
  // render, so one submit from the task step moves on but cannot also save. `isSaving` keeps a
  // second Enter from sending the form twice.
  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (step === 'task' && isTaskComplete) setStep('timing')
    if (step === 'timing' && canSave && !isSaving) edit.submit()
  }
  // Puts a conflicting value into words. The cast rests on `name`, as only the timing is no plain
  // value. A project that is not in the list is shown by its id: "p7" stays "p7".
  const textOf = (name: keyof Draft, value: unknown): string => {
    if (name === 'timing') return describeTiming(value as ScheduleTiming)
    if (name === 'enabled') return value ? 'Active' : 'Paused'
    return (name === 'project_id' && projects.find(({ id }) => id === value)?.name) || String(value)
  }
  return (
    <Dialog
      open
      onOpenChange={(isOpen) => !isSaving && onOpenChange(isOpen)}
      title={schedule ? 'Edit schedule' : 'New schedule'}
      description={SCHEDULE_DIALOG_STEPS.find(({ id }) => id === step)!.hint}
      footer={
        step === 'task' ? (
          <>
            <Button disabled={isSaving} onClick={() => onOpenChange(false)}>
              Cancel
            </Button>
            <Button key="continue" type="submit" form={formId} variant="primary" disabled={!isTaskComplete}>
              Continue
            </Button>
          </>
        ) : (
          <>
            <div className="mr-auto">
              <Switch checked={form.enabled} onCheckedChange={(enabled) => change({ enabled })}>
                Active
                <span className="sr-only"> Turn off to save the schedule without running it.</span>
              </Switch>
            </div>
            <Button disabled={isSaving} onClick={() => setStep('task')}>
              Back
            </Button>
            <Button
              key="save"
              type="submit"
              form={formId}
              variant="primary"
              busy={isSaving}
              disabled={!canSave}
              // It stands where "Continue" was: the second press of a double click is not meant for it.
              onClick={(event) => event.detail > 1 && event.preventDefault()}
            >
              {schedule ? 'Save changes' : 'Create schedule'}
            </Button>
          </>
        )
      }
    >
      <form id={formId} onSubmit={submit} className="flex flex-col gap-4">
        <StepBar step={step} onStepChange={setStep} isTaskComplete={isTaskComplete} />
        <ChangedElsewhereNotes conflicts={edit.conflicts} names={MEMBER_NAMES} textOf={textOf} />
        {step === 'task' ? (
          <TaskFields form={form} change={change} projects={projects} projectId={project?.id} />
        ) : (
          <>
            <div className="rounded-lg bg-muted px-3 py-2">
              <p className="truncate font-medium">{form.name.trim()}</p>
              <p className="line-clamp-2 text-sm text-muted-foreground">
                {[project?.name, form.message.trim()].filter(Boolean).join(' · ')}
              </p>
            </div>
            <ScheduleTimingBuilder
              value={form.timing}
              onChange={(timing) => change({ timing })}
              timezone={form.timezone}
              onTimezoneChange={(timezone) => change({ timezone })}
            />
            {error && <FailureNote>{error}</FailureNote>}
          </>
        )}
      </form>
    </Dialog>
  )
}

interface StepBarProps {
  step: StepId
  onStepChange: (step: StepId) => void
  isTaskComplete: boolean
}

/**
 * The task step can be returned to at any time, the timing step is locked until the task is
 * complete. The check mark replaces the 1 only while the timing step is current. `type="button"`
 * matters: without it a press would submit the form around the bar.
 */
const StepBar = ({ step, onStepChange, isTaskComplete }: StepBarProps) => (
  <ol className="flex gap-2">
    {SCHEDULE_DIALOG_STEPS.map(({ id, label }, place) => {
      const isCurrent = id === step
      return (
        <li key={id} className="flex-1">
          <button
            type="button"
            aria-current={isCurrent ? 'step' : undefined}
            disabled={id === 'timing' && !isTaskComplete}
            onClick={() => onStepChange(id)}
            className={cn(
              'flex w-full items-center gap-2 border-t-2 py-1.5 text-left text-sm font-medium disabled:opacity-50',
              isCurrent
                ? 'border-primary text-foreground'
                : 'border-border text-muted-foreground enabled:hover:text-foreground',
            )}
          >
            <span
              className={cn(
                'grid size-5 place-items-center rounded-full text-xs tabular-nums',
                isCurrent ? 'bg-primary text-primary-foreground' : 'bg-selected',
              )}
            >
              {id === 'task' && step === 'timing' ? <Check className="size-3" /> : place + 1}
            </span>
            {label}
          </button>
        </li>
      )
    })}
  </ol>
)

interface TaskFieldsProps {
  form: Draft
  change: (changes: Partial<Draft>) => void
  projects: ScheduleDialogProps['projects']
  /**
   * The id of the project that was found, not the one in the draft, so an unknown id leaves
   * nothing selected.
   */
  projectId: string | undefined
}

/**
 * Keeps no state: each input passes on just its own member, so these fields can unmount when the
 * step changes.
 */
const TaskFields = ({ form, change, projects, projectId }: TaskFieldsProps) => (
  <>
    <Field label="Prompt">
      <TextArea
        data-autofocus
        rows={4}
        value={form.message}
        onChange={({ target }) => change({ message: target.value })}
        placeholder="Give me a morning briefing with today's priorities…"
        className="min-h-24"
      />
    </Field>
    <div className="grid gap-4 sm:grid-cols-2">
      <Field label="Name">
        <Input
          value={form.name}
          onChange={({ target }) => change({ name: target.value })}
          placeholder="Morning briefing"
        />
      </Field>
      <Field label="Project">
        <Select
          value={projectId}
          onValueChange={(project_id) => change({ project_id })}
          placeholder="Select a project"
        >
          <SelectItems of={projects.map(({ id, name }) => [id, name])} />
        </Select>
      </Field>
    </div>
    <Field label="Description" aside={<span className="text-muted-foreground">(optional)</span>}>
      <Input
        value={form.description}
        onChange={({ target }) => change({ description: target.value })}
        placeholder="Daily summary for the team"
      />
    </Field>
  </>
)
