import { useTrackToggle } from '@livekit/components-react'
import type { LocalAudioTrack, LocalVideoTrack, Track } from 'livekit-client'
import type { ReactNode } from 'react'
import { useStillHere } from '@/core/use-still-here'
import { cn } from '@/ui/cn'
import { ControlButton, type ControlTone } from './control-button'
import { JamDevicePicker } from './device-picker'

interface MediaControlProps {
  source: Track.Source.Microphone | Track.Source.Camera
  kind: 'audioinput' | 'videoinput'
  /** With the icon, label and tone of each state. */
  on: { icon: ReactNode; label: string; tone?: ControlTone }
  off: { icon: ReactNode; label: string }
  /** After the user has switched it, unless they have left the call meanwhile. */
  onToggled?: () => void
  onDeviceChosen: (deviceId: string) => void
}

/** The microphone or the camera: whether it is on, and which one it is. */
export function MediaControl({ source, kind, on, off, onToggled, onDeviceChosen }: MediaControlProps) {
  const { toggle, enabled, pending, track } = useTrackToggle({ source })
  const { icon, label, tone = 'neutral' } = enabled ? on : { ...off, tone: 'off' as const }
  const begin = useStillHere()
  const press = async () => {
    const isStillHere = begin()
    // The media kit tells of a device that is missing or refused; the control stays off.
    await toggle().catch(() => {})
    if (isStillHere()) onToggled?.()
  }
  return (
    <span className={cn('flex gap-px', pending && 'opacity-60')}>
      <ControlButton
        icon={icon}
        label={label}
        tone={tone}
        aria-pressed={enabled}
        disabled={pending}
        onClick={() => void press()}
        className="rounded-r-none disabled:opacity-100"
      />
      <JamDevicePicker
        kind={kind}
        track={track?.track as LocalAudioTrack | LocalVideoTrack | undefined}
        tone={tone}
        disabled={pending}
        onChosen={onDeviceChosen}
      />
    </span>
  )
}
