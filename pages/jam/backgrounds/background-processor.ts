/** Puts backgrounds into the camera's picture. What finds the person in it loads with the first effect. */
import {
  BackgroundProcessor,
  BackgroundProcessorWrapper,
  supportsBackgroundProcessors,
  type SwitchBackgroundProcessorOptions,
} from '@livekit/track-processors'
import { FilesetResolver, ImageSegmenter } from '@mediapipe/tasks-vision'
import type { BackgroundSelection } from '@host/bridge-records'
import type { LocalVideoTrack } from 'livekit-client'
import { findBackgroundPreset } from './background-presets'
import { getCustomBackgroundImage } from './custom-backgrounds'

// From the root: they would be looked up below the route of the call otherwise.
const RUNTIME = '/mediapipe/wasm'
const MODEL = '/mediapipe/models/selfie_segmenter.tflite'

const BLUR = { slight: 8, strong: 20 }

export function isBackgroundSupported(): boolean {
  try {
    return supportsBackgroundProcessors()
  } catch {
    return false
  }
}

let pictureUrl: string | undefined

/** Lets go of the user's own picture that was shown last. */
export function releasePicture(): void {
  if (pictureUrl) URL.revokeObjectURL(pictureUrl)
  pictureUrl = undefined
}

/** Undefined for a picture that is gone. */
export async function selectionToProcessorOptions(
  selection: BackgroundSelection,
): Promise<SwitchBackgroundProcessorOptions | undefined> {
  releasePicture()
  if (selection.kind === 'blur') return { mode: 'background-blur', blurRadius: BLUR[selection.intensity] }
  if (selection.kind === 'preset') {
    const preset = findBackgroundPreset(selection.presetId)
    return preset && { mode: 'virtual-background', imagePath: preset.url }
  }
  if (selection.kind !== 'custom') return { mode: 'disabled' }
  const image = await getCustomBackgroundImage(selection.imageId)
  if (!image) return undefined
  pictureUrl = URL.createObjectURL(image.blob)
  return { mode: 'virtual-background', imagePath: pictureUrl }
}

/** An effect that the track has already is changed in place. */
export async function applyBackground(
  track: LocalVideoTrack,
  options: SwitchBackgroundProcessorOptions,
): Promise<void> {
  const own = track.getProcessor()
  if (options.mode === 'disabled') {
    if (own) await track.stopProcessor()
    return
  }
  const processor =
    own instanceof BackgroundProcessorWrapper
      ? own
      : BackgroundProcessor({
          // One that is given a broken picture right away would tell nobody.
          mode: 'disabled',
          assetPaths: { tasksVisionFileSet: RUNTIME, modelAssetPath: MODEL },
        })
  if (processor !== own) await track.setProcessor(processor)
  await processor.switchTo(options)
}

let prewarming: Promise<void> | undefined

/** Loads what the first effect would wait for. */
export function prewarmBackgroundSegmenter(): Promise<void> {
  prewarming ??= (async () => {
    try {
      const segmenter = await ImageSegmenter.createFromOptions(
        await FilesetResolver.forVisionTasks(RUNTIME),
        {
          baseOptions: { modelAssetPath: MODEL, delegate: 'GPU' },
          runningMode: 'VIDEO',
        },
      )
      segmenter.close()
    } catch (error) {
      console.warn('[JamBackgroundEffects] mediapipe prewarm failed', error)
    }
  })()
  return prewarming
}
