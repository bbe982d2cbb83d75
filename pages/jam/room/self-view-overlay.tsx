/*
 * Lays the user's own camera over the stage, either small in a corner or large with a label and a
 * menu. The mode is shared through useJamSelfView: the buttons here only set it, and the stage
 * reads the same value to decide whether this camera also belongs among its tiles.
 */
import { TrackRefContext, type TrackReferenceOrPlaceholder } from '@livekit/components-react'
import { LayoutGrid, Maximize2, Minimize2, Pin } from 'lucide-react'
import { IconButton } from '@/ui/icon-button'
import { JamParticipantTile } from './participant-tile'
import { useJamSelfView } from './self-view'
import { JamTileMenu, tileButtonClass } from './tile-menu'

/** The user's own camera where it doesn't stand among the others. */
export function JamSelfViewOverlay({ trackRef }: { trackRef: TrackReferenceOrPlaceholder }) {
  const { mode, setMode } = useJamSelfView()
  // In this mode the stage keeps the camera in its own list, and drawing it here too would show it
  // twice.
  if (mode === 'grid') return null
  // The tile takes no props; it finds its track through this context.
  const tile = (
    <TrackRefContext value={trackRef}>
      <JamParticipantTile />
    </TrackRefContext>
  )
  if (mode === 'minimized')
    return (
      <div className="group/tile absolute right-3 bottom-3 z-20 h-20 w-32 rounded-lg shadow-overlay">
        {tile}
        <IconButton
          label="Restore self view to grid"
          tooltip="Restore"
          size="sm"
          className={tileButtonClass}
          onClick={() => setMode('grid')}
        >
          <Maximize2 />
        </IconButton>
      </div>
    )
  // Only 'pinned' is left here.
  return (
    <div className="group/tile absolute inset-6 z-20 rounded-lg shadow-overlay">
      {tile}
      <span className="absolute top-2 left-2 flex items-center gap-1 rounded-full bg-black/55 px-2 py-0.5 text-xs font-medium text-white">
        <Pin className="size-3" />
        Pinned
      </span>
      <JamTileMenu
        items={[
          { label: 'Minimize', icon: <Minimize2 />, onClick: () => setMode('minimized') },
          { label: 'Show in grid', icon: <LayoutGrid />, onClick: () => setMode('grid') },
        ]}
      />
    </div>
  )
}
