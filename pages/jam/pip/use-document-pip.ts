/** The call in a small window that a browser keeps above all others. */
import { useCallback, useEffect, useState } from 'react'
import type { JamParticipant } from '@/core/records'
import { useLatest } from '@/core/use-latest'
import { useJamBackgroundEffects } from '../backgrounds/background-effects'
import { useCallMirror, useCallRemote } from './call-mirror'
import { buildPipDocument, updatePipDom, updatePipReactions } from './pip-dom'

const SIZE = { width: 360, height: 520 }

export function useJamDocumentPip(onLeave: (() => void) | undefined, roster: readonly JamParticipant[]) {
  const [pip, setPip] = useState<Window | null>(null)
  const { values, reactions } = useCallMirror(roster)
  const { isSupported: bgEffectsSupported, customImages: bgCustomImages } = useJamBackgroundEffects()
  const handlers = useCallRemote(onLeave)
  const latest = useLatest({ ...values, bgEffectsSupported, bgCustomImages, videoKind: 'video' as const })

  const openPip = useCallback(async () => {
    const platform = 'documentPictureInPicture' in window ? window.documentPictureInPicture : null
    if (!platform || platform.window) return
    // Refused, as without a click of the user: the call stays where it is.
    const opened = await platform.requestWindow(SIZE).catch(() => null)
    if (!opened) return
    const remove = buildPipDocument(opened.document, handlers, latest())
    opened.addEventListener('pagehide', () => {
      remove()
      setPip(null)
    })
    setPip(opened)
  }, [handlers, latest])

  useEffect(() => {
    if (!pip) return
    // Not within the drawing of this page, which would hold up that of the other one.
    queueMicrotask(() => {
      updatePipDom(pip.document, values)
      updatePipReactions(pip.document, reactions)
    })
  })

  useEffect(() => {
    if (!pip) return undefined
    const closeWhenSeen = () => {
      if (!document.hidden) pip.close()
    }
    document.addEventListener('visibilitychange', closeWhenSeen)
    return () => {
      document.removeEventListener('visibilitychange', closeWhenSeen)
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
