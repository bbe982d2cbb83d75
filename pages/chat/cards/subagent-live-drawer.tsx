/** What one subagent says, as it says it, in a drawer over the page. */
import { ArrowLeft, X } from 'lucide-react'
import { Dialog } from 'radix-ui'
import { Button } from '@/ui/button'
import { useDialogFocus } from '@/ui/dialog-focus'
import { IconButton } from '@/ui/icon-button'
import { LoadingNote } from '@/ui/states'
import { capitalize } from '@/core/capitalize'
import { subagentDisplayTitle } from '../engine/message/subagents'
import type { SubagentRun } from '../engine/message/chat-message'
import { MarkdownContent } from '../markup/markdown-content'
import { SubagentStatusPill } from './subagent-marks'
import { useSubagentStream } from './subagent-stream'
import './drawer.css'

interface SubagentLiveDrawerProps {
  /** Whose drawer is open. */
  run: SubagentRun | undefined
  /**
   * Called without arguments by the back button, the cross, the backdrop and the dialog itself.
   */
  onClose: () => void
  backLabel: string
}

/**
 * The dialog is open exactly while there is a run. The session id is the key of the inner drawer,
 * so choosing another subagent mounts a new one: its stream state is seeded once per mount and
 * would otherwise still hold the former conversation. A new object for the same session keeps what
 * was streamed.
 */
export function SubagentLiveDrawer({ run, onClose, backLabel }: SubagentLiveDrawerProps) {
  const { content } = useDialogFocus()
  // There is no trigger inside, so the dialog reports nothing but closing, and onClose can stand
  // in for onOpenChange. The label by id is unset because it would win over aria-label, which
  // names the subagent.
  return (
    <Dialog.Root open={run !== undefined} onOpenChange={onClose}>
      <Dialog.Portal>
        <Dialog.Content
          {...content}
          aria-describedby={undefined}
          aria-label={run && `${subagentDisplayTitle(run)} subagent stream`}
          aria-labelledby={undefined}
          data-testid="subagent-live-drawer-root"
          data-slot="app-overlay"
          // The row of the message behind has clicks of its own, which portals pass on to it.
          onClick={(event) => event.stopPropagation()}
          className="fixed inset-0 z-[10050] overflow-hidden outline-none"
        >
          {run && <Drawer key={run.sessionId} run={run} onClose={onClose} backLabel={backLabel} />}
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  )
}

/**
 * The name appears here only when the heading is taken by a title. With the title "Check links",
 * the name "reviewer" and the status "done" it reads "Reviewer subagent · Finished · done";
 * without a title the heading has the name already, and "Finished · done" is left.
 */
const subtitleOf = ({ title, name, status }: SubagentRun): string => {
  const progress = status === 'running' ? 'Live response from this subagent' : `Finished · ${status}`
  return title?.trim() && name ? `${capitalize(name)} subagent · ${progress}` : progress
}

/**
 * Narrows the run to one that is there, which the caller checks before it draws.
 */
interface DrawerProps extends SubagentLiveDrawerProps {
  run: SubagentRun
}

/**
 * Chooses between three bodies: the text as soon as there is any, a waiting note while the
 * subagent runs, and otherwise its latest activity or a plain statement that nothing was recorded.
 * The dialog's content fills the whole screen, so no click lands outside it; the backdrop is
 * therefore a button of its own, kept out of the tab order because the header offers the same
 * action.
 */
function Drawer({ run, onClose, backLabel }: DrawerProps) {
  const { sessionId, name, title, status, result, latestActivity, toolUses } = run
  const messages = useSubagentStream(run)
  // The first message that isn't the user's is the one shown. The stream is seeded with such a
  // message, so there is one to find before any event arrives.
  const live = messages.find(({ isUser }) => !isUser)?.message ?? ''
  // The stream takes the run's result just once, when it is seeded. A result that comes later
  // through the run is shown by this fallback, as long as the streamed text is blank.
  const text = live.trim() ? live : (result ?? '')
  // Marks the response as busy and still streaming, and decides what an empty drawer says.
  const isRunning = status === 'running'
  return (
    <>
      <button
        type="button"
        aria-label="Close subagent live view"
        tabIndex={-1}
        onClick={onClose}
        className="absolute inset-0 bg-black/30"
      />
      <section
        data-testid="subagent-live-drawer"
        data-session-id={sessionId}
        className="drawer-enter absolute inset-y-0 right-0 flex w-full max-w-xl flex-col bg-surface-raised shadow-overlay"
      >
        <header className="flex items-start gap-2 border-b border-border py-3 pr-3 pl-5">
          <Button
            variant="ghost"
            icon={<ArrowLeft />}
            onClick={onClose}
            data-testid="subagent-live-drawer-back"
            className="-ml-3"
          >
            {backLabel}
          </Button>
          <div className="min-w-0 flex-1 wrap-anywhere">
            <Dialog.Title className="text-md font-semibold">
              {title?.trim() ? subagentDisplayTitle(run) : `${capitalize(name)} subagent`}
            </Dialog.Title>
            <p className="text-sm text-muted-foreground">{subtitleOf(run)}</p>
          </div>
          <IconButton label="Close" onClick={onClose} data-testid="subagent-live-drawer-close">
            <X />
          </IconButton>
        </header>
        {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- it scrolls */}
        <div tabIndex={0} className="flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto px-5 py-4">
          <p className="flex flex-wrap items-center gap-2 text-xs text-muted-foreground">
            <SubagentStatusPill status={status} />
            <span className="font-mono">{sessionId.slice(0, 8)}…</span>
            {typeof toolUses === 'number' && <span>{toolUses} tool uses</span>}
          </p>
          {text.trim() ? (
            <div data-testid="subagent-full-response" aria-busy={isRunning} className="text-md">
              <MarkdownContent artifactsEnabled={false} streaming={isRunning}>
                {text}
              </MarkdownContent>
            </div>
          ) : isRunning ? (
            <LoadingNote>Waiting for subagent response…</LoadingNote>
          ) : (
            <p className="text-muted-foreground">
              {latestActivity || 'No transcript recorded for this subagent.'}
            </p>
          )}
        </div>
      </section>
    </>
  )
}
