/** A picture of an element, small enough to go along with a message. */
import { createContext, destroyContext, domToCanvas } from 'modern-screenshot'

const MOST_CHARACTERS = 600_000
const MOST_PIXELS = 1_500_000

export async function pictureOf(element: Element): Promise<string> {
  const { width, height } = element.getBoundingClientRect()
  const scale = Math.min(devicePixelRatio, Math.sqrt(MOST_PIXELS / Math.max(1, width * height)))
  const around = drawingAround(element)
  return shrink(
    cut(await (around ? drawn(around, scale) : copied(element, scale)), element, around ?? element),
  )
}

/** Its parts share what they refer to, and their places. */
function drawingAround(element: Element): SVGSVGElement | null {
  let around = element
  while (around instanceof SVGElement && around.ownerSVGElement) around = around.ownerSVGElement
  return around instanceof SVGSVGElement ? around : null
}

/** With the styles that it has here, wherever they come from. */
async function drawn(drawing: SVGSVGElement, scale: number): Promise<HTMLCanvasElement> {
  const copy = drawing.cloneNode(true) as SVGSVGElement
  const parts = (root: Element) => [root, ...root.querySelectorAll('*')]
  const copies = parts(copy)
  for (const [at, part] of parts(drawing).entries()) {
    const styles = getComputedStyle(part)
    const text = [...styles].map((name) => `${name}: ${styles.getPropertyValue(name)}`).join('; ')
    copies[at]!.setAttribute('style', text)
  }
  const { width, height } = drawing.getBoundingClientRect()
  Object.assign(copy.style, { margin: '0', width: `${width}px`, height: `${height}px` })
  copy.setAttribute('width', String(width))
  copy.setAttribute('height', String(height))
  const image = new Image()
  image.src = `data:image/svg+xml,${encodeURIComponent(new XMLSerializer().serializeToString(copy))}`
  await image.decode()
  const canvas = document.createElement('canvas')
  canvas.width = Math.ceil(width * scale)
  canvas.height = Math.ceil(height * scale)
  canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height)
  return canvas
}

async function copied(element: Element, scale: number): Promise<HTMLCanvasElement> {
  const isInline = getComputedStyle(element).display === 'inline'
  const context = await createContext(element, {
    scale,
    font: false, // those of the system are there, and no other can be fetched from here
    timeout: 3000,
    features: { restoreScrollPosition: true },
    // By itself a word would stand on a line of another font.
    style: { margin: '0', ...(isInline && { display: 'block' }) },
    onCloneEachNode: keepEntered,
  })
  // It would compare styles with those of a frame of its own, which is out of its reach here. Without any to compare
  // with, it copies all.
  Object.assign(context, { sandbox: document.createElement('iframe') })
  try {
    return await domToCanvas(context)
  } finally {
    destroyContext(context)
  }
}

/** What somebody has entered since is no part of the markup. */
function keepEntered(cloned: Node): void {
  if (cloned instanceof HTMLTextAreaElement) cloned.textContent = cloned.getAttribute('value')
  if (cloned instanceof HTMLInputElement) cloned.toggleAttribute('checked', cloned.checked)
  if (cloned instanceof HTMLSelectElement)
    for (const option of cloned.options)
      option.toggleAttribute('selected', option.value === cloned.getAttribute('value'))
}

/** The element alone, on what lies behind it. */
function cut(drawing: HTMLCanvasElement, element: Element, around: Element): HTMLCanvasElement {
  const [place, outer] = [element.getBoundingClientRect(), around.getBoundingClientRect()]
  const scale = drawing.width / outer.width
  const picture = document.createElement('canvas')
  picture.width = Math.max(1, place.width * scale)
  picture.height = Math.max(1, place.height * scale)
  const context = picture.getContext('2d')!
  for (const color of colorsBehind(around)) {
    context.fillStyle = color
    context.fillRect(0, 0, picture.width, picture.height)
  }
  context.drawImage(drawing, (outer.x - place.x) * scale, (outer.y - place.y) * scale)
  return picture
}

/** The lowest first. */
function colorsBehind(element: Element): string[] {
  const sheet = document.createElement('i')
  sheet.style.backgroundColor = 'Canvas' // white, or dark where the page is
  document.documentElement.append(sheet)
  const colors = [getComputedStyle(sheet).backgroundColor]
  sheet.remove()
  for (let one = element.parentElement; one; one = one.parentElement)
    colors.splice(1, 0, getComputedStyle(one).backgroundColor)
  return colors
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
