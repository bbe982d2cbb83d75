/** What is done in a guest page, by its user or by an agent. */
import { setTimeout as wait } from 'node:timers/promises'

import type { PageInput, PointerInput } from '../../guests'
import type { Commands, SendCommand } from '../connection'
import { keyEvent } from '../key-names'

/** In which a page has to keep up with a drag. */
const DRAG_LIMIT_MS = 5_000
const INPUT_LIMIT_MS = 1_000
const editKeys = { undo: 'z', redo: 'y', cut: 'x', copy: 'c', paste: 'v', selectAll: 'a' } as const
const buttonBits = { none: 0, left: 1, right: 2, middle: 4 }

export class GuestInput {
  #heldButton: keyof typeof buttonBits = 'none'
  #drag: { limit: Promise<void> } | null = null
  /** Settles when the page has taken the newest input. */
  #last: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly send: SendCommand,
    /** Told before each input, and whether it presses a key or a button. */
    private readonly onInput: (isPress: boolean) => void,
    /** The engine counts places in the pixels of the picture. */
    private readonly pixelRatio: () => number,
  ) {}

  /** At once, but in a drag: there the page has to take each step before the next, or it misses the end. */
  dispatch<Method extends keyof Commands>(method: Method, ...params: Commands[Method]['paramsType']): void {
    const [event = {}] = params as [{ type?: string; buttons?: number; x?: number; y?: number }?]
    const { type = '', buttons, x, y } = event
    this.onInput(/pressed|down|char/i.test(type))
    if (type === 'mouseMoved' && buttons)
      this.#drag ??= { limit: wait(DRAG_LIMIT_MS, undefined, { ref: false }) }
    const ratio = this.pixelRatio()
    const placed = x === undefined || y === undefined ? event : { ...event, x: x * ratio, y: y * ratio }
    const sent = [placed] as Commands[Method]['paramsType']
    const send = () => this.send(method, ...sent).catch(() => {}) // the page has gone or moved on
    const drag = this.#drag
    const taken = drag ? this.#last.then(() => Promise.race([send(), drag.limit])) : send()
    this.#last = taken
    void taken.then(() => {
      if (this.#last === taken) this.#drag = null
    })
  }

  /** What comes after an input finds it done, unless the page takes too long. */
  async settled(): Promise<void> {
    await Promise.race([this.#last, wait(INPUT_LIMIT_MS, undefined, { ref: false })])
  }

  act(event: PageInput): void {
    switch (event.type) {
      case 'keyDown':
      case 'keyUp':
        this.dispatch('Input.dispatchKeyEvent', keyEvent(event))
        break
      case 'char':
        this.dispatch('Input.dispatchKeyEvent', { type: 'char', text: event.keyCode })
        break
      case 'mouseWheel':
        this.dispatch('Input.dispatchMouseEvent', event)
        break
      default:
        this.#movePointer(event)
    }
  }

  #movePointer({ type, x, y, button = 'left', clickCount }: PointerInput) {
    const types = { mouseMove: 'mouseMoved', mouseDown: 'mousePressed', mouseUp: 'mouseReleased' } as const
    if (type === 'mouseDown') this.#heldButton = button
    const held = type === 'mouseUp' ? 'none' : this.#heldButton
    if (type === 'mouseUp') this.#heldButton = 'none'
    this.dispatch('Input.dispatchMouseEvent', {
      type: types[type],
      x,
      y,
      button: type === 'mouseMove' ? held : button,
      buttons: buttonBits[held],
      clickCount: type === 'mouseMove' ? 0 : (clickCount ?? 1),
    })
  }

  /** With its keys, which some editors take into their own hands. */
  edit(command: keyof typeof editKeys): void {
    const sign = editKeys[command]
    const key = {
      key: sign,
      code: `Key${sign.toUpperCase()}`,
      windowsVirtualKeyCode: sign.toUpperCase().charCodeAt(0),
      modifiers: process.platform === 'darwin' ? 4 : 2,
    }
    this.dispatch('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key, commands: [command] })
    this.dispatch('Input.dispatchKeyEvent', { type: 'keyUp', ...key })
  }
}
