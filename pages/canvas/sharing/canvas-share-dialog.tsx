/*
 * Lets a user make a public link to a snapshot of a canvas, and lists the links made before so
 * that they can be turned off. The form checks the chosen expiry, sends it with the read arguments
 * of this canvas version, and on success gives way to the view that holds the new address. The
 * list stays below in both states. The dialog component has to stay mounted while closed, since a
 * result that comes in then is kept in its state until the next opening.
 */
import { Share2, TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import { capitalize } from '@/core/capitalize'
import { useCanvasShares, useCreateCanvasShare, useRevokeCanvasShare } from '@/core/data/canvases'
import type { CanvasCapability, CanvasShareCreated } from '@/core/endpoints/canvases'
import { messageOf } from '@/core/message-of'
import { toTimeField } from '@/core/time-text'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { Select, SelectItems } from '@/ui/select'
import { FailureLine } from '@/ui/states'
import { errorCodeOf } from '../host/canvas-actions'
import { readActionArgsOf } from '../host/read-action-args'
import { CanvasShareLinksList } from './share-links-list'
import { CanvasShareResultView } from './share-result-view'
import {
  expiryBounds,
  SHARE_EXPIRY_MAX_DAYS,
  SHARE_EXPIRY_OPTIONS,
  type ShareExpiry,
  validateShareExpiry,
} from './share-expiry'

interface CanvasShareDialogProps {
  canvasId: string
  canvasName: string
  version: number
  /**
   * Feeds only the notice about what the link includes; the request to create a link doesn't carry
   * it.
   */
  capabilities: readonly CanvasCapability[]
  open: boolean
  onOpenChange: (open: boolean) => void
}

export function CanvasShareDialog({
  canvasId,
  canvasName,
  version,
  capabilities,
  open,
  onOpenChange,
}: CanvasShareDialogProps) {
  // The chosen expiry and the custom time outlive a closing; only the error and the result are
  // dropped.
  const [expiry, setExpiry] = useState<ShareExpiry>('7d')
  const [custom, setCustom] = useState('')
  const [error, setError] = useState<string | null>(null)
  const [created, setCreated] = useState<CanvasShareCreated | null>(null)
  const creation = useCreateCanvasShare(canvasId)
  // The variable of this mutation is the id of the link. The list gets it only while the call is
  // pending, so a row stops looking busy once the call has settled.
  const revocation = useRevokeCanvasShare(canvasId)
  const { data, isLoading } = useCanvasShares(canvasId, open)
  // A result is there to be copied once, and an error belongs to one try. What comes while the dialog is closed
  // waits for the next opening.
  const [wasOpen, setWasOpen] = useState(open)
  // Done while rendering, not in an effect, so that an old result is never painted after a change.
  // Storing the new value first keeps this from running again without end. Only the step from open
  // to closed clears: a link that arrives while closed survives the next opening, which just sets
  // wasOpen to true, and goes with the closing after it.
  if (open !== wasOpen) {
    setWasOpen(open)
    if (!open) {
      setError(null)
      setCreated(null)
    }
  }

  const create = async () => {
    // The end is worked out at the click, so "7 days" counts from then and not from when the
    // dialog was opened.
    const checked = validateShareExpiry(expiry, custom)
    // Also removes the error of the try before, so that it doesn't stand beside a running request.
    setError('error' in checked ? checked.error : null)
    if ('error' in checked) return
    try {
      const share = { expires_at: checked.expiresAt, read_args: readActionArgsOf(canvasId, version) }
      setCreated(await creation.mutateAsync(share))
    } catch (thrown) {
      // Missing consent gets its own text because trying again won't help until access has been
      // allowed.
      setError(
        errorCodeOf(thrown) === 'consent_required'
          ? "Review and allow this canvas's access first, then create the link."
          : messageOf(thrown, "Couldn't create the link."),
      )
    }
  }

  return (
    <Dialog
      open={open}
      onOpenChange={onOpenChange}
      title={`Share a snapshot of ${canvasName}`}
      description="Anyone with the link can open a read-only copy of this canvas without signing in. It shows the data as it is right now. Nothing is loaded from your integrations and nothing can be changed."
    >
      <div className="flex flex-col gap-4">
        {created ? (
          <CanvasShareResultView created={created} />
        ) : (
          <>
            <SnapshotNotice capabilities={capabilities} />
            <ExpiryFields expiry={expiry} custom={custom} onExpiry={setExpiry} onCustom={setCustom} />
            <FailureLine>{error}</FailureLine>
            <Button
              variant="primary"
              icon={<Share2 />}
              busy={creation.isPending}
              className="self-start"
              onClick={() => void create()}
            >
              {creation.isPending ? 'Taking snapshot…' : 'Create link'}
            </Button>
          </>
        )}
        <CanvasShareLinksList
          links={data?.shares ?? []}
          isLoading={isLoading}
          revokingId={revocation.isPending ? revocation.variables : undefined}
          onRevoke={revocation.mutate}
        />
      </div>
    </Dialog>
  )
}

function SnapshotNotice({ capabilities }: { capabilities: readonly CanvasCapability[] }) {
  const reads = capabilities.filter(({ mode }) => mode === 'read')
  // Every capability that isn't a read is counted as a write. With five capabilities of which
  // three are reads, the notice lists three lines and says that 2 actions that change data are not
  // included.
  const writes = capabilities.length - reads.length
  return (
    <section className="flex gap-3 rounded-lg bg-warning/10 px-4 py-3 text-sm">
      <TriangleAlert className="mt-0.5 text-warning" />
      <div className="flex min-w-0 flex-col gap-2">
        <p>
          The link includes everything below, taken with your connections. Share it only with people who
          should see this data.
        </p>
        {reads.length > 0 ? (
          <ul className="flex flex-col gap-0.5">
            {reads.map(({ key, provider, description, action }) => (
              <li key={key}>
                {capitalize(provider)} · {description || action}
              </li>
            ))}
          </ul>
        ) : (
          <p>This canvas doesn't read from any integration.</p>
        )}
        {writes > 0 && (
          <p>
            {writes === 1 ? '1 action that changes data is' : `${writes} actions that change data are`} not
            included.
          </p>
        )}
      </div>
    </section>
  )
}

interface ExpiryFieldsProps {
  expiry: ShareExpiry
  custom: string
  onExpiry: (expiry: ShareExpiry) => void
  onCustom: (custom: string) => void
}

/**
 * The date field shows only for the custom choice, but its text lives in the dialog, so switching
 * to "7 days" and back brings it back.
 */
function ExpiryFields({ expiry, custom, onExpiry, onCustom }: ExpiryFieldsProps) {
  // Worked out once for each mount, so the limits of the picker don't move with every render. They
  // only guide the choice: validateShareExpiry measures again from the moment of the click and has
  // the last word.
  const [{ earliest, latest }] = useState(() => expiryBounds(Date.now()))
  return (
    <Field
      label="Link expires after"
      hint={`Links can last up to ${SHARE_EXPIRY_MAX_DAYS} days. You can turn one off any time.`}
    >
      <div className="flex gap-2">
        <Select value={expiry} onValueChange={onExpiry} className="w-56">
          <SelectItems of={SHARE_EXPIRY_OPTIONS.map(({ value, label }) => [value, label])} />
        </Select>
        {expiry === 'custom' && (
          <Input
            id={undefined}
            type="datetime-local"
            aria-label="Expiry date and time"
            aria-labelledby={undefined}
            min={toTimeField(earliest)}
            max={toTimeField(latest)}
            value={custom}
            onChange={({ target }) => onCustom(target.value)}
          />
        )}
      </div>
    </Field>
  )
}
