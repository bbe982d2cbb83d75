/** The frames around the elements that are pointed at and picked, apart from the canvas's own styles. */

const STYLE = `
  :host { all: initial; }
  div { position: fixed; z-index: 2147483647; pointer-events: none; box-sizing: border-box; border-radius: 3px; }
  .pointed { border: 1px dashed var(--primary); }
  .picked { border: 2px solid var(--primary); }
  button {
    position: fixed; z-index: 2147483647; height: 28px; padding: 0 12px; border: 0; border-radius: 8px;
    background: var(--primary); color: var(--primary-foreground); font: 500 13px/28px var(--font-sans, system-ui);
    box-shadow: 0 2px 8px #0004; cursor: default;
  }
  button:disabled { background: var(--muted); color: var(--muted-foreground); }
  button:focus-visible { outline: 2px solid var(--ring); outline-offset: 2px; }
  [hidden] { display: none; }
`
/**
 * Gap in pixels between an element and its mark on each side: an element 100 wide gets a mark 106
 * wide.
 */
const MARGIN = 3
/**
 * Height to keep free for the button: its own 28 pixels and the gap of 8 to the element.
 */
const BUTTON_ROOM = 36

export function createPickMarks({ onAsk }: { onAsk: () => void }) {
  const host = document.createElement('orvel-pick-marks')
  const root = host.attachShadow({ mode: 'open' })
  const style = document.createElement('style')
  style.textContent = STYLE
  const pointedMark = document.createElement('div')
  pointedMark.className = 'pointed'
  const pickedMark = document.createElement('div')
  pickedMark.className = 'picked'
  const ask = document.createElement('button')
  ask.type = 'button'
  ask.addEventListener('click', onAsk)
  root.append(style, pointedMark, pickedMark, ask)
  document.documentElement.append(host)

  let pointed: Element | null = null
  let picked: Element | null = null
  let drawing = 0

  const frame = (mark: HTMLElement, element: Element | null) => {
    // An element that has left the document hides its mark but isn't forgotten: the mark returns
    // if the element is attached again.
    mark.hidden = !element?.isConnected
    if (mark.hidden) return
    const { left, top, width, height } = element!.getBoundingClientRect()
    Object.assign(mark.style, {
      left: `${left - MARGIN}px`,
      top: `${top - MARGIN}px`,
      width: `${width + 2 * MARGIN}px`,
      height: `${height + 2 * MARGIN}px`,
    })
  }
  /** Again with each picture: the canvas may move at any time. */
  const draw = () => {
    // An element that is both pointed at and picked gets the solid mark alone.
    frame(pointedMark, pointed === picked ? null : pointed)
    frame(pickedMark, picked)
    ask.hidden = pickedMark.hidden
    if (!ask.hidden) {
      const { left, top, bottom } = picked!.getBoundingClientRect()
      // In a window 600 high, a bottom edge at 500 puts the button at 508. With the bottom at 580
      // there is no room below, as 616 exceeds 600, so a top edge at 500 puts it above, at 464.
      const below = bottom + BUTTON_ROOM < innerHeight ? bottom + 8 : Math.max(8, top - BUTTON_ROOM)
      // An element scrolled out below the window still has its button at the lower edge.
      ask.style.top = `${Math.min(below, innerHeight - BUTTON_ROOM)}px`
      // The left margin is applied last, so it wins where the window is narrower than the button.
      ask.style.left = `${Math.max(8, Math.min(left, innerWidth - ask.offsetWidth - 8))}px`
    }
    drawing = requestAnimationFrame(draw)
  }
  draw()

  return {
    point: (element: Element | null) => {
      pointed = element
    },
    choose: (element: Element | null) => {
      picked = element
    },
    // A title given while asking isn't possible shows only as the tooltip; the button's text then
    // stays the usual one.
    mayAsk: ({ canAsk, askTitle = 'Ask agent' }: { canAsk: boolean; askTitle?: string | undefined }) => {
      ask.disabled = !canAsk
      ask.textContent = canAsk ? askTitle : 'Ask agent'
      ask.title = askTitle
    },
    // Listeners outside the shadow root see its host as the target of events from within, so this
    // also covers the button.
    holds: (target: EventTarget | null) => target === host,
    remove: () => {
      cancelAnimationFrame(drawing)
      host.remove()
    },
  }
}
