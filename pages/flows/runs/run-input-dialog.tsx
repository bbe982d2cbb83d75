/*
 * Asks for the trigger input before a run and lets it be submitted once the required fields are
 * filled; the texts belong to the caller, which gets each change through `onChange` and starts the
 * run in `onRun`.
 */
import { FormDialog } from '@/ui/form-dialog'
import { TriggerInputForm } from '../triggers/trigger-input-form'
import { type InputTexts, type TriggerInputField, triggerInputKind } from '../triggers/trigger-inputs'

interface RunInputDialogProps {
  fields: readonly TriggerInputField[]
  values: InputTexts
  onChange: (values: InputTexts) => void
  onClose: () => void
  onRun: () => void
}

export function RunInputDialog({ fields, values, onChange, onClose, onRun }: RunInputDialogProps) {
  // A required boolean never blocks, as an untouched one has no text yet. Text of spaces alone
  // counts as missing.
  const isComplete = fields.every(
    (field) => !field.required || triggerInputKind(field) === 'boolean' || values[field.name]?.trim(),
  )
  return (
    <FormDialog
      title="Run input"
      description={
        <>
          This flow expects trigger input. Values are available as{' '}
          <code className="font-mono text-sm whitespace-nowrap">{'{{ trigger.input.* }}'}</code>.
        </>
      }
      submitLabel="Run"
      isBusy={false}
      canSubmit={isComplete}
      validates
      onSubmit={onRun}
      onClose={onClose}
    >
      <TriggerInputForm fields={fields} values={values} onChange={onChange} />
    </FormDialog>
  )
}
