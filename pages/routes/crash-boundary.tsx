/*
 * Catches a failed render anywhere below the boundary and puts a short notice in place of the
 * tree, with a modal form where the user can tell what happened. The boundary's one flag goes from
 * false to true and nothing here sets it back, so the failed tree is not tried again. The form
 * keeps its text in the browser's own fields until it is submitted; how reportCrash settles then
 * decides between thanks and another try.
 */
import { Component, type FormEvent, type ReactNode, useState } from 'react'
import { reportCrash, takesErrorReports } from '@/core/error-reports'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { Input, TextArea } from '@/ui/input'

/** Drawn by the browser itself, not by the kit's dialog: little can fail in it after the rest has. */
function CrashReportDialog() {
  // Undefined until the first answer. 'failed' leaves the form mounted, so the typed words survive
  // for another try; 'sent' takes away the form and its button.
  const [outcome, setOutcome] = useState<'sent' | 'failed'>()
  const send = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault()
    const form = new FormData(event.currentTarget)
    const text = (name: string) => form.get(name) as string
    // A rejection, for example when the client's code cannot be loaded, ends in 'failed'.
    reportCrash({ name: text('name'), email: text('email'), message: text('message') }).then(
      () => setOutcome('sent'),
      () => setOutcome('failed'),
    )
  }
  return (
    <dialog
      ref={(dialog) => {
        // The inline ref can run again after a render, when the dialog is open already.
        if (dialog && !dialog.open) dialog.showModal()
      }}
      aria-labelledby="crash-title"
      className="m-auto w-100 rounded-xl bg-surface-raised p-5 text-foreground shadow-overlay"
    >
      <h2 id="crash-title" className="text-md font-semibold">
        Tell us what happened
      </h2>
      {outcome === 'sent' ? (
        <p className="mt-1">Thank you. Reload the page to go on.</p>
      ) : (
        <form id="crash-report" className="mt-1 flex flex-col gap-3" onSubmit={send}>
          <p className="text-muted-foreground">Your words help us to find the cause.</p>
          <Field label="Name">
            <Input name="name" autoComplete="name" />
          </Field>
          <Field label="Email">
            <Input name="email" type="email" autoComplete="email" />
          </Field>
          <Field
            label="What were you doing?"
            error={outcome === 'failed' && 'Your report could not be sent. Please try again.'}
          >
            <TextArea name="message" required />
          </Field>
        </form>
      )}
      <form method="dialog" className="mt-4 flex justify-end gap-2">
        <Button type="submit">Close</Button>
        {outcome !== 'sent' && (
          <Button type="submit" form="crash-report" variant="primary">
            Send report
          </Button>
        )}
      </form>
    </dialog>
  )
}

/** Takes the place of the whole interface when a render fails. The user reloads to go on. */
export class CrashBoundary extends Component<{ children: ReactNode }, { crashed: boolean }> {
  override state = { crashed: false }

  static getDerivedStateFromError() {
    return { crashed: true }
  }

  override render() {
    if (!this.state.crashed) return this.props.children
    return (
      <>
        <p className="p-8 text-center">Something went wrong</p>
        {takesErrorReports && <CrashReportDialog />}
      </>
    )
  }
}
