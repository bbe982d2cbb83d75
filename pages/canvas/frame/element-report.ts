/** How a picked element is described to the agent that is asked to change it. */
import type { CanvasBootRecord } from '../protocol/canvas-protocol'
import { findSource } from './jsx-dev-runtime'

const LONGEST_PATH = 2048
const LONGEST_TEXT = 500
const LONGEST_ANCESTOR = 100
const LONGEST_CLASSES = 200
const MOST_ANCESTORS = 8

const tagOf = (element: Element): string => element.localName.toLowerCase()
const classesOf = (element: Element): string => (element.getAttribute('class') ?? '').trim()

function stepTo(element: Element): string {
  if (element.id) return `${tagOf(element)}#${CSS.escape(element.id)}`
  const alike = [...(element.parentElement?.children ?? [])].filter(
    (one) => one.localName === element.localName,
  )
  return alike.length > 1 ? `${tagOf(element)}:nth-of-type(${alike.indexOf(element) + 1})` : tagOf(element)
}

/** The elements around it, the innermost first. */
function* ancestorsOf(element: Element): Generator<Element> {
  for (let one = element.parentElement; one && one !== document.documentElement; one = one.parentElement)
    yield one
}

/** Leads to the element from the page's body, or from as far up as there is room for. */
function pathOf(element: Element): string {
  let path = stepTo(element)
  for (const ancestor of ancestorsOf(element)) {
    const longer = `${stepTo(ancestor)} > ${path}`
    if (longer.length > LONGEST_PATH) break
    path = longer
  }
  return path.slice(-LONGEST_PATH)
}

export function describeElement(element: Element, { artifact }: CanvasBootRecord) {
  const text = element instanceof HTMLElement ? element.innerText : element.textContent
  const classes = classesOf(element).slice(0, LONGEST_CLASSES)
  return {
    canvasId: artifact.id,
    version: artifact.version,
    tag: tagOf(element),
    path: pathOf(element),
    text: (text ?? '').replaceAll(/\s+/g, ' ').trim().slice(0, LONGEST_TEXT),
    ancestors: [...ancestorsOf(element)]
      .slice(0, MOST_ANCESTORS)
      .map((one) =>
        [tagOf(one), ...classesOf(one).split(/\s+/)].filter(Boolean).join('.').slice(0, LONGEST_ANCESTOR),
      ),
    ...findSource(element),
    ...(classes && { classes }),
  }
}
