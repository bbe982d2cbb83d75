import { StartAudio } from '@livekit/components-react'
import { buttonClass } from '@/ui/button'
import { cn } from '@/ui/cn'

/** Shows only while the browser doesn't let the page play sound, until somebody clicks. */
export const JamEnableAudioButton = () => (
  <StartAudio
    label="Enable audio"
    className={cn(
      buttonClass({ variant: 'primary', size: 'lg' }),
      'absolute bottom-24 left-1/2 z-20 -translate-x-1/2 shadow-overlay',
    )}
  />
)
