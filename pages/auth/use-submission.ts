import { useState } from 'react'
import { flushSync } from 'react-dom'
import { messageOf } from '@/core/message-of'

interface Failure {
  message: string
  /** The name of the control that holds the fault; none when the request itself failed. */
  field?: string
}

/** What a form sends: one request at a time, and what is wrong until the next one. */
export function useSubmission(firstFailure?: string) {
  const [isBusy, setBusy] = useState(false)
  const [failure, setFailure] = useState<Failure | null>(firstFailure ? { message: firstFailure } : null)

  /** Keeps what the failure says for itself, else the given words. */
  const run = async (send: () => Promise<void>, otherwise = 'Something went wrong'): Promise<void> => {
    const page = location.href
    setFailure(null)
    setBusy(true)
    try {
      await send()
      // A page that is being left stays as it is until the next one has loaded.
      if (location.href !== page) return
    } catch (error) {
      setFailure({ message: messageOf(error, otherwise) })
    }
    flushSync(() => setBusy(false))
  }

  /** Sends what the browser finds no fault with. The caret then waits in the field that the failure stands at. */
  const submit = async (form: HTMLFormElement, ...request: Parameters<typeof run>): Promise<void> => {
    const faulty = form.querySelector<HTMLInputElement>('input:invalid')
    if (faulty) setFailure({ message: faulty.validationMessage, field: faulty.name })
    else await run(...request)
    const refused = faulty ?? form.querySelector<HTMLInputElement>('input[aria-invalid=true]')
    if (refused) putCaretInto(refused)
    // What is wrong is said until something else is typed. An event that has come this far has changed the field's
    // value; a redraw before that would take the letter back.
    document.addEventListener('input', () => setFailure(null), { once: true })
  }
  return { isBusy, failure, setFailure, run, submit }
}

function putCaretInto(field: HTMLInputElement): void {
  field.focus()
  field.scrollIntoView({ block: 'nearest' })
  // Passwords and codes are typed anew, not mended.
  if (/password|code/.test(field.autocomplete)) field.select()
}

/** A `ref` for a field whose value has a fault that the browser cannot know of. */
export const withFault =
  (fault: string | false) =>
  (field: HTMLInputElement | null): void =>
    field?.setCustomValidity(fault || '')
