/** What the user can do about updates, wherever it is offered: in the menus, the pages or a notification. */
import type { AppUpdaterState } from '../bridge'
import type { Host } from '../host'
import { openExternalIfAllowed } from '../windows/navigation'
import { endComputerUse, stopServices } from '../quit'
import type { MessageBoxOptions } from '../runtime/runtime'

/** Ends what the application runs, then restarts into the downloaded update. */
export async function installUpdateNow(host: Host): Promise<void> {
  // Pages, menus and notifications can all ask for this at any time, so the state is checked here
  // and not left to them.
  if (host.appUpdater?.getState().status !== 'ready') return
  // Both flags are set before the first wait, so whatever runs while computer use is being ended
  // already sees that the application is quitting.
  host.isQuitting = true
  host.computerUseShutdownStarted = true
  await endComputerUse(host)
  stopServices(host)
  // Last, because it quits the application: the services have to be stopped by then.
  host.appUpdater.install()
}

export function openUpdateDownload({ runtime, appUpdater }: Host): void {
  const url = appUpdater?.getState().downloadUrl
  // The updater gives an address only in the "manual" state, so in other states this does nothing.
  // The address comes from the manifest, so it goes through the check on external links.
  if (url) openExternalIfAllowed(runtime, url)
}

/** Checks now and tells the outcome in a message box. */
export async function checkForUpdatesInteractive(host: Host): Promise<void> {
  if (!host.appUpdater) return
  // Joins a check that is already running, and answers at once when an update is ready.
  const outcome = describeOutcome(await host.appUpdater.check())
  if (!outcome) return
  // The action is taken out, so that the message box gets nothing but its own options.
  const { accept, ...rest } = outcome
  // The outcome is spread after the default type, so the "warning" of a failure replaces "info".
  const message = { type: 'info', ...rest } as const
  // Asked for after the check, since the window may have been closed or replaced meanwhile. A
  // hidden window is not used as the parent.
  const window = host.mainWindow.current()
  const { response } = await host.runtime.system.showMessageBox(
    accept
      ? { ...message, buttons: [accept.label, 'Later'], defaultId: 0, cancelId: 1 }
      : { ...message, buttons: [] },
    window?.isVisible() ? window : undefined,
  )
  // Button 0 is the offered action, and closing the box counts as 1, "Later". An outcome without
  // an action has no buttons of its own, so the response alone would not be enough.
  if (accept && response === 0) await accept.run(host)
}

interface Outcome extends Pick<MessageBoxOptions, 'message' | 'detail'> {
  type?: 'warning'
  accept?: { label: string; run: (host: Host) => void | Promise<void> }
}

/**
 * Null means there is nothing to tell, as for "idle" and "checking".
 */
function describeOutcome({ status, currentVersion, version, message }: AppUpdaterState): Outcome | null {
  switch (status) {
    case 'not-available':
      return { message: "You're up to date", detail: `Orvel ${currentVersion} is the latest version.` }
    case 'downloading':
      return {
        message: `Orvel ${version} is available`,
        detail: "It's downloading in the background. You'll be able to restart to update when it's ready.",
      }
    case 'ready':
      return {
        message: `Orvel ${version} is ready to install`,
        detail: 'Restart Orvel now to finish updating.',
        accept: { label: 'Restart Now', run: installUpdateNow },
      }
    case 'manual':
      return {
        message: `Orvel ${version} is available`,
        detail: `You have ${currentVersion}. Download the new version to update.`,
        accept: { label: 'Download', run: openUpdateDownload },
      }
    case 'error':
      // An empty message also falls back to the general advice, hence || and not ??.
      return {
        type: 'warning',
        message: "Couldn't check for updates",
        detail: message || 'Please try again later.',
      }
    case 'unsupported':
      return { message: "Updates aren't available for this build", detail: `Orvel ${currentVersion}` }
    default:
      return null
  }
}
