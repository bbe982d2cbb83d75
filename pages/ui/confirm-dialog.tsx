import { AlertDialog as Primitive } from 'radix-ui'
import { type ReactNode, useState } from 'react'
import { messageOf } from '@/core/message-of'
import { Button } from './button'
import { FailureNote } from './states'
import { useDialogFocus } from './dialog-focus'

interface QuestionProps {
  title: string
  /** What will happen, and whether it can be undone. */
  description: ReactNode
  /** The verb of the act, such as "Delete". */
  confirmLabel: string
  /** What the button says meanwhile. */
  busyLabel?: string
  danger?: boolean
  /** What to say of a failure that doesn't explain itself. */
  unexplained?: string
  /** The dialog waits for its end. A failure's message stands in the dialog, and the act can be tried again. */
  onConfirm: () => void | Promise<unknown>
}

interface ConfirmDialogProps extends QuestionProps {
  open: boolean
  onOpenChange: (open: boolean) => void
}

export function ConfirmDialog({ open, onOpenChange, ...question }: ConfirmDialogProps) {
  const { veil, content } = useDialogFocus()
  return (
    <Primitive.Root open={open} onOpenChange={onOpenChange}>
      <Primitive.Portal>
        <Primitive.Overlay {...veil} className="veil grid place-items-center p-6">
          <Question {...question} focus={content} close={() => onOpenChange(false)} />
        </Primitive.Overlay>
      </Primitive.Portal>
    </Primitive.Root>
  )
}

function Question({
  title,
  description,
  confirmLabel,
  busyLabel = confirmLabel,
  danger,
  unexplained = "That didn't work. Please try again.",
  onConfirm,
  focus,
  close,
}: QuestionProps & { focus: ReturnType<typeof useDialogFocus>['content']; close: () => void }) {
  const [busy, setBusy] = useState(false)
  const [failure, setFailure] = useState<string>()

  const confirm = async () => {
    setBusy(true)
    setFailure(undefined)
    try {
      await onConfirm()
      close()
    } catch (error) {
      setFailure(messageOf(error, unexplained))
      setBusy(false)
    }
  }

  return (
    <Primitive.Content
      {...focus}
      onEscapeKeyDown={(event) => busy && event.preventDefault()}
      className="floating w-full max-w-100 rounded-xl bg-surface-raised p-5 shadow-overlay outline-none"
    >
      <Primitive.Title className="text-md font-semibold">{title}</Primitive.Title>
      <Primitive.Description className="mt-1 text-muted-foreground">{description}</Primitive.Description>
      {failure && <FailureNote className="mt-3">{failure}</FailureNote>}
      <div className="mt-5 flex justify-end gap-2">
        <Primitive.Cancel asChild>
          <Button disabled={busy}>Cancel</Button>
        </Primitive.Cancel>
        <Button variant={danger ? 'danger' : 'primary'} busy={busy} onClick={() => void confirm()}>
          {busy ? busyLabel : confirmLabel}
        </Button>
      </div>
    </Primitive.Content>
  )
}
