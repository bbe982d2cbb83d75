/*
 * Holds the chosen background, the user's own pictures and the last failure, and brings the
 * camera's track in line with the choice. A choice is saved first and then put into state; that
 * change, or another track, starts a run that turns the selection into processor options and
 * applies them. Runs are chained on one promise, so two of them never work on the track at once.
 * Components get all of it from useJamBackgroundEffects.
 */
import type { BackgroundSelection } from '@host/bridge-records'
import { useLocalParticipant } from '@livekit/components-react'
import { LocalVideoTrack } from 'livekit-client'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { provide } from '@/core/provided'
import { wait } from '@/core/wait'
import {
  applyBackground,
  isBackgroundSupported,
  releasePicture,
  selectionToProcessorOptions,
} from './background-processor'
import { loadBackgroundSelection, saveBackgroundSelection } from './background-selection'
import {
  addCustomBackgroundImage,
  type CustomBackgroundImage,
  listCustomBackgroundImages,
} from './custom-backgrounds'

const RETRY_MS = 300

function useBackgroundEffects() {
  const [isSupported] = useState(isBackgroundSupported)
  // Handed over uncalled, so storage is read for the first render and not on each one. From then
  // on the state leads, and storage only follows it.
  const [selection, select] = useState(loadBackgroundSelection)
  const [customImages, setCustomImages] = useState<readonly CustomBackgroundImage[]>([])
  const { cameraTrack, isCameraEnabled } = useLocalParticipant()
  // The track outlasts a camera that is switched off, and takes no effect until it is on again.
  const localVideoTrack =
    isCameraEnabled && cameraTrack?.track instanceof LocalVideoTrack ? cameraTrack.track : undefined
  // Without support the hook gets no track, so no run ever starts and the error stays null.
  const error = useBackground(isSupported ? localVideoTrack : undefined, selection)

  useEffect(() => void listCustomBackgroundImages().then(setCustomImages), [])

  const setSelection = useCallback((selection: BackgroundSelection) => {
    saveBackgroundSelection(selection)
    select(selection)
  }, [])
  /** Keeps the user's own picture, and chooses it. */
  const addCustomImage = useCallback(
    async (file: File) => {
      // The picture has to be stored before it is chosen, as the selection carries only its id and
      // the run looks the picture up by it. If storing fails, neither the list nor the selection
      // changes.
      const image = await addCustomBackgroundImage(file)
      setCustomImages((images) => [...images, image])
      setSelection({ kind: 'custom', imageId: image.id })
    },
    [setSelection],
  )

  return useMemo(
    () => ({
      isSupported,
      selection,
      setSelection,
      error,
      localVideoTrack,
      customImages,
      addCustomImage,
    }),
    [isSupported, selection, setSelection, error, localVideoTrack, customImages, addCustomImage],
  )
}

export const [JamBackgroundEffectsProvider, useJamBackgroundEffects] = provide(
  useBackgroundEffects,
  'useJamBackgroundEffects must be used within JamBackgroundEffectsProvider',
)

/** Keeps the chosen effect on the camera. Answers why it can't be had; the camera itself stays on. */
function useBackground(track: LocalVideoTrack | undefined, selection: BackgroundSelection): string | null {
  const [error, setError] = useState<string | null>(null)
  /** One change after the other, so that the choice made last is what stays. */
  const work = useRef<Promise<void>>(Promise.resolve())
  useEffect(() => {
    if (!track) return undefined
    let isCurrent = true
    const apply = async () => {
      // Checked when the run's turn comes, not when it was queued. With A still being applied,
      // choosing B and then C leaves B outdated by its turn: it is skipped and C follows. Asking
      // for options also releases the picture shown before, which an outdated run must not do.
      const options = isCurrent ? await selectionToProcessorOptions(selection) : undefined
      // Checked again, as the choice may have changed while a picture was being read. No options
      // means that the preset or picture is gone; the track then keeps what it has.
      if (!isCurrent || !options) return
      try {
        // Only the first failure is caught here. After 300 ms the same options are tried again,
        // and a second failure goes on to the outer catch, which takes the processor off the
        // track.
        await applyBackground(track, options).catch(async (failure: unknown) => {
          console.warn('[JamBackgroundEffects] first attempt failed, retrying once', failure)
          await wait(RETRY_MS)
          await applyBackground(track, options)
        })
        if (isCurrent) setError(null)
      } catch (failure) {
        console.error('[JamBackgroundEffects] failed to apply effect', failure)
        if (isCurrent) setError("Couldn't apply that effect — your camera is still on.")
        // A track that has ended took its effect along.
        await track.stopProcessor().catch(() => {})
      }
    }
    work.current = work.current.then(apply)
    return () => {
      // This doesn't interrupt a run that is already applying; it only keeps that run from
      // reporting its outcome. The next run waits behind it and has the last word.
      isCurrent = false
    }
  }, [track, selection])
  // The function is returned, not called, so it runs as the cleanup when the provider unmounts and
  // not when it mounts.
  useEffect(() => releasePicture, [])
  return error
}
