import { type ComponentProps, useMemo, useSyncExternalStore } from 'react'
import { SEALED_FRAME_PATH } from '@host/sealed-frame'
import { ByteBoundedLruCache } from '@/core/stores/byte-bounded-lru'
import { useAsyncValue } from '@/core/use-async-value'
import { cn } from './cn'

const drawingBlobs = new Set<string>()

/** An address that shows the picture, for a `ForeignPicture`. */
export function pictureAddress(blob: Blob): string {
  const address = URL.createObjectURL(blob)
  if (/^image\/svg/i.test(blob.type)) drawingBlobs.add(address)
  return address
}

/** An address for the bytes, for as long as they are shown. */
export function useObjectUrl(blob: Blob | null | undefined): string | undefined {
  const address = useMemo(() => {
    let url: string | undefined
    const make = (changed: () => void) => {
      url = blob ? pictureAddress(blob) : undefined
      changed()
      return () => {
        if (url) URL.revokeObjectURL(url)
        url = undefined
      }
    }
    return { make, read: () => url }
  }, [blob])
  return useSyncExternalStore(address.make, address.read)
}

/** Browsers read an address past blanks and breaks in it, so what isn't known to be anything else counts as a drawing. */
const isDrawing = (src: string): boolean =>
  drawingBlobs.has(src) ||
  !/^(?:https?:|blob:|\/|data:image\/(?:png|jpe?g|gif|webp|avif|bmp|x-icon|vnd\.microsoft\.icon)[;,])/i.test(
    src,
  )

/** No drawing that is meant to be seen takes as long. */
const DRAWN_WITHIN_MS = 5000
/** The browser ends the process of a frame that has gone; until then the next frame would get into it, too. */
const PROCESS_ENDS_WITHIN_MS = 1000
/** Sharp on every screen, and no larger than a screen. */
const PIXELS_PER_DOT = 2
const MOST_PIXELS = 4096

/** Loads as an image nowhere. */
const NO_PICTURE = 'data:,'

interface Drawn {
  width: number
  height: number
  pixels: string
}

const drawingScript = (markup: string): string => `
  const image = new Image()
  image.src = ${JSON.stringify(`data:image/svg+xml,${encodeURIComponent(markup)}`)}
  const draw = () => {
    const { naturalWidth: width, naturalHeight: height } = image
    const scale = Math.min(${PIXELS_PER_DOT}, ${MOST_PIXELS} / Math.max(width, height))
    const canvas = document.createElement('canvas')
    canvas.width = Math.ceil(width * scale)
    canvas.height = Math.ceil(height * scale)
    canvas.getContext('2d').drawImage(image, 0, 0, canvas.width, canvas.height)
    return { width, height, pixels: canvas.toDataURL() }
  }
  image.decode().then(draw).catch(() => null).then((drawn) => parent.postMessage(drawn, '*'))`

/** Null for what is no drawing; nothing for one that takes too long. */
function drawInFrame(script: string): Promise<Drawn | null | undefined> {
  const frame = document.createElement('iframe')
  frame.sandbox.add('allow-scripts')
  frame.src = SEALED_FRAME_PATH
  frame.hidden = true
  return new Promise<Drawn | null | undefined>((resolve) => {
    const listen = ({ source, data }: MessageEvent<Drawn | null>) => {
      if (source === frame.contentWindow) end(data)
    }
    const timer = setTimeout(() => end(undefined), DRAWN_WITHIN_MS)
    const end = (drawn: Drawn | null | undefined) => {
      clearTimeout(timer)
      window.removeEventListener('message', listen)
      frame.remove()
      resolve(drawn)
    }
    window.addEventListener('message', listen)
    frame.addEventListener('load', () =>
      frame.contentWindow?.postMessage({ script }, '*', [new MessageChannel().port1]),
    )
    document.body.append(frame)
  })
}

/** At its own size, with the pixels that it needs. */
const asPicture = ({ width, height, pixels }: Drawn): string =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><image width="100%" height="100%" href="${pixels}"/></svg>`,
  )}`

const drawn = new ByteBoundedLruCache<string, string>({ maxEntries: 200, maxBytes: 64 * 1024 * 1024 })
let turn: Promise<unknown> = Promise.resolve()

/**
 * What shows the picture without harm to the page. A drawing that is made of its own parts over and over keeps busy
 * whoever draws it, for hours if it likes: so each is drawn in a process apart, and only its pixels come here.
 */
function harmlessPicture(src: string): Promise<string> {
  const draw = async (): Promise<string> => {
    const known = drawn.get(src)
    if (known !== undefined) return known
    const markup = await fetch(src).then((answer) => answer.text())
    const answer = await drawInFrame(drawingScript(markup))
    if (answer === undefined) await new Promise((resolve) => setTimeout(resolve, PROCESS_ENDS_WITHIN_MS))
    const picture = answer ? asPicture(answer) : NO_PICTURE
    drawn.set(src, picture)
    return picture
  }
  if (!isDrawing(src)) return Promise.resolve(src)
  const drawing = turn.then(draw).catch(() => NO_PICTURE)
  turn = drawing
  return drawing
}

type ForeignPictureProps = ComponentProps<'img'> & { src: string; alt: string }

function Drawing({ src, alt, ...props }: ForeignPictureProps) {
  const { value } = useAsyncValue(src, harmlessPicture)
  return <img {...props} src={drawn.get(src) ?? value} alt={alt} />
}

/** A picture that strangers may have made. */
export const ForeignPicture = (props: ForeignPictureProps) =>
  isDrawing(props.src) ? <Drawing {...props} /> : <img {...props} alt={props.alt} />

const inAttribute = (text: string): string => text.replaceAll('&', '&amp;').replaceAll('"', '&quot;')

const GLOBE = encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" fill="none" stroke="#000" stroke-width="2"><circle cx="12" cy="12" r="10"/><path d="M12 2a14.5 14.5 0 0 0 0 20 14.5 14.5 0 0 0 0-20M2 12h20"/></svg>',
)

/**
 * The document of a frame that shows the icon of a site, or a globe. What such a picture is, the page can't know before
 * it draws it, and a frame without an origin is a process apart.
 */
export const iconDocument = (src: string): string =>
  // Of the page's own colours, or it would lie on white in the dark. Only a picture that can't be loaded has something
  // before its content, and none of the browser's signs for it while it has no width and height of its own.
  `<!doctype html><meta name="color-scheme" content="light dark"><meta name="referrer" content="no-referrer">
<style>
img { position: fixed; inset: 0; min-width: 100vw; max-width: 100vw; min-height: 100vh; max-height: 100vh; object-fit: contain }
img::before { content: ""; position: fixed; inset: 0; background: CanvasText; mask: url("data:image/svg+xml,${GLOBE}"); opacity: 0.5 }
</style>
<img alt="" src="${inAttribute(src)}">`

/** It has the size of its class. */
export const ForeignIcon = ({ src, className }: { src: string; className: string }) => (
  <iframe
    title="Icon"
    aria-hidden
    tabIndex={-1}
    sandbox=""
    srcDoc={iconDocument(src)}
    className={cn('pointer-events-none border-0', className)}
  />
)
