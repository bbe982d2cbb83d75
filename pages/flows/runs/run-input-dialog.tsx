import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { TriggerInputForm } from '../triggers/trigger-input-form'
import { type InputTexts, type TriggerInputField, triggerInputKind } from '../triggers/trigger-inputs'

interface RunInputDialogProps {
  open: boolean
  fields: readonly TriggerInputField[]
  values: InputTexts
  onChange: (values: InputTexts) => void
  onClose: () => void
  onRun: () => void
}

export function RunInputDialog({ open, fields, values, onChange, onClose, onRun }: RunInputDialogProps) {
  const isComplete = fields.every(
    (field) => !field.required || triggerInputKind(field) === 'boolean' || values[field.name]?.trim(),
  )
  return (
    <Dialog
      open={open}
      onOpenChange={onClose}
      title="Run input"
      description={
        <>
          This flow expects trigger input. Values are available as{' '}
          <code className="font-mono text-sm whitespace-nowrap">{'{{ trigger.input.* }}'}</code>.
        </>
      }
      footer={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button type="submit" form="run-input" variant="primary" disabled={!isComplete}>
            Run
          </Button>
        </>
      }
    >
      <form
        id="run-input"
        onSubmit={(event) => {
          event.preventDefault()
          if (isComplete) onRun()
        }}
      >
        <TriggerInputForm fields={fields} values={values} onChange={onChange} />
      </form>
    </Dialog>
  )
}
