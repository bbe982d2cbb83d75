/** Brings the workspace's agents into Slack. */
import { isDesktopApp } from '@/core/desktop/bridge'
import { useCan } from '@/core/permissions'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Spinner } from '@/ui/spinner'
import { FailureLine } from '@/ui/states'
import { useWork } from '@/ui/use-work'
import { useSlack } from './use-slack'

/**
 * SlackLogo uses the colour as the key of each stroke, so no two may share one.
 */
const STROKES = [
  { color: '#36c5f0', path: 'M9.5 3.5v6M3.5 9.5h6' },
  { color: '#2eb67d', path: 'M14.5 9.5v-6M14.5 9.5h6' },
  { color: '#ecb22e', path: 'M14.5 20.5v-6M20.5 14.5h-6' },
  { color: '#e01e5a', path: 'M9.5 14.5v6M9.5 14.5h-6' },
]

const SlackLogo = () => (
  <svg
    aria-hidden
    viewBox="0 0 24 24"
    fill="none"
    strokeWidth="3"
    strokeLinecap="round"
    className="size-full"
  >
    {STROKES.map(({ color, path }) => (
      <path key={color} stroke={color} d={path} />
    ))}
  </svg>
)

/** Slack's own page takes over: in the system's browser, or in place of this one. Whoever comes back can start again. */
const untilBack = () =>
  new Promise((resolve) =>
    window.addEventListener(isDesktopApp() ? 'focus' : 'pageshow', resolve, { once: true }),
  )

export function SlackInstallCard() {
  const { data: status, isLoading, install, disconnect } = useSlack()
  const canConnect = useCan('canConnectSlack')
  const canDisconnect = useCan('canDisconnectSlack')
  const { running, failure, run } = useWork()
  // Both actions go through the same useWork, so while one runs the buttons for either are held
  // back.
  const isWorking = running !== undefined
  // The work lasts until the address has been handed over and the user has come back, so the
  // button stays busy in between. Both start together: the listener is in place before the address
  // arrives, and a failed install rejects at once, without waiting for a return.
  const start = () =>
    void run('install', () => Promise.all([install(), untilBack()]), 'Failed to start Slack install')
  const end = () => void run('disconnect', disconnect, 'Failed to disconnect Slack')
  const actions = () => {
    if (isLoading) return <Spinner />
    // A status that could not be read counts as not connected here, so the choice to install
    // remains.
    if (!status?.connected) {
      return (
        canConnect && (
          <Button busy={isWorking} onClick={start}>
            Add to Slack
          </Button>
        )
      )
    }
    // Each button hangs on its own permission: somebody with neither sees just the badge and the
    // text. Reconnect runs the same install as the first time, without disconnecting before it.
    return (
      <>
        {canConnect && (
          <Button variant="ghost" disabled={isWorking} onClick={start}>
            Reconnect
          </Button>
        )}
        {canDisconnect && (
          <Button disabled={isWorking} onClick={end}>
            Disconnect
          </Button>
        )}
      </>
    )
  }
  // The name of the Slack team may be empty even when connected, and the text then speaks of "your
  // Slack workspace". A failure of either action stands below it, while the buttons come back for
  // another try.
  return (
    <section className="flex flex-wrap items-center gap-4 rounded-xl border border-border bg-surface-raised px-4 py-3.5">
      <span className="size-10 shrink-0 rounded-md border border-border bg-white p-2">
        <SlackLogo />
      </span>
      <div className="min-w-60 flex-1">
        <h2 className="flex items-center gap-2 font-medium">
          Orvel for Slack
          {status?.connected && <Badge tone="success">Connected</Badge>}
        </h2>
        <p className="text-sm text-muted-foreground">
          {status?.connected
            ? `Installed in ${status.team_name || 'your Slack workspace'}. Message Orvel directly or @mention it in any channel it's been added to.`
            : 'Bring your AI workers into Slack. Message Orvel directly or @mention it in any channel.'}
        </p>
        <FailureLine className="mt-1">{failure}</FailureLine>
      </div>
      <div className="flex min-h-8 min-w-28 items-center justify-end gap-2">{actions()}</div>
    </section>
  )
}
