/*
 * Turns the state of the updater into one button at most. A release that is ready gets a button
 * that installs it, and a manual one gets a button that opens its download. With any other status,
 * or before there is a state, nothing is drawn.
 */
import { Download, RotateCw } from 'lucide-react'
import { useAppUpdater } from '@/settings/use-app-updater'
import { Button } from '@/ui/button'
import { Tooltip } from '@/ui/tooltip'

/** Offers a release of the desktop application that only waits for the user. */
export function UpdateAvailablePill() {
  const { state, install, openDownload } = useAppUpdater()
  if (state?.status === 'ready')
    return (
      <Tooltip label={`Orvel ${state.version} is ready — restart to finish updating`}>
        <Button variant="soft" size="sm" icon={<RotateCw />} onClick={() => void install()}>
          Restart to update
        </Button>
      </Tooltip>
    )
  if (state?.status === 'manual')
    return (
      <Tooltip label={`Download Orvel ${state.version}`}>
        <Button size="sm" icon={<Download />} onClick={() => void openDownload()}>
          Update available
        </Button>
      </Tooltip>
    )
  return null
}
