/** The desktop's mini window: a picture of the call in its own window, and a remote control for it. */
import type { JamMiniBackgroundImage, JamMiniState } from '@host/bridge-records'
import { useEffect } from 'react'
import { desktopBridge } from '@/core/desktop/bridge'
import { profileImageUrl } from '@/ui/profile-image'
import { dataUrlOf, fileOfDataUrl } from './pip/data-urls'
import { buildPipDocument, type PipDomHandlers, updatePipDom, updatePipReactions } from './pip/pip-dom'
import { type PipParticipant, pipTileVideoId } from './pip/pip-tile'

/**
 * React draws nothing here. The effect builds the picture straight into the document, and what
 * showCall returns takes it down again on unmount.
 */
export function JamMiniWindow() {
  useEffect(showCall, [])
  return null
}

/**
 * Each press looks the bridge up anew and passes the wish on; the picture changes when the call's
 * window sends its next state. Where the host lacks a method, the optional call does nothing.
 */
const remote: PipDomHandlers = {
  onToggleMic: () => desktopBridge()?.jamMiniToggleMic?.(),
  onToggleCamera: () => desktopBridge()?.jamMiniToggleCamera?.(),
  onToggleShare: () => desktopBridge()?.jamMiniToggleShare?.(),
  onToggleCaptions: () => desktopBridge()?.jamMiniToggleCaptions?.(),
  onSendReaction: (emoji) => desktopBridge()?.jamMiniSendReaction?.(emoji),
  onSetBgSelection: (selection) => desktopBridge()?.jamMiniSetBgSelection?.(selection),
  // The picture crosses the bridge as text, not as a file. The second handler of then() catches a
  // failed reading, not a failure of the bridge call beside it.
  onUploadBgImage: (file) =>
    void dataUrlOf(file).then(
      (dataUrl) => desktopBridge()?.jamMiniUploadBgImage?.({ name: file.name, dataUrl }),
      (error: unknown) => console.warn('[jam-mini] the picture was not read:', error),
    ),
  onLeave: () => desktopBridge()?.jamMiniLeave?.(),
  onRestore: () => void desktopBridge()?.jamMiniRestore?.(),
  onDismiss: () => void desktopBridge()?.jamMiniDismiss?.(),
}

/**
 * Fits the bridge's participants to the tiles: `userId` becomes `id`, and the picture is turned
 * into an address. A name of blanks, such as '  ', becomes 'Participant'.
 */
const toPip = ({ participants }: JamMiniState): PipParticipant[] =>
  participants.map(({ userId, name, profileImageUrl: picture, ...tile }) => ({
    ...tile,
    id: userId,
    name: name.trim() || 'Participant',
    imageUrl: profileImageUrl(picture),
  }))

/** Answers what ends it. */
function showCall(): () => void {
  // `remove` doubles as the sign that the document has been built. `frames` holds the one live
  // object URL of each tile, keyed by the tile's id.
  const bridge = desktopBridge()
  let images: { id: string; name: string; blob: Blob }[] = []
  let remove: (() => void) | undefined
  let isOver = false
  const frames = new Map<string, string>()

  const takeImages = (given: readonly JamMiniBackgroundImage[]) => {
    images = given.map(({ id, name, dataUrl }) => ({ id, name, blob: fileOfDataUrl(dataUrl, name) }))
  }
  // The first state builds the document and later ones update it. Background support and the
  // custom images are handed over in the building alone, so images have to be taken before the
  // first state to show.
  const takeState = (state: JamMiniState) => {
    const values = {
      isMicMuted: !state.selfMicEnabled,
      isCameraMuted: !state.selfCameraEnabled,
      isScreenSharing: state.selfScreenShareEnabled,
      isReconnecting: state.isReconnecting,
      captionsEnabled: state.captionsEnabled,
      captionLines: state.captionLines,
      bgSelection: state.bgSelection,
      participantsForGrid: toPip(state),
    }
    if (remove) updatePipDom(document, values)
    else {
      const more = { bgEffectsSupported: state.bgSupported, bgCustomImages: images }
      remove = buildPipDocument(document, remote, { ...values, ...more, videoKind: 'img' })
    }
    updatePipReactions(document, state.reactionBursts)
  }
  const takeFrame = (tileId: string, bytes: Uint8Array) => {
    const picture = document.getElementById(pipTileVideoId(tileId)) as HTMLImageElement | null
    // A frame for a tile that isn't drawn is dropped before a URL is made, and isn't noted in
    // `frames` either.
    if (!picture) return
    const url = URL.createObjectURL(new Blob([new Uint8Array(bytes)], { type: 'image/jpeg' }))
    const last = frames.get(tileId)
    picture.src = url
    frames.set(tileId, url)
    // The old URL is released after the new one is in place. Three frames for a tile make three
    // URLs: two are released here, the last one when the window ends.
    if (last) URL.revokeObjectURL(last)
  }

  // Listening starts before the snapshot is asked for, so nothing pushed in between is lost.
  const removals = [
    bridge?.onJamMiniBgImages?.(takeImages),
    bridge?.onJamMiniState?.(takeState),
    bridge?.onJamMiniFrame?.(takeFrame),
  ]
  const catchUp = async () => {
    const snapshot = await bridge?.jamMiniReady?.()
    // The answer may come after the unmount, and would then build a document that nobody removes.
    if (!snapshot || isOver) return
    // What was pushed meanwhile is newer.
    if (!remove) {
      takeImages(snapshot.images)
      if (snapshot.state) takeState(snapshot.state)
    }
    // A tile that has already received a pushed frame keeps it, as the one in the snapshot is
    // older.
    for (const [tileId, bytes] of Object.entries(snapshot.frames))
      if (!frames.has(tileId)) takeFrame(tileId, bytes)
  }
  catchUp().catch((error: unknown) => console.warn('[jam-mini] nothing is known of the call:', error))

  return () => {
    // Set first, for a snapshot still on its way. The listeners stop before the URLs are released,
    // so no further frame can add one.
    isOver = true
    for (const stop of removals) stop?.()
    for (const url of frames.values()) URL.revokeObjectURL(url)
    remove?.()
  }
}
