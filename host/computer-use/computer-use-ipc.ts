/** Computer use behind the bridge's `computerUse` family. This version supports no platform, and says so. */
import type { ComputerUsePermissions, ComputerUseStatus, OperationResult } from '../bridge'
import type { Host } from '../host'

export interface ComputerMcpInfo {
  url: string
  token: string
  version: string
  backend: 'cua'
}

const status: ComputerUseStatus = {
  platformSupported: false,
  installed: false,
  updateRequired: false,
  version: '',
  binarySource: null,
  running: false,
  state: 'stopped',
  bundleIdentity: 'unknown',
  permissions: null,
  notReadyReason: 'Computer Use is not available in this version.',
  backend: 'cua',
}

export function registerComputerUseIpc(host: Host): void {
  const unsupported: OperationResult<{ status: ComputerUseStatus }> & { status: ComputerUseStatus } = {
    success: false,
    error: `Computer Use is not yet supported on ${host.runtime.facts.platform}`,
    status,
  }
  const { bridge } = host
  bridge.trustedHandle('computerUse.getStatus', () => status)
  bridge.trustedHandle('computerUse.install', () => unsupported)
  bridge.trustedHandle('computerUse.uninstall', () => unsupported)
  bridge.trustedHandle('computerUse.start', () => unsupported)
  bridge.trustedHandle('computerUse.stop', () => ({ success: true, status }))
  bridge.trustedHandle('computerUse.requestPermissions', () => ({
    permissions: null,
    openedSettings: null,
    status,
  }))
  bridge.trustedHandle('computerUse.relaunch', () => relaunchForComputerUsePermissions(host))
}

export async function initComputerUse(_host: Host): Promise<void> {}

export const refreshComputerUsePermissions = async (): Promise<ComputerUsePermissions | null> => null

export async function shutdownComputerUse(): Promise<void> {}

export function relaunchForComputerUsePermissions({ runtime }: Host): void {
  runtime.app.relaunch()
  runtime.app.quit()
}

/** Where agents reach computer use; none while its driver is not installed. */
export const getComputerMcpInfo = (): ComputerMcpInfo | null => null
