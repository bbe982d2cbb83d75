/*
 * Draws the toolbar of a call from the props it is given: pop-out, invite, link, leave and end
 * each appear only when the prop behind them allows it. The media and captions controls read and
 * change their state through hooks of the room, so the bar has to be rendered inside the room and
 * its providers. The microphone and camera work together, because switching one can disturb the
 * other. Ending the call for everyone is asked about first, while leaving happens at the first
 * press.
 */
import {
  useIsSpeaking,
  useLocalParticipant,
  useMediaDevices,
  usePersistentUserChoices,
  useTrackToggle,
} from '@livekit/components-react'
import { Track } from 'livekit-client'
import {
  Captions,
  CaptionsOff,
  Check,
  Link,
  Mic,
  MicOff,
  MonitorUp,
  PhoneOff,
  PictureInPicture2,
  Video,
  VideoOff,
  Volume2,
  PhoneMissed,
} from 'lucide-react'
import { useRef, useState } from 'react'
import { ConfirmDialog } from '@/ui/confirm-dialog'
import { useCopied } from '@/ui/use-copied'
import { cn } from '@/ui/cn'
import { JamBackgroundsButton } from '../backgrounds/background-effects-dialog'
import { useJamCaptions } from './captions'
import { ControlButton, callControlClass } from './control-button'
import { JamDevicePicker } from './device-picker'
import { JamInviteControl } from './invite-dialog'
import type { CallActions } from './jam-room'
import { MediaControl } from './media-control'
import { JamReactionPicker } from './reaction-picker'

interface JamControlBarProps extends CallActions {
  /** Opens the small window over other work, or closes it. */
  onPopOut?: () => void
  /**
   * Changes only the label, tone and pressed state of the pop-out button; without `onPopOut` there
   * is no such button and this has no effect.
   */
  isPipActive?: boolean
}

/** Everything that the user can do in a call, in one row. */
export const JamControlBar = ({
  onLeave,
  isHost,
  onEndCall,
  shareUrl,
  invite,
  onPopOut,
  isPipActive = false,
}: JamControlBarProps) => (
  <div
    role="toolbar"
    aria-label="Call controls"
    className="flex shrink-0 items-center justify-center gap-1 border-t bg-surface-chrome px-2 py-1.5"
  >
    {/* Its padding leaves room for the mark of the focus, which it would cut off. */}
    <div className="-m-1 flex items-center gap-1 overflow-x-auto p-1 [scrollbar-width:none]">
      <MediaControls />
      <ScreenShareControl />
      <JamCaptionsToggle />
      <JamReactionPicker />
      <SpeakerControl />
      {onPopOut && (
        <ControlButton
          icon={<PictureInPicture2 />}
          label={isPipActive ? 'Bring back' : 'Pop out'}
          tone={isPipActive ? 'active' : 'neutral'}
          aria-pressed={isPipActive}
          onClick={onPopOut}
        />
      )}
      <JamBackgroundsButton />
      {invite && <JamInviteControl target={invite} />}
      {shareUrl && <CopyLinkControl url={shareUrl} />}
    </div>
    {/* The way out stays in sight, however narrow the window is. */}
    {onLeave && (
      <ControlButton icon={<PhoneOff />} label="Leave" tooltip="Leave call" tone="danger" onClick={onLeave} />
    )}
    {isHost && onEndCall && <EndCallControl onEndCall={onEndCall} />}
  </div>
)

/**
 * Pairs the two media controls so that the microphone survives a switch of the camera. The
 * microphone's `onToggled` records whether the user has muted, and the camera's `onToggled`
 * consults that record before it turns the microphone on again.
 */
function MediaControls() {
  const { localParticipant, isMicrophoneEnabled } = useLocalParticipant()
  const isSpeaking = useIsSpeaking(localParticipant)
  const { saveAudioInputDeviceId, saveVideoInputDeviceId } = usePersistentUserChoices()
  // A ref, since a camera switch that began in an earlier render must see a mute that came after
  // it, and nothing on screen depends on it. Until the first press of the microphone button it
  // says that the user has not muted.
  const hasMuted = useRef(false)
  const noteMute = () => {
    // Asks the participant itself: this runs once the toggle has settled, when the value from the
    // render may still be the one from before the press.
    hasMuted.current = !localParticipant.isMicrophoneEnabled
  }
  // Some cameras take the microphone along when they are switched. Meanwhile the user may have muted it themselves.
  const keepMicrophone = () => {
    // The first value is from the render in which the camera was pressed, the second is read now.
    // On at the press, off now and not muted by the user: the microphone is turned on again. Off
    // at the press, or muted by the user in between: it stays off.
    if (isMicrophoneEnabled && !localParticipant.isMicrophoneEnabled && !hasMuted.current)
      void localParticipant.setMicrophoneEnabled(true)
  }
  return (
    <>
      <MediaControl
        source={Track.Source.Microphone}
        kind="audioinput"
        on={{ icon: <Mic />, label: 'Mic', tone: isSpeaking ? 'speaking' : 'neutral' }}
        off={{ icon: <MicOff />, label: 'Muted' }}
        onToggled={noteMute}
        onDeviceChosen={saveAudioInputDeviceId}
      />
      <MediaControl
        source={Track.Source.Camera}
        kind="videoinput"
        on={{ icon: <Video />, label: 'Camera' }}
        off={{ icon: <VideoOff />, label: 'Off' }}
        onToggled={keepMicrophone}
        onDeviceChosen={saveVideoInputDeviceId}
      />
    </>
  )
}

function ScreenShareControl() {
  // `pending` blocks the button while a switch is under way, so a second press can't start another
  // one on top of it.
  const { toggle, enabled, pending } = useTrackToggle({ source: Track.Source.ScreenShare })
  return (
    <ControlButton
      icon={<MonitorUp />}
      label={enabled ? 'Stop' : 'Share'}
      tooltip={enabled ? 'Stop sharing' : 'Share screen'}
      tone={enabled ? 'active' : 'neutral'}
      aria-pressed={enabled}
      disabled={pending}
      // Who closes the browser's own question has decided not to share.
      onClick={() => void toggle().catch(() => {})}
    />
  )
}

/**
 * Holds no state of its own: a press flips the value that the captions hook shares, and the icon,
 * label and tone follow from it.
 */
function JamCaptionsToggle() {
  const { enabled, setEnabled } = useJamCaptions()
  return (
    <ControlButton
      icon={enabled ? <Captions /> : <CaptionsOff />}
      label={enabled ? 'CC on' : 'CC off'}
      tooltip={enabled ? 'Hide closed captions' : 'Show closed captions'}
      tone={enabled ? 'active' : 'neutral'}
      aria-pressed={enabled}
      onClick={() => setEnabled(!enabled)}
    />
  )
}

function SpeakerControl() {
  // The picker shows nothing without devices, so without this check a bare "Speaker" label would
  // remain. The label is a plain span that takes the look of a control but drops its hover effect,
  // because only the arrow beside it can be pressed.
  if (useMediaDevices({ kind: 'audiooutput' }).length === 0) return null
  return (
    <span className="flex gap-px">
      <span
        className={cn(callControlClass(), 'rounded-r-none hover:bg-transparent hover:text-muted-foreground')}
      >
        <Volume2 />
        Speaker
      </span>
      <JamDevicePicker kind="audiooutput" />
    </span>
  )
}

function CopyLinkControl({ url }: { url: string }) {
  // Only the icon, visible label and tone follow `isCopied`. The tooltip stays the same, and with
  // it the accessible name, which `ControlButton` takes from the tooltip.
  const [isCopied, copy] = useCopied()
  return (
    <ControlButton
      icon={isCopied ? <Check /> : <Link />}
      label={isCopied ? 'Copied' : 'Copy link'}
      tooltip="Copy jam link"
      tone={isCopied ? 'active' : 'neutral'}
      onClick={() => copy(url)}
    />
  )
}

function EndCallControl({ onEndCall }: { onEndCall: () => void }) {
  // The button only opens the question; `onEndCall` is reached solely through the dialog's
  // `onConfirm`. The dialog closes itself through the same setter.
  const [isAsking, setAsking] = useState(false)
  return (
    <>
      <ControlButton
        icon={<PhoneMissed />}
        label="End call"
        tooltip="End call for everyone"
        tone="end"
        onClick={() => setAsking(true)}
      />
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setAsking}
        title="End call for everyone?"
        description="This ends the jam for every participant, not just you. Anyone still on the call will be disconnected."
        confirmLabel="End call"
        danger
        onConfirm={onEndCall}
      />
    </>
  )
}
