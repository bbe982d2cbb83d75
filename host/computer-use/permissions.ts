/** The grants that macOS ties to this application, and under which its driver works. Linux needs none. */
import { existsSync, rmSync } from 'node:fs'
import { join } from 'node:path'

import type { ComputerUsePermissions } from '../bridge'
import type { ApplicationFacts, SystemServices } from '../runtime/runtime'
import type { CuaSdk } from './cua/sdk'

/** The pane of the present system settings, and that of older systems. */
const ACCESSIBILITY_SETTINGS_URLS = [
  'x-apple.systempreferences:com.apple.settings.PrivacySecurity.extension?Privacy_Accessibility',
  'x-apple.systempreferences:com.apple.preference.security?Privacy_Accessibility',
]

export interface PermissionRequestOutcome {
  permissions: ComputerUsePermissions
  openedSettings: 'accessibility' | 'screenRecording' | null
}

const NONE_REQUIRED: ComputerUsePermissions = { required: false, accessibility: true, screenRecording: true }

export const permissionsGranted = ({
  required,
  accessibility,
  screenRecording,
}: ComputerUsePermissions): boolean => !required || (accessibility && screenRecording)

/** Never shows a prompt. Fails when the driver's library cannot be loaded. */
export async function readComputerUsePermissions(
  { platform }: Pick<ApplicationFacts, 'platform'>,
  loadCuaSdk: () => Promise<CuaSdk>,
): Promise<ComputerUsePermissions> {
  if (platform !== 'darwin') return NONE_REQUIRED
  const { accessibility, screenRecording } = (await loadCuaSdk()).currentMacOsPermissionStatus()
  return { required: true, accessibility, screenRecording }
}

/** Opens the settings of the first missing grant as well: some systems show no prompt. */
export async function requestComputerUsePermissions(
  { platform }: Pick<ApplicationFacts, 'platform'>,
  system: Pick<SystemServices, 'openExternal'>,
  loadCuaSdk: () => Promise<CuaSdk>,
): Promise<PermissionRequestOutcome> {
  if (platform !== 'darwin') return { permissions: NONE_REQUIRED, openedSettings: null }
  const sdk = await loadCuaSdk()
  const { accessibility, screenRecording } = sdk.requestMacOsPermissions()
  const permissions = { required: true, accessibility, screenRecording }
  if (!accessibility) {
    const hasOpened = await openAccessibilitySettings(system)
    return { permissions, openedSettings: hasOpened ? 'accessibility' : null }
  }
  if (screenRecording) return { permissions, openedSettings: null }
  sdk.openMacOsScreenRecordingSettings()
  return { permissions, openedSettings: 'screenRecording' }
}

async function openAccessibilitySettings({ openExternal }: Pick<SystemServices, 'openExternal'>) {
  for (const url of ACCESSIBILITY_SETTINGS_URLS) {
    try {
      await openExternal(url)
      return true
    } catch {
      // Another version of the system knows the other address.
    }
  }
  return false
}

/** Earlier versions installed an application and a tool server of their own. */
export function removeLegacyComputerUseHelperApps({ homePath }: Pick<ApplicationFacts, 'homePath'>): void {
  const installs = [
    ['Applications', 'Orvel Computer Use.app'],
    ['.orvel', 'computer-use-mcp'],
  ]
  for (const path of installs.map((names) => join(homePath, ...names))) {
    if (!existsSync(path)) continue
    try {
      rmSync(path, { recursive: true, force: true })
      console.log(`[computer-use] removed legacy install: ${path}`)
    } catch (error) {
      console.warn(`[computer-use] failed to remove ${path}`, error)
    }
  }
}
