/** Picking an element of the running canvas, to ask an agent for a change of it. */
import type { CanvasBootRecord, HostNews } from '../protocol/canvas-protocol'
import { pictureOf } from './element-picture'
import { describeElement } from './element-report'
import type { HostLink } from './host-link'
import { createPickMarks } from './pick-marks'

type EditNews = HostNews['orvel/notifications/edit-mode']

/** What the canvas itself must not hear of while elements are picked. */
const HELD_EVENTS = [
  'pointerdown',
  'pointerup',
  'mousedown',
  'mouseup',
  'dblclick',
  'auxclick',
  'contextmenu',
]

export function startEditMode(host: HostLink, boot: CanvasBootRecord): void {
  let end: (() => void) | undefined
  let isCleared = () => {}
  let mayAsk: (news: EditNews) => void = () => {}

  const begin = () => {
    const ending = new AbortController()
    const listen = { capture: true, signal: ending.signal }
    const marks = createPickMarks({ onAsk: () => host.tell('orvel/notifications/selection-ask', undefined) })
    let picked: Element | null = null

    const pick = (element: Element | null) => {
      picked = element
      marks.choose(element)
    }
    const elementAt = ({ target }: Event) =>
      target instanceof Element && target !== document.documentElement && !marks.holds(target) ? target : null

    addEventListener('pointermove', (event) => marks.point(elementAt(event)), listen)
    document.documentElement.addEventListener('pointerleave', () => marks.point(null), listen)
    for (const name of HELD_EVENTS)
      addEventListener(
        name,
        (event) => {
          if (marks.holds(event.target)) return
          event.preventDefault()
          event.stopImmediatePropagation()
        },
        listen,
      )
    addEventListener(
      'click',
      (event) => {
        if (marks.holds(event.target)) return
        event.preventDefault()
        event.stopImmediatePropagation()
        const element = elementAt(event)
        if (!element) return
        pick(element)
        const selection = describeElement(element, boot)
        host.tell('orvel/notifications/selection', { enabled: true, selection })
        pictureOf(element).then(
          (image) => {
            if (picked === element)
              host.tell('orvel/notifications/selection-image', { path: selection.path, image })
          },
          // The agent can do without one.
          (error) => console.warn('There is no picture of this element', error),
        )
      },
      listen,
    )
    addEventListener(
      'keydown',
      (event) => {
        if (event.key !== 'Escape') return
        event.stopImmediatePropagation()
        host.tell('orvel/notifications/selection', { enabled: false })
      },
      listen,
    )

    isCleared = () => pick(null)
    mayAsk = marks.mayAsk
    end = () => {
      ending.abort()
      marks.remove()
      end = undefined
    }
  }

  host.on('orvel/notifications/edit-mode', (news) => {
    if (!news.enabled) {
      end?.()
      return
    }
    if (!end) begin()
    if (news.command === 'clear') isCleared()
    mayAsk(news)
  })
}
