import { useLocalParticipant } from '@livekit/components-react'
import { LocalAudioTrack } from 'livekit-client'
import { useEffect, useMemo, useRef, useState } from 'react'
import { useInterval } from '@/core/clock'
import { provide } from '@/core/provided'
import { useStoredSwitch } from '@/core/use-stored-switch'
import type { JamNoiseSuppressionProcessor } from './noise-suppression-processor'

const STORAGE_KEY = 'lk-jam-noise-suppression-enabled'
const LEVEL_MS = 100

const isSupported = 'AudioWorkletNode' in globalThis && 'AudioContext' in globalThis

/** Runs the user's microphone through the noise suppression while they want it. */
function useNoiseSuppression() {
  const [enabled, setEnabled] = useStoredSwitch(STORAGE_KEY)
  const { microphoneTrack } = useLocalParticipant()
  const track = microphoneTrack?.track instanceof LocalAudioTrack ? microphoneTrack.track : undefined
  const { error, getLevel } = useProcessor(track, enabled && isSupported)

  const [suppressionLevel, setLevel] = useState(0)
  const isMeasured = enabled && track !== undefined
  useInterval(() => setLevel(Math.round(getLevel() * 20) / 20), LEVEL_MS, { enabled: isMeasured })

  return useMemo(
    () => ({
      isSupported,
      enabled,
      setEnabled,
      error,
      /** How much of what the microphone hears is kept from the others, from 0 to 1. */
      suppressionLevel: isMeasured ? suppressionLevel : 0,
    }),
    [enabled, setEnabled, error, isMeasured, suppressionLevel],
  )
}

export const [JamNoiseSuppressionProvider, useJamNoiseSuppression] = provide(
  useNoiseSuppression,
  'useJamNoiseSuppression must be used within JamNoiseSuppressionProvider',
)

/** Keeps a processor on the track while it is wanted. When that fails, the plain microphone stays on. */
export function useProcessor(track: LocalAudioTrack | undefined, isWanted: boolean) {
  const [error, setError] = useState<string | null>(null)
  const processor = useRef<JamNoiseSuppressionProcessor>(undefined)
  /** One change after the other: the track would end the processor that is coming up in place of the one before. */
  const work = useRef<Promise<void>>(Promise.resolve())
  useEffect(() => {
    if (!track || !isWanted) return undefined
    let isCurrent = true
    let own: JamNoiseSuppressionProcessor | undefined
    const apply = async () => {
      try {
        const { JamNoiseSuppressionProcessor } = await import('./noise-suppression-processor')
        if (!isCurrent) return
        own = new JamNoiseSuppressionProcessor()
        processor.current = own
        await track.setProcessor(own)
        if (isCurrent) setError(null)
      } catch (failure) {
        console.error('[JamNoiseSuppression] failed to apply processor', failure)
        if (isCurrent) setError("Couldn't enable noise suppression — your mic is still on.")
        await stop()
      }
    }
    const stop = async () => {
      // Another one may have taken its place by now, or the track may have ended.
      if (own && track.getProcessor() === own) await track.stopProcessor().catch(() => {})
      else await own?.destroy()
    }
    work.current = work.current.then(apply)
    return () => {
      isCurrent = false
      processor.current = undefined
      work.current = work.current.then(stop)
    }
  }, [track, isWanted])
  return { error: isWanted ? error : null, getLevel: () => processor.current?.level ?? 0 }
}
