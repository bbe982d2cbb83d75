import type { Track } from 'livekit-client'
import { useEffect, useRef } from 'react'

/** Plays the track in the element that takes this ref, for as long as both are there. */
export function usePlaying(track: Track | undefined) {
  const video = useRef<HTMLVideoElement>(null)
  useEffect(() => {
    const element = video.current
    if (!track || !element) return undefined
    track.attach(element)
    return () => void track.detach(element)
  }, [track])
  return video
}
