/*
 * Lays out the middle of a call. The tracks of everyone but agents are collected, the user's own
 * camera is taken out unless it belongs in the grid, and the rest decides the layout: a shared
 * screen gets the spotlight with a strip of the others below, otherwise a paged grid shows them,
 * and with no tracks a spinner or a short text. Captions, reactions and the own camera's overlay
 * are drawn in each of these cases.
 */
import {
  TrackLoop,
  TrackRefContext,
  type TrackReferenceOrPlaceholder,
  useGridLayout,
  usePagination,
  useTracks,
} from '@livekit/components-react'
import { Track } from 'livekit-client'
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { type RefObject, useRef, useState } from 'react'
import { DrawnImage } from '@/ui/drawn-image'
import { IconButton } from '@/ui/icon-button'
import { Spinner } from '@/ui/spinner'
import { useWidth } from '@/ui/use-width'
import { JamCaptionsBar } from './captions-bar'
import { useIsConnecting, useIsReconnecting } from './connection'
import { JamParticipantTile } from './participant-tile'
import { isNonAgentParticipant } from './participants'
import { JamReactionBursts } from './reaction-bursts'
import './room.css'
import { useJamSelfView } from './self-view'
import { JamSelfViewOverlay } from './self-view-overlay'
import { JamSpotlightTile } from './spotlight-tile'
import { fillStrip, presenterOrder } from './stage-rules'

/**
 * The placeholder gives people without a camera a tile too; a screen has an entry only while it is
 * shared.
 */
const SOURCES = [
  { source: Track.Source.Camera, withPlaceholder: true },
  { source: Track.Source.ScreenShare, withPlaceholder: false },
]

const isOwnCamera = ({ participant, source }: TrackReferenceOrPlaceholder) =>
  participant.isLocal && source === Track.Source.Camera

/** Between the header and the controls of a call: whom and what the user sees. */
export function JamStage() {
  const all = useTracks(SOURCES, { onlySubscribed: false }).filter((one) =>
    isNonAgentParticipant(one.participant),
  )
  const { mode } = useJamSelfView()
  // Both hooks are called before the values are combined. Joined directly with ||, the second
  // would be skipped at times, and React needs the same hooks in every render.
  const [isNotYetIn, isReconnecting] = [useIsConnecting(), useIsReconnecting()]
  const isConnecting = isNotYetIn || isReconnecting
  // Taken from the full list, so the overlay still gets the camera after the next line has removed
  // it from the tiles.
  const self = all.find(isOwnCamera)
  const tracks = mode === 'grid' ? all : all.filter((one) => one !== self)
  const spotlight = useSpotlight(tracks)
  return (
    <div className="relative flex min-h-0 flex-1 flex-col gap-2 p-2">
      {spotlight ? (
        <>
          <JamSpotlightTile trackRef={spotlight} />
          {tracks.length > 1 && <Filmstrip tracks={tracks.filter((one) => one !== spotlight)} />}
        </>
      ) : tracks.length > 0 ? (
        <Grid tracks={tracks} />
      ) : (
        <EmptyStage isConnecting={isConnecting} />
      )}
      <JamCaptionsBar />
      <JamReactionBursts />
      {self && <JamSelfViewOverlay trackRef={self} />}
    </div>
  )
}

/** The shared screen of whoever began last. */
function useSpotlight(tracks: readonly TrackReferenceOrPlaceholder[]) {
  // The order in which people began can't be read from the tracks, so it is carried from render to
  // render.
  const [presenters, setPresenters] = useState<readonly string[]>([])
  // Comparing with false also leaves out an entry that has no publication.
  const shares = tracks.filter(
    ({ source, publication }) => source === Track.Source.ScreenShare && publication?.isMuted === false,
  )
  const present = presenterOrder(
    presenters,
    shares.map(({ participant }) => participant.identity),
  )
  // Setting state while rendering makes React render again at once. The list is a new array each
  // time, so its content is compared; without that the renders would never end.
  if (present.join() !== presenters.join()) setPresenters(present)
  // If ann shares and ben joins in, the order is ann, ben and his screen shows. Once he stops,
  // ann's returns. With no shares this is undefined.
  return shares.find(({ participant }) => participant.identity === present.at(-1))
}

function Grid({ tracks }: { tracks: TrackReferenceOrPlaceholder[] }) {
  const grid = useRef<HTMLDivElement>(null)
  // The cast only satisfies the hook's type; the ref is still null during the first render.
  const { layout } = useGridLayout(grid as RefObject<HTMLDivElement>, tracks.length)
  // The layout that suits the measured grid sets how many tiles a page holds.
  const page = usePagination(layout.maxTiles, tracks)
  return (
    <div ref={grid} className="jam-grid min-h-0 flex-1">
      <TrackLoop tracks={page.tracks}>
        <JamParticipantTile />
      </TrackLoop>
      {page.totalPageCount > 1 && (
        <div className="absolute bottom-4 left-1/2 z-10 flex -translate-x-1/2 items-center gap-1 rounded-full border bg-surface-raised p-1 text-sm shadow-raised">
          <IconButton label="Previous page" disabled={page.currentPage === 1} onClick={page.prevPage}>
            <ChevronLeft />
          </IconButton>
          <span className="tabular-nums">
            {page.currentPage} of {page.totalPageCount}
          </span>
          <IconButton
            label="Next page"
            disabled={page.currentPage === page.totalPageCount}
            onClick={page.nextPage}
          >
            <ChevronRight />
          </IconButton>
        </div>
      )}
    </div>
  )
}

function Filmstrip({ tracks }: { tracks: readonly TrackReferenceOrPlaceholder[] }) {
  const { ref, width } = useWidth()
  // Until the width is measured, all tiles are shown. The classes below must agree with the
  // constants in fillStrip: w-32 is 32 * 4 = 128 pixels and gap-2 is 8.
  const { shown, hidden } = fillStrip(tracks, width)
  return (
    // How many fit is counted in pixels, whatever the spacing.
    <div ref={ref} className="flex h-20 shrink-0 justify-center gap-2 overflow-hidden [--spacing:4px]">
      {shown.map((trackRef) => (
        <div key={`${trackRef.participant.identity} ${trackRef.source}`} className="w-32 shrink-0">
          <TrackRefContext value={trackRef}>
            <JamParticipantTile />
          </TrackRefContext>
        </div>
      ))}
      {hidden > 0 && (
        <DrawnImage
          label={`${hidden} more participants`}
          className="grid w-32 shrink-0 place-items-center rounded-lg bg-surface-raised text-lg font-medium text-muted-foreground"
        >
          +{hidden}
        </DrawnImage>
      )}
    </div>
  )
}

/**
 * A lost connection shows the spinner too, because the stage passes both states as one.
 */
const EmptyStage = ({ isConnecting }: { isConnecting: boolean }) => (
  <div className="grid flex-1 place-items-center text-muted-foreground">
    {isConnecting ? <Spinner label="Connecting" className="size-6" /> : 'No participants'}
  </div>
)
