/*
 * Shows the Computer Use entry of the tools list with its status, its switch or install button,
 * the permissions still missing, and the apps that are always allowed. Two separate states meet
 * here: isOn is the project's setting, while computerUse describes the driver on this machine and
 * the actions on it. Outside the desktop app just the title, a hint and the app list remain,
 * because the button and the permissions depend on the machine. Failures of the driver appear at
 * the bottom, from computerUse.error.
 */
import { Check, MonitorCog, TriangleAlert, X } from 'lucide-react'
import { computerUseStatusText, missingComputerUsePermissions } from './project-tools'
import { isDesktopApp } from '@/core/desktop/bridge'
import type { ProjectToolsProfile } from '@/core/endpoints/project-tools'
import { Button } from '@/ui/button'
import { FailureNote } from '@/ui/states'
import { ToolSwitch } from './tool-switch'
import type { ComputerUseControl } from './use-computer-use'
import type { ProjectTools } from './use-project-tools'

interface ComputerUseRowProps {
  /**
   * The project's own setting, which can be true while the driver isn't running, for example after
   * a failed start.
   */
  isOn: boolean
  computerUse: ComputerUseControl
  /**
   * Shown while isOn is true and the list isn't empty. bundle_id identifies an entry and is what
   * removal takes; app_name is for display and may be empty, in which case the id is shown
   * instead.
   */
  apps: ProjectToolsProfile['computer_apps']
  /**
   * isRemovingComputerApp is one flag for the whole list, so every remove button is disabled while
   * a removal runs.
   */
  tools: Pick<ProjectTools, 'removeComputerApp' | 'isRemovingComputerApp'>
}

/** Whether agents may operate this computer, and what that still needs. */
export function ComputerUseRow({ isOn, computerUse, apps, tools }: ComputerUseRowProps) {
  const { status, error } = computerUse
  // An unknown status counts as not installed, so no permissions are asked for before the driver
  // has reported.
  const isInstalled = isDesktopApp() && status?.installed === true
  // The permissions box is rendered when this list has entries, which is what lets Permissions
  // read missing[0] without a check.
  const missing = isInstalled ? missingComputerUsePermissions(status) : []
  return (
    <div className="flex flex-col gap-3 rounded-lg p-2">
      <div className="flex items-center gap-3">
        <span className="grid size-8 shrink-0 place-items-center rounded-sm border bg-muted text-muted-foreground">
          <MonitorCog />
        </span>
        <span className="min-w-0 flex-1">
          <span className="block font-medium">Computer Use</span>
          <span className="block text-sm text-muted-foreground">
            {isDesktopApp() ? computerUseStatusText(status, isOn) : 'Available in the desktop app'}
          </span>
        </span>
        {isDesktopApp() && <ComputerUseSwitch isOn={isOn} computerUse={computerUse} />}
      </div>
      {missing.length > 0 && <Permissions missing={missing} computerUse={computerUse} />}
      {isOn && apps.length > 0 && (
        <section aria-label="Always allowed apps">
          <h4 className="mb-1.5 text-sm font-medium text-muted-foreground">Always allowed apps</h4>
          <ul className="flex flex-wrap gap-1.5">
            {apps.map(({ bundle_id, app_name }) => (
              <li
                key={bundle_id}
                title={bundle_id}
                className="flex h-6 max-w-full items-center gap-1 rounded-full border bg-surface-raised pr-1 pl-2.5 text-sm"
              >
                <span className="truncate">{app_name || bundle_id}</span>
                <button
                  type="button"
                  aria-label={`Stop always allowing ${app_name || bundle_id}`}
                  disabled={tools.isRemovingComputerApp}
                  onClick={() => tools.removeComputerApp(bundle_id)}
                  className="grid size-4 place-items-center rounded-full text-muted-foreground hover:bg-hover hover:text-foreground disabled:opacity-50"
                >
                  <X className="size-3" />
                </button>
              </li>
            ))}
          </ul>
        </section>
      )}
      {error && <FailureNote className="text-sm">{error}</FailureNote>}
    </div>
  )
}

/**
 * Offers the switch once the driver is installed and up to date, and a button until then. An
 * unknown status falls to the button too, so it reads Install before the first report.
 */
function ComputerUseSwitch({ isOn, computerUse }: Pick<ComputerUseRowProps, 'isOn' | 'computerUse'>) {
  // Both actions return promises that the handlers drop with void, so the outcome reaches the
  // screen through computerUse: running for progress, status for the result, and error for the
  // note in the row.
  const { status, running, install, toggle } = computerUse
  if (status?.installed && !status.updateRequired)
    return (
      <ToolSwitch
        label="Enable Computer Use for this project"
        checked={isOn}
        onCheckedChange={(isOn) => void toggle(isOn)}
      />
    )
  // Reached with installed true only if an update is required. Example: installed and
  // updateRequired give "Update", then "Updating…" while running is 'install'; without a status it
  // is "Install". The button is also disabled when the platform is reported as unsupported, but
  // not while support is unknown.
  const [verb, doing] = status?.installed ? ['Update', 'Updating…'] : ['Install', 'Installing…']
  return (
    <Button
      disabled={running === 'install' || status?.platformSupported === false}
      onClick={() => void install()}
    >
      {running === 'install' ? doing : verb}
    </Button>
  )
}

interface PermissionsProps {
  /**
   * Must hold at least one entry, and the entries must be spelled exactly like the two names in
   * the list below, or a missing permission would be drawn as granted.
   */
  missing: readonly string[]
  computerUse: ComputerUseControl
}

/**
 * Lists both permissions with their state, but the button names just the first missing one.
 * Example: with missing ['Screen Recording'], Accessibility gets a check, Screen Recording a
 * warning, and the button reads "Allow Screen Recording".
 */
const Permissions = ({ missing, computerUse }: PermissionsProps) => (
  <div className="flex flex-col items-start gap-2 rounded-lg border border-warning/40 bg-warning/5 p-3 text-sm">
    <p>
      Orvel needs these macOS permissions to see and control apps. The agent runs inside Orvel, so there is no
      separate helper app to allow.
    </p>
    <ul className="flex flex-col gap-1">
      {['Accessibility', 'Screen Recording'].map((permission) => (
        <li key={permission} className="flex items-center gap-2">
          {missing.includes(permission) ? (
            <TriangleAlert aria-label="Missing" className="size-3.5 text-warning" />
          ) : (
            <Check aria-label="Granted" className="size-3.5 text-success" />
          )}
          {permission}
        </li>
      ))}
    </ul>
    <Button
      variant="primary"
      disabled={computerUse.running === 'permissions'}
      onClick={() => void computerUse.requestPermissions()}
    >
      {computerUse.running === 'permissions' ? 'Opening…' : `Allow ${missing[0]}`}
    </Button>
    <button
      type="button"
      onClick={computerUse.relaunch}
      className="rounded-sm text-primary underline underline-offset-2"
    >
      Already allowed? Relaunch Orvel
    </button>
  </div>
)
