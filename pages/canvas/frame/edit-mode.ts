/** Picking an element of the running canvas, to ask an agent for a change of it. */
import type { CanvasBootRecord } from '../protocol/canvas-protocol'
import { pictureOf } from './element-picture'
import { describeElement } from './element-report'
import type { HostLink } from './host-link'
import { createPickMarks } from './pick-marks'

/** What the canvas itself must not hear of while elements are picked. */
const HELD_EVENTS = [
  'pointerdown',
  'pointerup',
  'mousedown',
  'mouseup',
  'click',
  'dblclick',
  'auxclick',
  'contextmenu',
]

/** Frames what is pointed at and picked, until it is ended. */
function startPicking(host: HostLink, boot: CanvasBootRecord) {
  // Aborting this one signal takes off all the listeners below. They listen on capture, so they
  // hear of an event before the canvas's own elements do.
  const ending = new AbortController()
  const listen = { capture: true, signal: ending.signal }
  const marks = createPickMarks({ onAsk: () => host.tell('orvel/notifications/selection-ask', undefined) })
  let picked: Element | null = null

  const pick = (element: Element | null) => {
    picked = element
    marks.choose(element)
  }
  // Null stands for nothing to pick: the root element, the marks themselves, or a target that is
  // no element.
  const elementAt = ({ target }: Event) =>
    target instanceof Element && target !== document.documentElement && !marks.holds(target) ? target : null

  addEventListener('pointermove', (event) => marks.point(elementAt(event)), listen)
  document.documentElement.addEventListener('pointerleave', () => marks.point(null), listen)
  const choose = (element: Element) => {
    pick(element)
    const selection = describeElement(element, boot)
    host.tell('orvel/notifications/selection', { enabled: true, selection })
    // The selection is told at once and the picture follows when it is ready, with the same path
    // to show what it belongs to.
    pictureOf(element).then(
      (image) => {
        // Another element may have been picked meanwhile, or the choice cleared; a late picture is
        // then dropped.
        if (picked === element)
          host.tell('orvel/notifications/selection-image', { path: selection.path, image })
      },
      // The agent can do without one.
      (error) => console.warn('There is no picture of this element', error),
    )
  }
  // One press brings pointerdown, mousedown, pointerup, mouseup and click. All are kept from the
  // canvas, but only the click picks, so a press picks once. Events on the marks pass untouched,
  // so that their own controls work.
  const hold = (event: Event) => {
    if (marks.holds(event.target)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    const element = elementAt(event)
    if (event.type === 'click' && element) choose(element)
  }
  for (const name of HELD_EVENTS) addEventListener(name, hold, listen)
  addEventListener(
    'keydown',
    (event) => {
      // Escape only tells the page. Picking goes on here until the page sends news that edit mode
      // is off.
      if (event.key !== 'Escape') return
      event.stopImmediatePropagation()
      host.tell('orvel/notifications/selection', { enabled: false })
    },
    listen,
  )

  return {
    pick,
    mayAsk: marks.mayAsk,
    end: () => {
      ending.abort()
      marks.remove()
    },
  }
}

/**
 * Picking exists only while edit mode is on. Further news with it on keeps the running one, so
 * listeners and marks aren't doubled; "clear" drops just the chosen element.
 */
export function startEditMode(host: HostLink, boot: CanvasBootRecord): void {
  let picking: ReturnType<typeof startPicking> | undefined
  host.on('orvel/notifications/edit-mode', (news) => {
    if (!news.enabled) {
      picking?.end()
      picking = undefined
      return
    }
    picking ??= startPicking(host, boot)
    if (news.command === 'clear') picking.pick(null)
    picking.mayAsk(news)
  })
}
