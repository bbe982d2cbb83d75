/*
 * Edits a list of email addresses that the parent owns. Typing, pasting, adding and removing each
 * build a new array and hand it to `onChange`; nothing is kept here. Rows are keyed by their
 * position because addresses may be empty or occur twice. Faults are matched by text, so equal
 * faulty entries are all marked.
 */
import { Mail, Plus, X } from 'lucide-react'
import { useContext, useRef } from 'react'
import { deployment } from '@/core/config'
import { Button } from '@/ui/button'
import { Field, FormIsSent } from '@/ui/field'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { addressesIn } from './use-inviting'

interface EmailRowsProps {
  emails: readonly string[]
  onChange: (emails: string[]) => void
  /** Those that are no addresses. */
  faulty?: readonly string[]
}

/** People to invite, one in each row. A pasted list becomes a row for each address. */
export function EmailRows({ emails, onChange, faulty = [] }: EmailRowsProps) {
  // While the form is being sent, rows can be neither added nor removed.
  const isSent = useContext(FormIsSent)
  const addButton = useRef<HTMLButtonElement>(null)
  return (
    <>
      {emails.map((email, row) => (
        <div key={row} className="flex items-center gap-1">
          <Field
            label={`Email address ${row + 1}`}
            hideLabel
            className="flex-1"
            error={faulty.includes(email) && 'This is no email address'}
          >
            <Input
              icon={<Mail />}
              inputMode="email"
              // oxlint-disable-next-line jsx-a11y/no-autofocus -- the user has just asked for the row
              autoFocus={row > 0}
              placeholder={deployment.exampleEmail}
              value={email}
              onChange={({ target }) => onChange(emails.with(row, target.value))}
              onPaste={(event) => {
                // The field would put all lines into one.
                const pasted = addressesIn(event.clipboardData.getData('text'))
                // A row that has text, or a paste with fewer than two addresses, gets the
                // browser's ordinary paste.
                if (email || pasted.length < 2) return
                // Without this the browser would also insert the raw text into the row.
                event.preventDefault()
                // Replaces the empty row itself: with rows a and '' and a pasted list of b and c,
                // `toSpliced(1, 1, b, c)` gives a, b, c.
                onChange(emails.toSpliced(row, 1, ...pasted))
              }}
            />
          </Field>
          {emails.length > 1 && (
            <IconButton
              label={`Remove email address ${row + 1}`}
              tooltip="Remove"
              disabled={isSent}
              onClick={() => {
                onChange(emails.toSpliced(row, 1))
                // Positional keys unmount the last row, whichever was removed. Focus would be lost
                // or rest on the button of another address, so it moves to one that stays.
                addButton.current?.focus()
              }}
            >
              <X />
            </IconButton>
          )}
        </div>
      ))}
      <Button
        ref={addButton}
        variant="ghost"
        icon={<Plus />}
        disabled={isSent}
        className="-ml-3.5 self-start"
        onClick={() => onChange([...emails, ''])}
      >
        Add another email
      </Button>
    </>
  )
}
