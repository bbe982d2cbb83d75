/**
 * Guest pages as a window shows them: the engine cannot put one page into another, so each is a picture that
 * follows its frames, in a layer above the window's page, and takes the user's input.
 */
import type { PageTransport } from '../page-transport'
import type { Rectangle } from '../runtime'
import type { PictureSource } from './picture-server'

/** What the user does in a view. Places are in its own layout pixels. */
export interface ViewInput {
  pointer: {
    type: 'mouseMoved' | 'mousePressed' | 'mouseReleased' | 'mouseWheel'
    x: number
    y: number
    button: 'none' | 'left' | 'middle' | 'right' | 'back' | 'forward'
    buttons: number
    clickCount: number
    modifiers: number
    deltaX: number
    deltaY: number
  }
  key: {
    isDown: boolean
    key: string
    code: string
    keyCode: number
    text: string
    modifiers: number
    location: number
    isRepeat: boolean
  }
  /** An input method's text while it is being written, and once it stands. */
  compose: { text: string; isDone: boolean }
  paste: { text: string; html: string }
  size: { width: number; height: number; scale: number }
}

/** What the user lets go over a view. The files lie in the page, where `CHOSEN_FILES` finds them. */
export interface Dropped {
  x: number
  y: number
  text: string
  files: number
}

/** Null takes the view away; "fill" gives it the whole window. */
export type ViewPlace = Rectangle | 'fill' | null

/** Runs in the page, taken as text: it names nothing outside itself but its arguments and the page's globals. */
export function showGuestViews(page: PageTransport): void {
  interface View {
    host: HTMLElement
    canvas: HTMLCanvasElement
    pictures?: WebSocket
  }
  const views = new Map<unknown, View>()
  /** The last pictures of views that are away, the latest last: without them a view comes back blank for a moment. */
  const lastSeen = new Map<unknown, HTMLCanvasElement>()
  const MOST_SEEN = 4
  const modifiersOf = (event: MouseEvent | KeyboardEvent) =>
    (event.altKey ? 1 : 0) | (event.ctrlKey ? 2 : 0) | (event.metaKey ? 4 : 0) | (event.shiftKey ? 8 : 0)

  function build(id: unknown, source: PictureSource) {
    const host = document.createElement('div')
    host.dataset.guestView = String(id)
    const inside = host.attachShadow({ mode: 'open' })
    inside.innerHTML = `<style>
      :host { all: initial; position: fixed; z-index: 2147483000; overflow: hidden; contain: strict; }
      canvas { display: block; width: 100%; height: 100%; object-fit: cover; object-position: 0 0; }
      :host([data-crashed])::after { content: 'This page has crashed. Load it again to go on.'; position: absolute; inset: 0; display: grid; place-items: center; background: #fff; color: #3f3f46; font: 14px system-ui, sans-serif; }
      textarea { position: absolute; width: 1px; height: 1em; padding: 0; border: 0; opacity: 0; resize: none; pointer-events: none; }
    </style><canvas></canvas><textarea aria-label="Page" autocomplete="off" spellcheck="false"></textarea>`
    const canvas = inside.querySelector('canvas')!
    const before = lastSeen.get(id)
    if (before) {
      Object.assign(canvas, { width: before.width, height: before.height })
      canvas.getContext('2d')?.drawImage(before, 0, 0)
    }
    const field = inside.querySelector('textarea')!
    const tell = <Kind extends keyof ViewInput>(kind: Kind, input: ViewInput[Kind]) =>
      page.send('view:input', [id, kind, input])

    const buttons = ['left', 'middle', 'right', 'back', 'forward'] as const
    const point = (type: ViewInput['pointer']['type'], event: MouseEvent) => {
      const { left, top } = host.getBoundingClientRect()
      const isWheel = event instanceof WheelEvent
      const unit = isWheel && event.deltaMode === 1 ? 40 : 1
      tell('pointer', {
        type,
        x: event.clientX - left,
        y: event.clientY - top,
        button:
          type === 'mouseMoved' || isWheel ? heldButton(event.buttons) : (buttons[event.button] ?? 'none'),
        buttons: event.buttons,
        clickCount: isWheel ? 0 : event.detail,
        modifiers: modifiersOf(event),
        deltaX: isWheel ? event.deltaX * unit : 0,
        deltaY: isWheel ? event.deltaY * unit : 0,
      })
    }
    const heldButton = (held: number) =>
      held & 1 ? 'left' : held & 2 ? 'right' : held & 4 ? 'middle' : 'none'

    // A drag that leaves the view still belongs to it.
    host.addEventListener('pointerdown', (event) => host.setPointerCapture(event.pointerId))
    host.addEventListener('mousedown', (event) => {
      event.preventDefault()
      const { left, top } = host.getBoundingClientRect()
      // Where the window of an input method opens.
      Object.assign(field.style, { left: `${event.clientX - left}px`, top: `${event.clientY - top}px` })
      field.focus({ preventScroll: true })
      point('mousePressed', event)
    })
    host.addEventListener('mouseup', (event) => point('mouseReleased', event))
    host.addEventListener('mousemove', (event) => point('mouseMoved', event))
    host.addEventListener('mouseleave', (event) => point('mouseMoved', event))
    host.addEventListener('contextmenu', (event) => event.preventDefault())
    host.addEventListener(
      'wheel',
      (event) => {
        event.preventDefault()
        point('mouseWheel', event)
      },
      { passive: false },
    )

    host.addEventListener('dragover', (event) => event.preventDefault())
    host.addEventListener('drop', (event) => {
      event.preventDefault()
      const { left, top } = host.getBoundingClientRect()
      const { files, text } = keepDropped(event.dataTransfer)
      const dropped: Dropped = { x: event.clientX - left, y: event.clientY - top, text, files }
      page.send('view:drop', [id, dropped])
    })

    field.addEventListener('compositionupdate', ({ data }) => tell('compose', { text: data, isDone: false }))
    field.addEventListener('compositionend', ({ data }) => {
      tell('compose', { text: data, isDone: true })
      field.value = ''
    })
    field.addEventListener('input', (event) => {
      const { isComposing, inputType, data } = event
      if (isComposing || inputType === 'insertCompositionText') return
      // An emoji picker, dictation or the like: keys have been passed on already.
      if (data) tell('compose', { text: data, isDone: true })
      field.value = ''
    })
    field.addEventListener('paste', (event) => {
      event.preventDefault()
      const { clipboardData } = event
      tell('paste', {
        text: clipboardData?.getData('text/plain') ?? '',
        html: clipboardData?.getData('text/html') ?? '',
      })
    })
    new ResizeObserver(() => {
      const { width, height } = host.getBoundingClientRect()
      tell('size', { width, height, scale: devicePixelRatio })
    }).observe(host)
    const view: View = { host, canvas }
    views.set(id, view)
    follow(view, source)
    return view
  }

  function keepDropped(dropped: DataTransfer | null) {
    document.querySelector('input[data-system-overlay="files"]')?.remove()
    const input = document.createElement('input')
    Object.assign(input, { type: 'file', multiple: true, hidden: true, files: dropped?.files })
    input.dataset.systemOverlay = 'files'
    document.documentElement.append(input)
    return { files: input.files?.length ?? 0, text: dropped?.getData('text/plain') ?? '' }
  }

  /** Before the window's page hears of the key, which is not meant for it. */
  function passKey(event: KeyboardEvent) {
    const id = event.target instanceof HTMLElement ? event.target.dataset.guestView : undefined
    if (id === undefined) return
    event.stopImmediatePropagation()
    const { key, code, keyCode, location, repeat } = event
    const isComposed = event.isComposing || key === 'Dead' || key === 'Process' || keyCode === 229
    const isCommand = (event.ctrlKey || event.metaKey) && !event.getModifierState('AltGraph')
    // The clipboard is only told to whoever lets the key paste.
    if (isComposed || (isCommand && key.toLowerCase() === 'v')) return
    event.preventDefault()
    const text = key === 'Enter' ? '\r' : /^.$/u.test(key) && !isCommand ? key : ''
    const input: ViewInput['key'] = {
      isDown: event.type === 'keydown',
      key,
      code,
      keyCode,
      text,
      modifiers: modifiersOf(event),
      location,
      isRepeat: repeat,
    }
    page.send('view:input', [Number(id), 'key', input])
  }
  addEventListener('keydown', passKey, true)
  addEventListener('keyup', passKey, true)

  page.on('view:place', (id, given, order, source, hasCrashed) => {
    const place = given as ViewPlace
    if (!place) {
      const view = views.get(id)
      if (!view) return
      views.delete(id)
      view.host.remove()
      view.pictures?.close()
      lastSeen.delete(id)
      lastSeen.set(id, view.canvas)
      if (lastSeen.size > MOST_SEEN) lastSeen.delete([...lastSeen.keys()][0])
      return
    }
    const { host } = views.get(id) ?? build(id, source as PictureSource)
    const { x, y, width, height } = place === 'fill' ? { x: 0, y: 0, width: 0, height: 0 } : place
    Object.assign(host.style, {
      left: `${x}px`,
      top: `${y}px`,
      width: place === 'fill' ? '100%' : `${width}px`,
      height: place === 'fill' ? '100%' : `${height}px`,
      zIndex: String(2147483000 + Number(order)),
    })
    host.toggleAttribute('data-crashed', hasCrashed === true)
    if (!host.isConnected) hang(host)
  })

  /** Beside the body, which belongs to the page. A document that has just begun has no element yet. */
  function hang(host: HTMLElement) {
    if (document.documentElement) document.documentElement.append(host)
    else
      new MutationObserver((_, observer) => {
        observer.disconnect()
        hang(host)
      }).observe(document, { childList: true })
  }

  function follow(view: View, source: PictureSource) {
    const { canvas } = view
    const pictures = new WebSocket(source.url, source.secret)
    view.pictures = pictures
    let [last, drawn] = [0, 0]
    pictures.addEventListener('message', async ({ data }) => {
      pictures.send('') // asks for the next one
      const turn = ++last
      const picture = await createImageBitmap(data)
      if (turn < drawn) return // a newer one was ready sooner
      drawn = turn
      if (canvas.width !== picture.width || canvas.height !== picture.height)
        Object.assign(canvas, { width: picture.width, height: picture.height })
      canvas.getContext('2d')?.drawImage(picture, 0, 0)
      picture.close()
    })
    pictures.addEventListener('close', () => {
      if ([...views.values()].includes(view)) setTimeout(follow, 500, view, source)
    })
  }

  page.on('view:cursor', (id, cursor) => {
    const view = views.get(id)
    if (view) view.host.style.cursor = String(cursor)
  })
  page.on('view:paste', async (id) => {
    const text = await navigator.clipboard.readText().catch(() => '')
    page.send('view:input', [id, 'paste', { text, html: '' }])
  })
  page.on('window:title', (title) => (document.title = String(title)))
  page.on('view:copied', (text) => {
    navigator.clipboard.writeText(String(text)).catch(() => {}) // the user has gone elsewhere meanwhile
  })
}
