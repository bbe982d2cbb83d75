import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'

interface RenameThreadDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  title: string
  onTitleChange: (title: string) => void
  onSubmit: () => void
  isSaving: boolean
  /** What is being named. */
  entityLabel?: string
}

export function RenameThreadDialog({
  open,
  onOpenChange,
  title,
  onTitleChange,
  onSubmit,
  isSaving,
  entityLabel = 'thread',
}: RenameThreadDialogProps) {
  const canSave = title.trim() !== '' && !isSaving
  return (
    <Dialog
      open={open}
      onOpenChange={(isOpen) => !isSaving && onOpenChange(isOpen)}
      size="sm"
      title={`Rename ${entityLabel}`}
      description={<span className="sr-only">Choose a new name for this {entityLabel}.</span>}
      footer={
        <>
          <Button disabled={isSaving} onClick={() => onOpenChange(false)}>
            Cancel
          </Button>
          <Button variant="primary" disabled={!canSave} onClick={onSubmit}>
            {isSaving ? 'Saving...' : 'Save'}
          </Button>
        </>
      }
    >
      <Field label="Name">
        <Input
          placeholder={`${entityLabel} name`}
          value={title}
          onChange={(event) => onTitleChange(event.target.value)}
          onKeyDown={({ key, nativeEvent }) => {
            if (key === 'Enter' && !nativeEvent.isComposing && canSave) onSubmit()
          }}
        />
      </Field>
    </Dialog>
  )
}
