/*
 * Turns the state of the desktop updater into one settings row: a line of status text, one button
 * and, during a download, a thin progress bar. The status picks both the text and the button, so
 * the two have to be kept in step when a status is added. Without an updater state the row isn't
 * rendered.
 */
import { Download, RefreshCw, RotateCw } from 'lucide-react'
import type { AppUpdaterState } from '@host/bridge'
import { useNow } from '@/core/clock'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { SettingsCard, SettingsRow } from '@/ui/settings-rows'
import { useAppUpdater } from '../use-app-updater'

/**
 * Each unit is rounded afresh from the milliseconds, not from the smaller unit. 20 seconds gives
 * "just now", 40 seconds rounds to 1m, and 59.6 minutes rounds to 60, which moves on to "1h ago".
 * Null, undefined and 0 all mean that no check is known.
 */
function lastCheckedText(lastCheckedAt: number | null | undefined, now = Date.now()): string | undefined {
  if (!lastCheckedAt) return undefined
  const minutes = Math.round((now - lastCheckedAt) / 60_000)
  if (minutes < 1) return 'checked just now'
  if (minutes < 60) return `checked ${minutes}m ago`
  const hours = Math.round((now - lastCheckedAt) / 3_600_000)
  // 23.6 hours rounds to 24 and so becomes "1d ago"; 36 hours is 1.5 days and shows as "2d ago".
  return hours < 24
    ? `checked ${hours}h ago`
    : `checked ${Math.round((now - lastCheckedAt) / 86_400_000)}d ago`
}

/**
 * If now is left out, the age is measured from the current time. The age is shown only when up to
 * date or in the default case, since the other states have something more pressing to say.
 */
export function updateStatusText(state: AppUpdaterState, now?: number): string {
  const lastChecked = lastCheckedText(state.lastCheckedAt, now)
  switch (state.status) {
    case 'checking':
      return 'Checking for updates…'
    case 'downloading':
      return `Downloading v${state.version} — ${state.percent ?? 0}%`
    case 'ready':
      return `v${state.version} is ready — restart to finish updating`
    case 'manual':
      return `v${state.version} is available`
    case 'not-available':
      return lastChecked ? `Up to date · ${lastChecked}` : 'Up to date'
    case 'error':
      return state.message ? `Couldn't check for updates: ${state.message}` : "Couldn't check for updates"
    case 'unsupported':
      return "Automatic updates aren't available for this build"
    default:
      return lastChecked ?? 'Updates are checked automatically'
  }
}

/** The version of the desktop application, and what can be done about a newer one. */
export function AppUpdateRow() {
  const { state, checking, check, install, openDownload } = useAppUpdater()
  // Passed to the status text so that its "ago" is measured from this clock and moves on with it.
  const now = useNow(60_000)
  // This has to stay below the hooks, which React needs to run in the same order on each render.
  if (!state) return null
  const { status, percent = 0 } = state
  // Joins the hook's own flag with the reported status, so the button is busy whichever of them
  // says first that work is going on.
  const isBusy = checking || status === 'checking' || status === 'downloading'
  return (
    <SettingsCard className="relative overflow-hidden">
      <SettingsRow
        label={`Orvel desktop v${state.currentVersion}`}
        description={
          <span className={cn(status === 'error' && 'text-danger')}>{updateStatusText(state, now)}</span>
        }
      >
        {status === 'ready' ? (
          <Button variant="primary" icon={<RotateCw />} onClick={() => void install()}>
            Restart to update
          </Button>
        ) : status === 'manual' ? (
          <Button variant="primary" icon={<Download />} onClick={() => void openDownload()}>
            Download
          </Button>
        ) : (
          <Button
            icon={<RefreshCw />}
            busy={isBusy}
            disabled={status === 'unsupported'}
            onClick={() => void check()}
          >
            Check for updates
          </Button>
        )}
      </SettingsRow>
      {status === 'downloading' && (
        <progress
          aria-label="Download"
          max={100}
          value={percent}
          className="absolute inset-x-0 bottom-0 h-0.5 w-full appearance-none bg-muted [&::-webkit-progress-bar]:bg-transparent [&::-webkit-progress-value]:bg-primary"
        />
      )}
    </SettingsCard>
  )
}
