/*
 * Shows the address of a link that was just made, ready to copy, and below it what became of each
 * action in the snapshot. Everything comes from the one answer that is passed in, and nothing is
 * loaded or stored here. The status of an entry picks its mark and its added text, and a single
 * failed entry is enough for a warning under the list.
 */
import { Check, Minus, X } from 'lucide-react'
import { capitalize } from '@/core/capitalize'
import type { CanvasShareCreated, SnapshotCaptureEntry } from '@/core/endpoints/canvases'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { CopyButton } from '@/ui/copy-snippet'
import { shareTimeNote } from './share-expiry'

/** The one time that the new link shows. */
export function CanvasShareResultView({ created }: { created: CanvasShareCreated }) {
  const { url, share, capture } = created
  // Without an end time there is no note, and the hint starts at "Copy it now".
  const expiry = shareTimeNote('Expires', share?.expires_at)
  return (
    <>
      <Field
        label="Your link"
        hint={`${expiry && `${expiry}. `}Copy it now: for safety the link can't be shown again. If you lose it, turn it off and create a new one.`}
      >
        <div className="flex gap-2">
          <div className="min-w-0 flex-1">
            <Input
              readOnly
              value={url}
              aria-label="Share link"
              aria-labelledby={undefined}
              onFocus={({ target }) => target.select()}
            />
          </div>
          <CopyButton label="link" value={url} className="h-8" />
        </div>
      </Field>
      {capture?.length > 0 && <SnapshotCaptureList capture={capture} />}
    </>
  )
}

/**
 * Only failed entries bring up the warning. Skipped ones don't, since they are actions that change
 * data and are left out on purpose.
 */
const SnapshotCaptureList = ({ capture }: Pick<CanvasShareCreated, 'capture'>) => (
  <section className="flex flex-col gap-2">
    <h3 className="text-sm font-medium">Included in the snapshot</h3>
    <ul className="flex flex-col gap-1 text-sm">
      {capture.map((entry) => (
        <SnapshotCaptureRow key={entry.key} entry={entry} />
      ))}
    </ul>
    {capture.some(({ status }) => status === 'error') && (
      <p className="rounded-lg bg-warning/10 px-3 py-2 text-sm">
        Some data couldn't be captured, so those parts will show an error in the shared copy. Fix the issue
        and create a new link to include them.
      </p>
    )}
  </section>
)

function SnapshotCaptureRow({ entry }: { entry: SnapshotCaptureEntry }) {
  // The error text is shown only with the status error, and a general one stands in when the entry
  // brings none.
  const { provider, action, status, error } = entry
  return (
    <li className="flex items-start gap-2">
      <CaptureMark status={status} />
      <span className="min-w-0 flex-1 wrap-anywhere">
        {capitalize(provider)} · {action}
        {status === 'skipped' && <span className="text-muted-foreground"> (changes data, not included)</span>}
        {status === 'error' && <span className="text-danger"> · {error || "Couldn't be captured"}</span>}
      </span>
    </li>
  )
}

function CaptureMark({ status }: Pick<SnapshotCaptureEntry, 'status'>) {
  // A status that has no mark of its own is drawn as failed. The table stands further down, which
  // works because it is read only when a row is drawn, after the whole module has run.
  const { Icon, label, tone } = CAPTURE_MARKS[status] ?? CAPTURE_MARKS.error
  return (
    <span className={tone}>
      <Icon className="mt-0.5" />
      <span className="sr-only">{label}</span>
    </span>
  )
}

/**
 * The label is for screen readers, which get nothing from the icon or its colour.
 */
const CAPTURE_MARKS = {
  ok: { Icon: Check, label: 'Captured', tone: 'text-success' },
  skipped: { Icon: Minus, label: 'Not included', tone: 'text-muted-foreground' },
  error: { Icon: X, label: 'Failed', tone: 'text-danger' },
}
