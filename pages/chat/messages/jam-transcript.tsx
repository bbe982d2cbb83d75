/** What was said in a call. */
import { Check, Copy, FileText, X } from 'lucide-react'
import { Dialog } from 'radix-ui'
import { type ReactNode, useEffect, useState } from 'react'
import { type JamTranscriptSegment, jamsApi } from '@/core/endpoints/jams'
import { messageOf } from '@/core/message-of'
import { cn } from '@/ui/cn'
import { useDialogFocus } from '@/ui/dialog-focus'
import { IconButton } from '@/ui/icon-button'
import { Spinner } from '@/ui/spinner'
import { Tooltip } from '@/ui/tooltip'
import { useCopied } from '@/ui/use-copied'
import { useDrawerTransition } from './use-drawer-transition'

const speakerOf = ({ participant_name, participant_user_id }: JamTranscriptSegment): string =>
  participant_name?.trim() || participant_user_id

interface Loading {
  entries: readonly JamTranscriptSegment[]
  isLoading: boolean
  error: string | null
}

/** Read anew each time the drawer opens; until then it shows what it held. */
function useTranscript(jamId: string, open: boolean): Loading {
  const [state, setState] = useState<Loading>({ entries: [], isLoading: false, error: null })
  const [loadedFor, setLoadedFor] = useState<string | null>(null)
  const wanted = open ? jamId : null
  if (wanted !== loadedFor) {
    setLoadedFor(wanted)
    if (wanted !== null) setState({ ...state, isLoading: true, error: null })
  }
  useEffect(() => {
    if (wanted === null) return undefined
    let isCurrent = true
    const settle = (change: Partial<Loading>) => {
      if (isCurrent) setState((state) => ({ ...state, ...change, isLoading: false }))
    }
    jamsApi.getTranscript(wanted).then(
      (entries) => settle({ entries: entries ?? [] }),
      (error: unknown) => settle({ error: messageOf(error, 'Failed to load transcript') }),
    )
    return () => {
      isCurrent = false
    }
  }, [wanted])
  return state
}

function transcriptBody({ entries, isLoading, error }: Loading): ReactNode {
  if (isLoading) {
    return (
      <p className="flex items-center gap-2 text-muted-foreground">
        <Spinner /> Loading transcript…
      </p>
    )
  }
  if (error !== null) return <p className="text-danger">{error}</p>
  if (entries.length === 0) return <p className="text-muted-foreground">No transcript recorded.</p>
  return entries.map((entry, place) => (
    <p key={entry.id ?? place} className="wrap-anywhere">
      <strong className="font-semibold">{speakerOf(entry)}: </strong>
      {entry.text}
    </p>
  ))
}

interface JamTranscriptDrawerProps {
  open: boolean
  onClose: () => void
  jamId: string
}

function JamTranscriptDrawer({ open, onClose, jamId }: JamTranscriptDrawerProps) {
  const { mounted, entered } = useDrawerTransition(open)
  const transcript = useTranscript(jamId, open)
  const [isCopied, copy] = useCopied()
  // Also while a tooltip is open, which would take the key for itself.
  useEffect(() => {
    if (!open) return undefined
    const listening = new AbortController()
    window.addEventListener('keydown', ({ key }) => key === 'Escape' && onClose(), listening)
    return () => listening.abort()
  }, [open, onClose])
  // Its buttons are still outside of the window, which must not scroll there.
  const { content } = useDialogFocus(false)
  const lines = transcript.entries.map((entry) => `${speakerOf(entry)}: ${entry.text}`)
  return (
    <Dialog.Root open={mounted} onOpenChange={onClose}>
      <Dialog.Portal>
        <Dialog.Content
          {...content}
          aria-describedby={undefined}
          data-slot="app-overlay"
          data-testid="jam-transcript-drawer"
          className="fixed inset-0 z-[10050] overflow-hidden outline-none"
        >
          <button
            type="button"
            aria-label="Close"
            tabIndex={-1}
            onClick={onClose}
            className={cn(
              'absolute inset-0 bg-black/30 transition-opacity duration-200 ease-out',
              !entered && 'opacity-0',
            )}
          />
          <section
            className={cn(
              'absolute inset-y-0 right-0 flex w-full max-w-lg flex-col bg-surface-raised shadow-overlay transition-transform duration-300 ease-out',
              !entered && 'translate-x-full',
            )}
          >
            <header className="flex items-start gap-1 border-b border-border py-3 pr-3 pl-5">
              <div className="min-w-0 flex-1">
                <Dialog.Title className="text-md font-semibold">Jam transcript</Dialog.Title>
                <p className="text-muted-foreground">Full transcript of the jam conversation</p>
              </div>
              <IconButton label="Copy transcript" onClick={() => copy(lines.join('\n'))}>
                {isCopied ? <Check className="text-success" /> : <Copy />}
              </IconButton>
              <IconButton label="Close transcript" tooltip="Close" onClick={onClose}>
                <X />
              </IconButton>
            </header>
            <div
              // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- it scrolls
              tabIndex={0}
              className="flex min-h-0 flex-1 flex-col gap-2.5 overflow-y-auto px-5 py-4 text-md -outline-offset-2"
            >
              {transcriptBody(transcript)}
            </div>
          </section>
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  )
}

export function JamTranscriptButton({ jamId }: { jamId: string }) {
  const [isOpen, setIsOpen] = useState(false)
  const [close] = useState(() => () => setIsOpen(false))
  return (
    <>
      <Tooltip label="View transcript" side="top">
        <button
          type="button"
          aria-label="View transcript"
          aria-haspopup="dialog"
          onClick={() => setIsOpen(true)}
          className="inline-flex w-fit items-center gap-1 text-sm font-medium text-primary hover:underline"
        >
          Transcript
          <FileText className="size-3.5" />
        </button>
      </Tooltip>
      <JamTranscriptDrawer open={isOpen} onClose={close} jamId={jamId} />
    </>
  )
}
