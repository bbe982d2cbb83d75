/**
 * What the user sees of a guest page. The engine tells its frames in the pixels of the layout: on a screen with
 * more of them, or zoomed in, these are too coarse. A still picture is sharp, but slow, so it follows when the
 * page comes to rest.
 */
import type { Protocol } from 'devtools-protocol/types/protocol'

import type { SendCommand, Session } from './connection'

export interface PageSize {
  width: number
  height: number
  /** Device pixels to one pixel of the layout. */
  scale: number
}

const QUALITY = 88
/** Frames that come closer together show motion. */
const MOTION_GAP_MS = 150

export class GuestPicture {
  size: PageSize = { width: 1280, height: 800, scale: 1 }
  zoom = 1
  isShown = false
  #lastFrame = ''
  #lastFrameAt = 0
  /** The frame that the still picture stands for. */
  #stillOf = ''
  #isCapturing = false
  #timer: NodeJS.Timeout | undefined

  constructor(
    private readonly send: SendCommand,
    private readonly onPicture: (jpeg: string) => void,
  ) {}

  /** A smaller page in larger pixels is what a user knows as zoom. */
  get metrics(): Protocol.Emulation.SetDeviceMetricsOverrideRequest {
    const { width, height, scale } = this.size
    return {
      width: Math.max(1, Math.round(width / this.zoom)),
      height: Math.max(1, Math.round(height / this.zoom)),
      deviceScaleFactor: scale * this.zoom,
      mobile: false,
    }
  }

  fit(): void {
    this.send('Emulation.setDeviceMetricsOverride', this.metrics).catch(() => {}) // the page has gone
  }

  start(session: Session): void {
    session.on('Page.screencastFrame', ({ data, sessionId, metadata }) => {
      session.tell('Page.screencastFrameAck', { sessionId })
      const { width, height } = this.metrics
      // A site that fills the screen, or leaves it again, takes the size of its window that nobody sees.
      if (!this.#isCapturing && (metadata.deviceWidth !== width || metadata.deviceHeight !== height))
        this.fit()
      this.#drawn(data)
    })
    session.tell('Page.startScreencast', { format: 'jpeg', quality: QUALITY, everyNthFrame: 1 })
  }

  #drawn(frame: string) {
    const isMoving = performance.now() - this.#lastFrameAt < MOTION_GAP_MS
    this.#lastFrameAt = performance.now()
    this.#lastFrame = frame
    if (this.size.scale * this.zoom <= 1) {
      this.onPicture(frame)
      return
    }
    // Taking a picture makes the engine draw by itself.
    if (isMoving && !this.#isCapturing) this.onPicture(frame)
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => void this.#showStill(), isMoving ? MOTION_GAP_MS : 0)
  }

  async #showStill() {
    const frame = this.#lastFrame
    if (this.#isCapturing || !this.isShown || frame === this.#stillOf) return
    const still = await this.capture({ format: 'jpeg', quality: QUALITY, optimizeForSpeed: true }).catch(
      () => null, // the page has gone, or asks something
    )
    this.#stillOf = frame
    if (still) this.onPicture(still)
  }

  async capture(options: Protocol.Page.CaptureScreenshotRequest): Promise<string> {
    this.#isCapturing = true
    try {
      return (await this.send('Page.captureScreenshot', options)).data
    } finally {
      this.#isCapturing = false
      // The engine goes back to the size that it found, whatever has been asked for since.
      this.fit()
    }
  }

  /** The visible part, its longer side at most so many pixels. */
  async captureVisible(maxSide: number, quality: number): Promise<string> {
    const { width, height, deviceScaleFactor } = this.metrics
    const longest = Math.max(width, height) * (deviceScaleFactor ?? 1)
    // The user sees this very picture.
    if (this.isShown && this.#lastFrame && deviceScaleFactor === 1 && longest <= maxSide)
      return this.#lastFrame
    if (longest <= maxSide) return this.capture({ format: 'jpeg', quality })
    // A clip is counted from the corner of the document.
    const { cssVisualViewport } = await this.send('Page.getLayoutMetrics')
    const { pageX: x, pageY: y } = cssVisualViewport
    const clip = { x, y, width, height, scale: maxSide / longest }
    return this.capture({ format: 'jpeg', quality, clip })
  }
}
