/** The call in a small window that a browser keeps above all others. */
import type { Track } from 'livekit-client'
import { useCallback, useEffect, useRef, useState } from 'react'
import type { JamParticipant } from '@/core/records'
import { useLatest } from '@/core/use-latest'
import { useJamBackgroundEffects } from '../backgrounds/background-effects'
import { useCallMirror, useCallRemote } from './call-mirror'
import { buildPipDocument, updatePipDom, updatePipReactions } from './pip-dom'
import { pipTileVideoId } from './pip-grid'

const SIZE = { width: 360, height: 520 }

export function useJamDocumentPip(onLeave: (() => void) | undefined, roster: readonly JamParticipant[]) {
  const [pip, setPip] = useState<Window | null>(null)
  const { tiles, values, reactions } = useCallMirror(roster)
  const { isSupported: bgEffectsSupported, customImages: bgCustomImages } = useJamBackgroundEffects()
  const handlers = useCallRemote(onLeave)
  const latest = useLatest({ ...values, bgEffectsSupported, bgCustomImages, videoKind: 'video' as const })
  /** What plays there, by tile. */
  const playing = useRef(new Map<string, Track>())

  const openPip = useCallback(async () => {
    const platform = 'documentPictureInPicture' in window ? window.documentPictureInPicture : null
    if (!platform || platform.window) return
    // Refused, as without a click of the user: the call stays where it is.
    const opened = await platform.requestWindow(SIZE).catch(() => null)
    if (!opened) return
    const urls = buildPipDocument(opened.document, handlers, latest())
    opened.addEventListener('pagehide', () => {
      for (const url of urls) URL.revokeObjectURL(url)
      setPip(null)
    })
    setPip(opened)
  }, [handlers, latest])

  useEffect(() => {
    if (!pip) return
    updatePipDom(pip.document, values)
    updatePipReactions(pip.document, reactions)
    const shown = new Map(
      tiles.flatMap(({ id, track, hasVideo }) => (track && hasVideo ? [[id, track]] : [])),
    )
    for (const [id, track] of playing.current) {
      if (shown.get(id) === track) continue
      detachFrom(pip, track)
      playing.current.delete(id)
    }
    for (const [id, track] of shown) {
      const element = pip.document.getElementById(pipTileVideoId(id)) as HTMLMediaElement | null
      if (!element || track.attachedElements.includes(element)) continue
      track.attach(element)
      playing.current.set(id, track)
    }
  })

  useEffect(() => {
    if (!pip) return undefined
    const tracks = playing.current
    const closeWhenSeen = () => {
      if (!document.hidden) pip.close()
    }
    document.addEventListener('visibilitychange', closeWhenSeen)
    return () => {
      document.removeEventListener('visibilitychange', closeWhenSeen)
      for (const track of tracks.values()) detachFrom(pip, track)
      tracks.clear()
      pip.close()
    }
  }, [pip])

  useEffect(() => {
    const offer = (handler: (() => void) | null) => {
      try {
        navigator.mediaSession.setActionHandler('enterpictureinpicture' as MediaSessionAction, handler)
      } catch {
        // This browser opens no such window by itself.
      }
    }
    offer(() => void openPip())
    return () => offer(null)
  }, [openPip])

  return { openPip, closePip: () => pip?.close(), isPipOpen: pip !== null }
}

function detachFrom(pip: Window, track: Track): void {
  for (const element of track.attachedElements)
    if (element.ownerDocument === pip.document) track.detach(element)
}
