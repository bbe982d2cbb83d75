/*
 * Turns a confirm dialog into a promise: `ask` keeps the question together with its resolver, and
 * the rendered `dialog` settles it with true or false. The caller has to render `dialog`, or the
 * promise stays pending.
 */
import { useState } from 'react'
import { ConfirmDialog } from '@/ui/confirm-dialog'

interface Question {
  title: string
  description: string
  /** Such as the configuration that is agreed to. */
  details?: string
  confirmLabel: string
  danger?: boolean
}

/** One question at a time; whoever asks goes on with the answer. */
export function useQuestion() {
  const [asked, setAsked] = useState<Question & { answer: (isConfirmed: boolean) => void }>()
  const ask = (question: Question) =>
    new Promise<boolean>((answer) => {
      setAsked({ ...question, answer })
    })
  const dialog = asked && (
    <ConfirmDialog
      open
      onOpenChange={() => {
        // When a close follows a confirmation, this false changes nothing: a promise keeps its
        // first result.
        asked.answer(false)
        setAsked(undefined)
      }}
      title={asked.title}
      description={
        <>
          {asked.description}
          {asked.details && (
            <code className="mt-3 block max-h-48 overflow-auto rounded-lg bg-surface-sunken p-2.5 font-mono text-xs whitespace-pre">
              {asked.details}
            </code>
          )}
        </>
      }
      confirmLabel={asked.confirmLabel}
      danger={asked.danger ?? false}
      onConfirm={() => asked.answer(true)}
    />
  )
  return { ask, dialog }
}
