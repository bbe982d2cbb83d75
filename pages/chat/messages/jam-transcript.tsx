/** What was said in a call. */
import { FileText, X } from 'lucide-react'
import { Dialog } from 'radix-ui'
import { useState } from 'react'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { type JamTranscriptSegment, jamsApi } from '@/core/endpoints/jams'
import { queryKeys } from '@/core/query/query-keys'
import { useWindowEvent } from '@/core/use-window-event'
import { cn } from '@/ui/cn'
import { useDialogFocus } from '@/ui/dialog-focus'
import { LoadedList } from '@/ui/loaded-list'
import { IconButton } from '@/ui/icon-button'
import { Tooltip } from '@/ui/tooltip'
import { CopyIconButton } from '@/ui/copy-snippet'
import { useDrawerTransition } from './use-drawer-transition'

/**
 * A name that is missing or only blanks gives way to the speaker's id. Trimming turns blanks into
 * an empty string, which `??` would keep.
 */
const speakerOf = ({ participant_name, participant_user_id }: JamTranscriptSegment): string =>
  participant_name?.trim() || participant_user_id

/**
 * One shared array, so that `entries` keeps its identity between renders while there is no data.
 */
const NOTHING_SAID: readonly JamTranscriptSegment[] = []

interface JamTranscriptDrawerProps {
  open: boolean
  onClose: () => void
  jamId: string
}

/**
 * A drawer over the whole window that loads a call's transcript while it is open; one query serves
 * both the list and the text to copy. Escape, the backdrop, the cross and the dialog's own wish to
 * close all end in `onClose`. The drawer keeps no open state itself, so it stays until its owner
 * changes `open`.
 */
function JamTranscriptDrawer({ open, onClose, jamId }: JamTranscriptDrawerProps) {
  // `mounted` decides whether the dialog is in the page, `entered` where it stands: until that is
  // true the backdrop is transparent and the panel lies one full width to the right.
  const { mounted, entered } = useDrawerTransition(open)
  const transcript = useWorkspaceQuery({
    // Built from the workspace's id as well as the call's, so that a change of workspace asks
    // under another key.
    queryKey: (companyId) => queryKeys.jams.transcript(companyId, jamId),
    queryFn: () => jamsApi.getTranscript(jamId),
    enabled: open,
    // A call may still go on.
    staleTime: 0,
    retry: false,
  })
  // There is no data while the first request runs or if it fails. The list below also gets the
  // whole query, to tell these cases from a call without any words.
  const entries = transcript.data ?? NOTHING_SAID
  // Also while a tooltip is open, which would take the key for itself.
  useWindowEvent('keydown', ({ key }) => key === 'Escape' && onClose(), open)
  // Its buttons are still outside of the window, which must not scroll there.
  const { content } = useDialogFocus(false)
  // Reads as the list does, such as 'Mina: Hello'; the lines are joined only when the copy button
  // asks for its text.
  const lines = entries.map((entry) => `${speakerOf(entry)}: ${entry.text}`)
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
              <CopyIconButton label="Copy transcript" text={() => lines.join('\n')} />
              <IconButton label="Close transcript" tooltip="Close" onClick={onClose}>
                <X />
              </IconButton>
            </header>
            <div
              // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- it scrolls
              tabIndex={0}
              className="flex min-h-0 flex-1 flex-col gap-2.5 overflow-y-auto px-5 py-4 text-md -outline-offset-2"
            >
              <LoadedList
                inline
                query={transcript}
                name="transcript"
                failure="Failed to load transcript"
                items={entries}
                empty="No transcript recorded."
                className="px-0 text-md text-muted-foreground"
              >
                {entries.map((entry, place) => (
                  <p key={entry.id ?? place} className="wrap-anywhere">
                    <strong className="font-semibold">{speakerOf(entry)}: </strong>
                    {entry.text}
                  </p>
                ))}
              </LoadedList>
            </div>
          </section>
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  )
}

/**
 * Owns the open state of the drawer, which is rendered while closed too, so that it can slide out
 * before it goes.
 */
export function JamTranscriptButton({ jamId }: { jamId: string }) {
  const [isOpen, setIsOpen] = useState(false)
  // State is used for a stable identity here: the outer arrow is the initializer, the inner one
  // the handler, and the drawer gets the same `onClose` in each render.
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
