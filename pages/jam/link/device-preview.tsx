/*
 * Shows the user's own picture, mirrored, with a button each for microphone and camera. Which
 * devices are on is kept by the parent: a button sends a whole new pair through onDevices, and the
 * pair comes back as props. From it usePreviewStream opens a media stream, and an effect hands
 * that stream to the video element. Turning a device off only disables its track; the stream
 * itself stops when another set of devices is opened or the preview goes away.
 */
import { Mic, MicOff, Video, VideoOff } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { avatarLook } from '@/core/theme/avatar-color'
import { cn } from '@/ui/cn'
import { initialsOf } from '@/ui/members'

/** Which devices are on. */
interface Devices {
  camera: boolean
  microphone: boolean
}

interface JamDevicePreviewProps {
  name?: string | undefined
  devices: Devices
  onDevices: (devices: Devices) => void
}

/** What has been on since the preview shows; nothing else is opened. */
function usePreviewStream({ camera, microphone }: Devices) {
  const [stream, setStream] = useState<MediaStream | null>(null)
  const [isUnavailable, setUnavailable] = useState(false)
  // This only ever grows. With the camera on and the microphone off it starts as video true, audio
  // false; turning the microphone on makes both true, and turning the camera off later changes
  // nothing, so no new request goes to the browser.
  const [opened, setOpened] = useState({ video: camera, audio: microphone })
  // Setting state while rendering is fine here because the condition is false as soon as opened
  // has caught up.
  if ((camera && !opened.video) || (microphone && !opened.audio))
    setOpened({ video: opened.video || camera, audio: opened.audio || microphone })

  useEffect(() => {
    // getUserMedia rejects a request for neither kind, which would mark the devices as unavailable
    // although none was wanted.
    if (!opened.video && !opened.audio) return undefined
    let isCurrent = true
    let own: MediaStream | undefined
    const stop = () => own?.getTracks().forEach((track) => track.stop())
    const start = async () => {
      try {
        own = await navigator.mediaDevices.getUserMedia(opened)
        // The browser may answer after the cleanup has run, when own was still undefined and stop
        // found no tracks. Such a late stream is stopped here, or the camera would stay on.
        if (isCurrent) setStream(own)
        else stop()
      } catch {
        // Refused or missing: the preview says so, and joining doesn't need it.
        if (isCurrent) setUnavailable(true)
      }
    }
    void start()
    return () => {
      isCurrent = false
      stop()
    }
  }, [opened])
  useEffect(() => {
    // Tracks of a new stream start enabled. If the camera is off when the microphone is first
    // turned on, the new stream holds both kinds, and this turns its video track off again.
    for (const track of stream?.getTracks() ?? [])
      track.enabled = track.kind === 'video' ? camera : microphone
  }, [stream, camera, microphone])
  return { stream, isUnavailable }
}

/** How the user looks before others see them. The call itself chooses its devices anew. */
export function JamDevicePreview({ name = '', devices, onDevices }: JamDevicePreviewProps) {
  const video = useRef<HTMLVideoElement>(null)
  const { stream, isUnavailable } = usePreviewStream(devices)
  const { camera: isCameraOn, microphone: isMicrophoneOn } = devices
  useEffect(() => {
    // React has no attribute for srcObject, so it is set through the ref. The video element stays
    // mounted and is merely hidden, which keeps the ref valid while the avatar shows.
    if (video.current) video.current.srcObject = stream
  }, [stream])

  const showsVideo = isCameraOn && !isUnavailable
  return (
    <div className="flex flex-col items-center gap-4">
      <div className="relative grid aspect-video w-full place-items-center overflow-hidden rounded-2xl bg-[#15171b] text-[#9ba1ae] shadow-raised">
        <video
          ref={video}
          autoPlay
          playsInline
          muted
          className={cn('absolute inset-0 size-full -scale-x-100 object-cover', !showsVideo && 'hidden')}
        />
        {!showsVideo && (
          <div className="flex flex-col items-center gap-4 px-6 text-center">
            <span
              className="grid size-24 place-items-center rounded-full text-2xl font-semibold"
              style={avatarLook(name || 'You')}
            >
              {initialsOf(name, 'You')}
            </span>
            {isUnavailable && 'Camera and microphone are off or unavailable.'}
          </div>
        )}
      </div>
      <div className="flex gap-3">
        <DeviceButton
          device="microphone"
          isOn={isMicrophoneOn}
          icon={isMicrophoneOn ? <Mic /> : <MicOff />}
          disabled={isUnavailable}
          onClick={() => onDevices({ ...devices, microphone: !isMicrophoneOn })}
        />
        <DeviceButton
          device="camera"
          isOn={isCameraOn}
          icon={isCameraOn ? <Video /> : <VideoOff />}
          disabled={isUnavailable}
          onClick={() => onDevices({ ...devices, camera: !isCameraOn })}
        />
      </div>
    </div>
  )
}

interface DeviceButtonProps {
  device: string
  isOn: boolean
  icon: ReactNode
  disabled: boolean
  onClick: () => void
}

/**
 * The label tells what a click will do, so a microphone that is on reads "Turn off microphone".
 */
const DeviceButton = ({ device, isOn, icon, disabled, onClick }: DeviceButtonProps) => (
  <button
    type="button"
    aria-label={`Turn ${isOn ? 'off' : 'on'} ${device}`}
    aria-pressed={!isOn}
    disabled={disabled}
    onClick={onClick}
    className={cn(
      'grid size-12 place-items-center rounded-full border transition disabled:opacity-50 [&_.lucide]:size-5',
      isOn ? 'bg-surface-raised hover:bg-hover' : 'border-transparent bg-danger text-danger-foreground',
    )}
  >
    {icon}
  </button>
)
