/** A page asks to share a screen: the system's own picker answers, or one that the page draws itself. */
import type { Host } from '../host'
import type { ApplicationFacts, CaptureSource, Frame } from '../runtime/runtime'

const macSystemPickerAvailable = ({ platform, systemVersion }: ApplicationFacts): boolean =>
  platform === 'darwin' && Number.parseInt(systemVersion, 10) >= 15

export function installScreenShare(host: Host): void {
  host.runtime.session.setDisplayMediaRequestHandler(
    (frame, answer) => void resolveScreenShareRequest(host, frame).then(answer),
    { useSystemPicker: macSystemPickerAvailable(host.runtime.facts) },
  )
}

/** Offers the sources to the frame that asked, and answers the one that this very frame chooses. */
async function resolveScreenShareRequest(
  { runtime, bridge }: Host,
  frame: Frame | null,
): Promise<CaptureSource | null> {
  if (!frame) return null
  try {
    const sources = await runtime.system.captureSources({ width: 320, height: 180 })
    if (sources.length === 0) return null
    const choice = new Promise((resolve) => frame.once('screenShare.selectSource', resolve))
    bridge.push(
      frame,
      'screenShare.onShowPicker',
      sources.map(({ id, name, thumbnail }) => ({
        id,
        name,
        thumbnailDataUrl: thumbnail.isEmpty() ? null : thumbnail.toDataURL(),
      })),
    )
    const chosenId = await choice
    return sources.find(({ id }) => id === chosenId) ?? null
  } catch (error) {
    console.error('[screen-share] failed to resolve request', error)
    return null
  }
}
