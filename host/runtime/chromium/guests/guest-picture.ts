/** What the user sees of a guest page: frames in the device pixels of the window that shows it. */
import type { Commands, SendCommand, Session } from '../connection'

export interface PageSize {
  width: number
  height: number
  /** Device pixels to one pixel of the layout. */
  scale: number
}

const QUALITY = 88
/** Long enough for a reader to scroll on undisturbed. */
const REST_MS = 1000

export class GuestPicture {
  size: PageSize = { width: 1280, height: 800, scale: 1 }
  zoom = 1
  isShown = false
  /** What the user sees. */
  #lastFrame = ''
  /** What the engine has last told by itself. */
  #lastTold = ''
  #timer: NodeJS.Timeout | undefined
  /** Captures that are underway. */
  #captures = 0

  constructor(
    private readonly send: SendCommand,
    private readonly onPicture: (jpeg: string) => void,
  ) {}

  /** Device pixels to one of the page's own: a smaller page in larger pixels is what a user knows as zoom. */
  get pixelRatio(): number {
    return this.size.scale * this.zoom
  }

  /** The page's own size. */
  get #layout() {
    const { width, height } = this.size
    return {
      width: Math.max(1, Math.round(width / this.zoom)),
      height: Math.max(1, Math.round(height / this.zoom)),
    }
  }

  get #surface() {
    const { width, height } = this.#layout
    return { width: Math.round(width * this.pixelRatio), height: Math.round(height * this.pixelRatio) }
  }

  /**
   * The engine's own screen has one device pixel for each of the layout. So the page is drawn larger, on a surface
   * that has room for it.
   */
  fit(tell: Tell = (...command) => void this.send(...command).catch(() => {})): void {
    const ratio = this.pixelRatio
    tell('Emulation.setDeviceMetricsOverride', {
      ...this.#layout,
      deviceScaleFactor: ratio,
      scale: ratio,
      mobile: false,
      // Or it would show a corner of the page, drawn too large, before it has the size of the surface.
      dontSetVisibleSize: true,
    })
    tell('Emulation.setVisibleSize', this.#surface)
  }

  /** For a page that has changed its size, or may have: the engine may tell no frame of that. */
  refit(): void {
    this.fit()
    this.#awaitRest()
  }

  start(session: Session): void {
    session.on('Page.screencastFrame', ({ data, metadata, sessionId }) => {
      session.tell('Page.screencastFrameAck', { sessionId })
      const { width, height } = this.#surface
      if (metadata.deviceWidth !== width || metadata.deviceHeight !== height) {
        if (this.#captures > 0) return // it may show more than the user sees
        // A site that fills the screen, or leaves it again, takes the size of its window that nobody sees.
        this.fit()
      }
      this.#show(data)
      // The picture of a page at rest makes the engine tell the same frame once more.
      if (data !== this.#lastTold) this.#awaitRest()
      this.#lastTold = data
    })
    session.tell('Page.startScreencast', { format: 'jpeg', quality: QUALITY, everyNthFrame: 1 })
    this.#awaitRest()
  }

  #show(frame: string) {
    this.#lastFrame = frame
    this.onPicture(frame)
  }

  /** The engine leaves frames out, and it may be the last one. So a picture is taken once no more of them come. */
  #awaitRest() {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => void this.#showRest(), REST_MS)
  }

  async #showRest() {
    if (!this.isShown) return
    const last = this.#lastFrame
    const options = { format: 'jpeg', quality: QUALITY, optimizeForSpeed: true } as const
    const answer = await this.capture(this.send('Page.captureScreenshot', options)).catch(() => null) // the page has gone
    if (answer && this.isShown && this.#lastFrame === last) this.#show(answer.data)
  }

  /** The visible part, its longer side at most so many pixels. */
  async captureVisible(maxSide: number, quality: number): Promise<string> {
    const { width, height } = this.#layout
    const longest = Math.max(width, height) * this.pixelRatio
    // The user sees this very picture.
    if (this.isShown && this.#lastFrame && longest <= maxSide) return this.#lastFrame
    // A clip is counted from the corner of the document.
    const { cssVisualViewport } = await this.send('Page.getLayoutMetrics')
    const { pageX: x, pageY: y } = cssVisualViewport
    const clip = { x, y, width, height, scale: maxSide / longest }
    const options = { format: 'jpeg', quality, ...(longest > maxSide && { clip }) } as const
    return (await this.capture(this.send('Page.captureScreenshot', options))).data
  }

  /** Passes on what a capture answers. The engine then goes back to the size that it found. */
  async capture<Answer>(answer: Promise<Answer>): Promise<Answer> {
    this.#captures++
    try {
      return await answer
    } finally {
      this.#captures--
      this.fit() // to what has been asked for since
    }
  }
}

type Tell = <Method extends keyof Commands>(method: Method, ...params: Commands[Method]['paramsType']) => void
