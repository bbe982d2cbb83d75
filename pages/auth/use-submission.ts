import { useState } from 'react'
import { flushSync } from 'react-dom'

export interface SubmissionFailure {
  message: string
  /** The name of the control that holds the fault; none when the request itself failed. */
  field?: string
}

/** What a form sends: one request at a time, and what is wrong until the next one. */
export function useSubmission() {
  const [isBusy, setBusy] = useState(false)
  const [failure, setFailure] = useState<SubmissionFailure | null>(null)

  /** Sends what the browser finds no fault with. The caret then waits in the field that the failure stands at. */
  const submit = async (
    form: HTMLFormElement,
    send: () => Promise<void>,
    explain: (error: unknown) => string,
  ): Promise<void> => {
    const faulty = form.querySelector<HTMLInputElement>('input:invalid')
    if (faulty) {
      setFailure({ message: faulty.validationMessage, field: faulty.name })
      putCaretInto(faulty)
      return
    }
    setFailure(null)
    setBusy(true)
    try {
      await send()
      setBusy(false)
    } catch (error) {
      flushSync(() => {
        setFailure({ message: explain(error) })
        setBusy(false)
      })
      const refused = form.querySelector<HTMLInputElement>('input[aria-invalid]')
      if (refused) putCaretInto(refused)
    }
  }
  return { isBusy, failure, setFailure, submit }
}

function putCaretInto(field: HTMLInputElement): void {
  field.focus()
  // Passwords and codes are typed anew, not mended.
  if (/password|code/.test(field.autocomplete)) field.select()
}
