/*
 * Lets the user choose allow, deny or ask for each kind of site permission. A choice goes to the
 * host through setPermission, and the select shows the new value when the answer has replaced the
 * permissions; a refused change leaves the old one standing. A permission without a known value,
 * as before the list has loaded, shows as Deny.
 */
import { useEffect } from 'react'
import type { BrowserPermissionKey } from '@host/bridge'
import { Dialog } from '@/ui/dialog'
import { Select, SelectItem } from '@/ui/select'
import type { BrowserProfileView } from './use-browser-profile-state'

/**
 * The Record type demands a label for each key of the bridge, and the order here is the order of
 * the rows.
 */
const BROWSER_PERMISSION_LABELS: Readonly<Record<BrowserPermissionKey, string>> = {
  media: 'Camera & microphone',
  notifications: 'Notifications',
  geolocation: 'Location',
  midiSysex: 'MIDI',
  pointerLock: 'Pointer lock',
  fullscreen: 'Fullscreen',
  openExternal: 'Open external links',
}

interface BrowserPermissionsDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  browser: BrowserProfileView
}

/** What sites may do unless the user is asked. */
export function BrowserPermissionsDialog({ open, onOpenChange, browser }: BrowserPermissionsDialogProps) {
  const { permissions, setPermission, setBrowserOverlaySuppressed } = browser
  // The site is drawn by the desktop and would cover the dialog, so it is held back while this is
  // open. Holds are counted: the cleanup gives back exactly the one taken, on closing as well as
  // on unmounting.
  useEffect(() => {
    if (!open) return undefined
    void setBrowserOverlaySuppressed(true)
    return () => void setBrowserOverlaySuppressed(false)
  }, [open, setBrowserOverlaySuppressed])

  return (
    <Dialog
      open={open}
      onOpenChange={onOpenChange}
      title="Site permissions"
      description="Defaults for this browser. When Camera & microphone is set to Ask, sites will show an Allow/Deny dialog on request."
    >
      <ul className="flex flex-col gap-2">
        {(Object.keys(BROWSER_PERMISSION_LABELS) as BrowserPermissionKey[]).map((key) => (
          <li key={key} className="flex items-center justify-between gap-4">
            <span>{BROWSER_PERMISSION_LABELS[key]}</span>
            <Select
              label={BROWSER_PERMISSION_LABELS[key]}
              value={permissions[key] ?? 'deny'}
              onValueChange={(decision) => void setPermission(key, decision)}
              className="w-28"
            >
              <SelectItem value="allow">Allow</SelectItem>
              <SelectItem value="deny">Deny</SelectItem>
              <SelectItem value="ask">Ask</SelectItem>
            </Select>
          </li>
        ))}
      </ul>
    </Dialog>
  )
}
