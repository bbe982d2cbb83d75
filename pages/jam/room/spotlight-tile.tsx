/*
 * Shows one shared screen in a frame that a button can switch to fullscreen and back. The button
 * only asks the browser; the icon and label follow the fullscreenchange event, so leaving with the
 * Escape key updates them too.
 */
import { TrackRefContext, type TrackReferenceOrPlaceholder } from '@livekit/components-react'
import { Maximize, Minimize } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { IconButton } from '@/ui/icon-button'
import { JamParticipantTile } from './participant-tile'
import { tileButtonClass } from './tile-menu'

/** A shared screen that has the stage to itself, or the whole display. */
export function JamSpotlightTile({ trackRef }: { trackRef: TrackReferenceOrPlaceholder }) {
  const frame = useRef<HTMLDivElement>(null)
  const [isFullscreen, setFullscreen] = useState(false)
  useEffect(() => {
    // Kept for the cleanup, because React has emptied the ref by the time that runs.
    const tile = frame.current
    // Without the null check, a missing tile would equal a missing fullscreen element and count as
    // shown.
    const isShown = () => tile !== null && document.fullscreenElement === tile
    const note = () => setFullscreen(isShown())
    document.addEventListener('fullscreenchange', note)
    return () => {
      document.removeEventListener('fullscreenchange', note)
      if (isShown()) leaveFullscreen()
    }
  }, [])
  const toggle = () => {
    if (isFullscreen) leaveFullscreen()
    else frame.current?.requestFullscreen().catch(reportRefusal)
  }
  return (
    <div ref={frame} className="group/tile relative grid min-h-0 flex-1">
      <TrackRefContext value={trackRef}>
        <JamParticipantTile />
      </TrackRefContext>
      <IconButton
        label={isFullscreen ? 'Exit fullscreen' : 'Fullscreen'}
        className={tileButtonClass}
        onClick={toggle}
      >
        {isFullscreen ? <Minimize /> : <Maximize />}
      </IconButton>
    </div>
  )
}

/**
 * Both helpers stand below the component, which works because they are read only when an effect or
 * a click runs, after the module has loaded.
 */
const reportRefusal = (error: unknown) => console.warn('[Jam] The display stays as it is:', error)

const leaveFullscreen = () => void document.exitFullscreen().catch(reportRefusal)
