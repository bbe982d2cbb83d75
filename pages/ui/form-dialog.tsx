import { type ComponentProps, type ReactNode, useId } from 'react'
import { Button } from './button'
import { cn } from './cn'
import { Dialog } from './dialog'
import { FormIsSent } from './field'
import { FailureNote } from './states'

interface FormDialogProps extends Pick<
  ComponentProps<typeof Dialog>,
  'title' | 'description' | 'lead' | 'size' | 'focusesFields'
> {
  submitLabel: string
  /** What the button says while the form is being sent. */
  busyLabel?: string
  submitIcon?: ReactNode
  /** What is sent destroys something. */
  danger?: boolean
  isBusy: boolean
  /** What is under way ends with the dialog. */
  isCancellable?: boolean
  canSubmit?: boolean
  /** The browser refuses what its fields' types don't allow, and says so. */
  validates?: boolean
  /** Why it could not be sent. */
  error?: string | undefined
  onSubmit: () => void
  onClose: () => void
  children: ReactNode
}

/** Asks for something and sends it. Until the answer is there it stays, so that none is missed. */
export function FormDialog({
  submitLabel,
  busyLabel = submitLabel,
  submitIcon,
  danger = false,
  isBusy,
  isCancellable = false,
  canSubmit = true,
  validates = false,
  error,
  onSubmit,
  onClose,
  children,
  ...dialog
}: FormDialogProps) {
  const formId = useId()
  const isHeld = isBusy && !isCancellable
  return (
    <Dialog
      {...dialog}
      open
      onOpenChange={() => !isHeld && onClose()}
      footer={
        <>
          <Button disabled={isHeld} onClick={onClose}>
            Cancel
          </Button>
          <Button
            type="submit"
            form={formId}
            variant={danger ? 'danger' : 'primary'}
            icon={submitIcon}
            busy={isBusy}
            disabled={!canSubmit}
          >
            {isBusy ? busyLabel : submitLabel}
          </Button>
        </>
      }
    >
      <form
        id={formId}
        noValidate={!validates}
        className={cn('flex flex-col gap-4', isBusy && 'pointer-events-none')}
        onSubmit={(event) => {
          event.preventDefault()
          // A portal passes its events on to the form in which the dialog was written.
          event.stopPropagation()
          if (canSubmit && !isBusy) onSubmit()
        }}
      >
        {error && <FailureNote>{error}</FailureNote>}
        <FormIsSent value={isBusy}>{children}</FormIsSent>
      </form>
    </Dialog>
  )
}
