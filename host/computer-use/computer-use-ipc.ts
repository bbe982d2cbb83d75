/** Computer use behind the bridge's `computerUse` family. */
import type { Host } from '../host'
import { ComputerUse } from './computer-use'

export function registerComputerUseIpc(host: Host): ComputerUse {
  const { bridge } = host
  const service = new ComputerUse(host)
  // Kept on the host too, so that whoever quits the application can reach `shutdownComputerUse`.
  host.computerUse = service
  bridge.trustedHandle('computerUse.getStatus', async () => {
    // Grants can change outside the application at any time, so they are read anew before the
    // status is put together.
    await service.refreshComputerUsePermissions()
    return service.getComputerUseStatus()
  })
  bridge.trustedHandle('computerUse.install', () => service.installComputerUsePackage())
  bridge.trustedHandle('computerUse.uninstall', () => service.uninstallComputerUsePackage())
  bridge.trustedHandle('computerUse.start', () => service.startComputerUseHost())
  bridge.trustedHandle('computerUse.stop', () => service.stopComputerUseHost())
  // The status is asked for after the request has finished, so it already reflects the grants that
  // the request brought.
  bridge.trustedHandle('computerUse.requestPermissions', async () => ({
    ...(await service.requestComputerUsePermissionsAndRefresh()),
    status: await service.getComputerUseStatus(),
  }))
  bridge.trustedHandle('computerUse.relaunch', () => service.relaunchForComputerUsePermissions())
  return service
}
