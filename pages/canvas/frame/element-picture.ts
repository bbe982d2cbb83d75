/** A picture of an element, small enough to go along with a message. */
import { createContext, destroyContext, domToCanvas } from 'modern-screenshot'

const MOST_CHARACTERS = 600_000
const MOST_PIXELS = 1_500_000

export async function pictureOf(element: Element): Promise<string> {
  const { width, height } = element.getBoundingClientRect()
  const context = await createContext(element, {
    scale: Math.min(devicePixelRatio, Math.sqrt(MOST_PIXELS / Math.max(1, width * height))),
    backgroundColor: getComputedStyle(document.body).backgroundColor,
    font: false, // those of the system are there, and no other can be fetched from here
    timeout: 3000,
  })
  // It would compare styles with those of a frame of its own, which is out of its reach here. Without any to compare
  // with, it copies all.
  Object.assign(context, { sandbox: document.createElement('iframe') })
  try {
    return shrink(await domToCanvas(context))
  } finally {
    destroyContext(context)
  }
}

/** Sharp when that is short enough, else as large as there is room for. */
function shrink(drawing: HTMLCanvasElement): string {
  const sharp = drawing.toDataURL('image/png')
  if (sharp.length <= MOST_CHARACTERS) return sharp
  let [picture, size] = [drawing.toDataURL('image/jpeg', 0.85), 1]
  while (picture.length > MOST_CHARACTERS) {
    size /= 1.5
    const smaller = document.createElement('canvas')
    smaller.width = Math.max(1, drawing.width * size)
    smaller.height = Math.max(1, drawing.height * size)
    smaller.getContext('2d')!.drawImage(drawing, 0, 0, smaller.width, smaller.height)
    picture = smaller.toDataURL('image/jpeg', 0.85)
  }
  return picture
}
