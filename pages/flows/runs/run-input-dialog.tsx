import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import type { SchemaField } from '../graph/schema-fields'
import { useFirstFields } from '../inputs/use-first-fields'
import { isNumeric } from './run-input'

interface RunInputDialogProps {
  open: boolean
  fields: readonly SchemaField[]
  values: ReadonlyMap<string, string>
  onChange: (values: ReadonlyMap<string, string>) => void
  onClose: () => void
  onRun: () => void
}

export function RunInputDialog({ open, fields, values, onChange, onClose, onRun }: RunInputDialogProps) {
  const isComplete = fields.every(({ name, required }) => !required || values.get(name)?.trim())
  const { drawn, more } = useFirstFields(fields)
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
        className="flex flex-col gap-4"
        onSubmit={(event) => {
          event.preventDefault()
          if (isComplete) onRun()
        }}
      >
        {fields.length === 0 && (
          <p className="text-muted-foreground">No input fields defined on the trigger.</p>
        )}
        {drawn.map((field) => (
          <Field
            key={field.name}
            id={`run-${field.name}`}
            label={field.required ? `${field.name} *` : field.name}
            hint={field.description}
          >
            <Input
              inputMode={isNumeric(field) ? 'decimal' : undefined}
              placeholder={field.type === 'boolean' ? 'true / false' : undefined}
              value={values.get(field.name) ?? ''}
              onChange={({ target }) => onChange(new Map(values).set(field.name, target.value))}
            />
          </Field>
        ))}
        {more}
      </form>
    </Dialog>
  )
}
