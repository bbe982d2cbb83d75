/*
 * Offers the devices of one kind in a menu and switches the room to the one chosen. The list and
 * the active device come from LiveKit, and the caller hears of a choice only once the switch has
 * succeeded. For microphones the menu also carries the noise suppression switch.
 */
import { useMediaDeviceSelect } from '@livekit/components-react'
import type { LocalAudioTrack, LocalVideoTrack } from 'livekit-client'
import { ChevronUp } from 'lucide-react'
import { cn } from '@/ui/cn'
import { Menu, MenuCheckItem, MenuChoice, MenuChoices, MenuLabel, MenuSeparator } from '@/ui/menu'
import { FailureLine } from '@/ui/states'
import { callControlClass, type ControlTone } from './control-button'
import { useJamNoiseSuppression } from './noise-suppression'

const KINDS: Partial<Record<MediaDeviceKind, string>> = {
  audioinput: 'Microphone',
  videoinput: 'Camera',
  audiooutput: 'Speaker',
}

const ID_LENGTH = 8

/**
 * Browsers leave the label empty until the user has granted access, so the kind and the start of
 * the id must tell devices apart: a camera with the id "a1b2c3d4e5f6" reads "Camera (a1b2c3d4)".
 */
const deviceLabel = ({ kind, label, deviceId }: MediaDeviceInfo): string =>
  label || `${KINDS[kind] ?? 'Device'} (${deviceId.slice(0, ID_LENGTH)})`

interface JamDevicePickerProps {
  kind: MediaDeviceKind
  /** What the device sends now. */
  track?: LocalAudioTrack | LocalVideoTrack | undefined
  tone?: ControlTone
  disabled?: boolean
  onChosen?: (deviceId: string) => void
}

/** The arrow beside a control, with the devices that can take its place. */
export function JamDevicePicker({ kind, track, tone, disabled, onChosen }: JamDevicePickerProps) {
  // Permission is requested only for a microphone or camera that already has a track. Merely
  // showing the arrow beside a control that has never been on therefore doesn't make the browser
  // ask.
  const { devices, activeDeviceId, setActiveMediaDevice } = useMediaDeviceSelect({
    kind,
    track,
    requestPermissions: kind !== 'audiooutput' && track !== undefined,
  })
  if (devices.length === 0) return null
  // The active id may match no listed device; the first one is then marked, so that the menu still
  // shows a choice.
  const active = devices.find(({ deviceId }) => deviceId === activeDeviceId) ?? devices[0]
  const kindLabel = KINDS[kind] ?? 'Device'
  const label = `Change ${kindLabel.toLowerCase()}`
  // A failed switch ends in a warning and skips `onChosen`, so a device that couldn't be used is
  // not reported as the user's choice.
  const choose = (deviceId: string) =>
    void setActiveMediaDevice(deviceId).then(
      () => onChosen?.(deviceId),
      (error: unknown) => console.warn('[Jam] The device stays as it was:', error),
    )
  return (
    <Menu
      align="end"
      side="top"
      trigger={
        <button
          type="button"
          title={label}
          aria-label={label}
          disabled={disabled}
          className={cn(callControlClass(tone), 'min-w-6 rounded-l-none px-0.5 [&_.lucide]:size-3.5')}
        >
          <ChevronUp />
        </button>
      }
    >
      <MenuLabel>{kindLabel}</MenuLabel>
      <MenuChoices value={active?.deviceId ?? ''} onValueChange={choose}>
        {devices.map((device) => (
          <MenuChoice key={device.deviceId} value={device.deviceId}>
            {deviceLabel(device)}
          </MenuChoice>
        ))}
      </MenuChoices>
      {kind === 'audioinput' && <NoiseSuppressionItem />}
    </Menu>
  )
}

function NoiseSuppressionItem() {
  // The menu stays open when this is switched, so that an error of the switch can show right below
  // it.
  const { isSupported, enabled, setEnabled, error } = useJamNoiseSuppression()
  if (!isSupported) return null
  return (
    <>
      <MenuSeparator />
      <MenuCheckItem checked={enabled} onCheckedChange={setEnabled} keepsOpen>
        Noise suppression
      </MenuCheckItem>
      <FailureLine className="px-2 pb-1.5 pl-8 text-xs">{error}</FailureLine>
    </>
  )
}
