import { Mic, MicOff, Video, VideoOff } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { avatarLook } from '@/core/theme/avatar-color'
import { cn } from '@/ui/cn'
import { initialsOf } from '@/ui/members'

/** How the user looks before others see them. The call itself chooses its devices anew. */
export function JamDevicePreview({ name = '' }: { name?: string }) {
  const video = useRef<HTMLVideoElement>(null)
  const [stream, setStream] = useState<MediaStream | null>(null)
  const [isUnavailable, setUnavailable] = useState(false)
  const [isCameraOn, setCameraOn] = useState(true)
  const [isMicrophoneOn, setMicrophoneOn] = useState(true)

  useEffect(() => {
    let isCurrent = true
    let own: MediaStream | undefined
    const stop = () => own?.getTracks().forEach((track) => track.stop())
    const start = async () => {
      try {
        own = await navigator.mediaDevices.getUserMedia({ video: true, audio: true })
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
  }, [])
  useEffect(() => {
    if (video.current) video.current.srcObject = stream
  }, [stream])

  const switchTracks = (tracks: MediaStreamTrack[] = [], isOn: boolean) => {
    for (const track of tracks) track.enabled = isOn
  }
  const toggleMicrophone = () => {
    switchTracks(stream?.getAudioTracks(), !isMicrophoneOn)
    setMicrophoneOn(!isMicrophoneOn)
  }
  const toggleCamera = () => {
    switchTracks(stream?.getVideoTracks(), !isCameraOn)
    setCameraOn(!isCameraOn)
  }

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
          onClick={toggleMicrophone}
        />
        <DeviceButton
          device="camera"
          isOn={isCameraOn}
          icon={isCameraOn ? <Video /> : <VideoOff />}
          disabled={isUnavailable}
          onClick={toggleCamera}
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
