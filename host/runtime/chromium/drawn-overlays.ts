/**
 * Menus and questions that a desktop system would draw: here the window's page does, above everything else. The
 * functions run in the page, taken as text: each names nothing outside itself but its arguments and the page's
 * globals.
 */
import type { PageTransport } from '../page-transport'
import type { Rectangle } from '../runtime'

/** The files of the newest choice, to a script of the page. */
export const CHOSEN_FILES = `document.querySelector('input[data-system-overlay="files"]').files`

export interface DrawnItem {
  label: string
  isSeparator: boolean
  isEnabled: boolean
  isChecked: boolean
}

export interface DrawnQuestion {
  title: string
  message: string
  detail: string
  buttons: string[]
  defaultButton: number
  /** The answer of whoever turns away. */
  cancelButton: number
  fields: DrawnField[]
}

interface DrawnField {
  /** None where the question says it all. */
  label: string
  /** What stands in it at first. */
  value: string
  isSecret?: boolean
}

/** A field for a date, a time or a colour. */
export interface DrawnPicker {
  /** What makes it, the type first. */
  field: Record<'type' | 'min' | 'max' | 'step' | 'value', string>
  /** At the pointer when nobody knows where it lies. */
  place: Rectangle | null
}

/** What a page suggests for a text field. */
export interface SuggestedTexts {
  /** None when the list closes. */
  options: { value: string; note: string }[]
  /** Of the field; as with a picker. */
  place: Rectangle | null
  /** They show once an arrow key asks for them. */
  isClosed: boolean
}

/** The keyboard stays with the page: each change is drawn anew. */
export interface DrawnSuggestions extends Omit<SuggestedTexts, 'isClosed'> {
  /** Of the one that Enter takes; -1 for none. */
  index: number
}

/** As a field tells them: each value that is tried, and the end of the choice. */
export type PickerEvent = 'input' | 'change'

export function drawOverlays(page: PageTransport): void {
  const pointer = { x: 0, y: 0 }
  for (const name of ['mousemove', 'mousedown'] as const)
    addEventListener(name, (event) => Object.assign(pointer, { x: event.clientX, y: event.clientY }), true)

  const open = new Map<unknown, { close(): void }>()

  /** An element of its own beside the body, above everything else once it is shown. */
  function addLayer<Name extends 'dialog' | 'div'>(name: Name, className: string, label: string) {
    const host = document.createElement('div')
    host.dataset.systemOverlay = className
    const inside = host.attachShadow({ mode: 'open' })
    const isDark = document.documentElement.classList.contains('dark')
    inside.innerHTML = `<style>
      :host {
        all: initial; color-scheme: ${isDark ? 'dark' : 'light'}; font: 13.5px/20px var(--font-sans, system-ui, sans-serif);
        --raised: var(--surface-raised, light-dark(#fff, #1c1c1f)); --ink: var(--foreground, light-dark(#18181b, #fafafa));
        --quiet: var(--muted-foreground, light-dark(#52525b, #a1a1aa)); --line: var(--border-strong, light-dark(#d4d4d8, #52525b));
        --lit: var(--hover, light-dark(#f4f4f5, #2a2a2e)); --main: var(--primary, #4f46e5); --on-main: var(--primary-foreground, #fff);
      }
      dialog, [popover] { padding: 0; border: 0; border-radius: 8px; background: var(--raised); color: var(--ink); box-shadow: var(--shadow-overlay, 0 8px 30px rgb(0 0 0 / 0.3)); }
      dialog:focus { outline: 0; }
      button, input { font: inherit; color: inherit; }
      .menu { position: fixed; margin: 0; padding: 4px; min-width: 176px; max-width: 420px; max-height: calc(100vh - 8px); overflow-y: auto; box-sizing: border-box; }
      .menu::backdrop { background: none; }
      .menu button { display: block; width: 100%; padding: 4px 8px; overflow: hidden; border: 0; border-radius: 6px; background: none; text-align: start; text-overflow: ellipsis; white-space: nowrap; }
      .menu:has([aria-checked]) button { padding-left: 28px; }
      .menu :is(button:focus, [role='option']:hover, [aria-selected='true']) { outline: 0; background: var(--lit); }
      .menu button:disabled { opacity: 0.5; }
      .menu [aria-checked='true']::before { content: '✓'; position: absolute; margin-left: -20px; }
      .menu small { margin-left: 10px; color: var(--quiet); }
      .menu hr { margin: 4px 0; border: 0; border-top: 1px solid var(--line); }
      .question { width: min(400px, 90vw); padding: 20px; border-radius: 12px; box-sizing: border-box; }
      .question::backdrop { background: rgb(0 0 0 / 0.32); }
      .question h2 { margin: 0; font-size: 15px; line-height: 24px; font-weight: 600; overflow-wrap: anywhere; }
      .question p { max-height: 40vh; margin: 4px 0 0; overflow: auto; color: var(--quiet); overflow-wrap: anywhere; white-space: pre-wrap; }
      .question label { display: block; margin-top: 16px; }
      .question input { width: 100%; height: 32px; margin-top: 6px; padding: 0 10px; box-sizing: border-box; border: 1px solid var(--border-control, var(--line)); border-radius: 8px; background: none; }
      .question footer { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 8px; margin-top: 20px; }
      .question button { min-height: 28px; padding: 3px 14px; border: 1px solid var(--line); border-radius: 8px; background: none; font-size: 13px; font-weight: 500; }
      .question button.default { border-color: transparent; background: var(--main); color: var(--on-main); }
      .question :focus-visible { outline: 2px solid var(--main); outline-offset: 2px; }
    </style>`
    const layer = document.createElement(name)
    Object.assign(layer, { className, ariaLabel: label })
    inside.append(layer)
    document.documentElement.append(host)
    // The window's page hears nothing of what happens in here.
    for (const name of ['keydown', 'keyup', 'pointerdown', 'mousedown', 'click'])
      host.addEventListener(name, (event) => event.stopPropagation())
    return { host, layer }
  }

  /** It takes the focus and gives it back. */
  function openDialog(id: unknown, className: string, label: string) {
    const { host, layer } = addLayer('dialog', className, label)
    open.set(id, layer)
    layer.addEventListener('close', () => {
      open.delete(id)
      host.remove()
    })
    return layer
  }

  const within = (start: number, length: number, room: number) =>
    Math.max(4, Math.min(start, room - length - 4))

  page.on('overlay:menu', (id, given, x, y) => {
    const dialog = openDialog(id, 'menu', 'Menu')
    dialog.role = 'menu'
    let choice: number | null = null
    for (const [index, item] of (given as DrawnItem[]).entries()) {
      if (item.isSeparator) {
        dialog.append(document.createElement('hr'))
        continue
      }
      const button = document.createElement('button')
      button.textContent = item.label
      button.role = item.isChecked ? 'menuitemcheckbox' : 'menuitem'
      if (item.isChecked) button.ariaChecked = 'true'
      button.disabled = !item.isEnabled
      button.addEventListener('mousemove', () => button.focus())
      button.addEventListener('click', () => {
        choice = index
        dialog.close()
      })
      dialog.append(button)
    }
    const typed = { text: '', at: 0 }
    /** The next item that begins with what is typed; one letter again goes on to the next such item. */
    const typedItem = (buttons: HTMLButtonElement[], at: number, event: KeyboardEvent) => {
      typed.text = event.timeStamp - typed.at < 1000 ? typed.text + event.key : event.key
      typed.at = event.timeStamp
      const [first = ''] = typed.text
      const isRepeated = typed.text === first.repeat(typed.text.length)
      const start = (isRepeated ? first : typed.text).toLowerCase()
      const from = Math.max(0, isRepeated ? at + 1 : at)
      const order = [...buttons.slice(from), ...buttons.slice(0, from)]
      const found = order.find(({ textContent }) => textContent.trim().toLowerCase().startsWith(start))
      return found && buttons.indexOf(found)
    }
    dialog.addEventListener('keydown', (event) => {
      const buttons = [...dialog.querySelectorAll('button')].filter(({ disabled }) => !disabled)
      const focused = (dialog.getRootNode() as ShadowRoot).activeElement
      const at = buttons.findIndex((button) => button === focused)
      const isLetter = /^[^ ]$/u.test(event.key) && !event.ctrlKey && !event.metaKey
      const next = isLetter
        ? typedItem(buttons, at, event)
        : { ArrowDown: at + 1, ArrowUp: at < 0 ? -1 : at - 1, Home: 0, End: -1 }[event.key]
      if (next === undefined) return
      event.preventDefault()
      buttons.at(next % buttons.length)?.focus()
    })
    dialog.addEventListener('mousedown', (event) => {
      if (event.target === dialog) dialog.close()
    })
    dialog.addEventListener('close', () => page.send('overlay:closed', [id, choice]))
    dialog.tabIndex = -1
    dialog.showModal()
    dialog.focus()
    const { width, height } = dialog.getBoundingClientRect()
    dialog.style.left = `${within(typeof x === 'number' ? x : pointer.x, width, innerWidth)}px`
    dialog.style.top = `${within(typeof y === 'number' ? y : pointer.y, height, innerHeight)}px`
    dialog.querySelector<HTMLElement>('[aria-checked="true"]')?.focus()
  })

  let suggestions: { id: unknown; host: HTMLElement } | null = null
  // The page that suggests hears nothing of what happens beside it.
  const turnAway = ({ target }: Event) => {
    if (suggestions && target !== suggestions.host) page.send('overlay:suggested', [suggestions.id, -1])
  }
  addEventListener('mousedown', turnAway, true)
  page.on('overlay:suggestions', (id, given) => {
    suggestions?.host.remove()
    suggestions = null
    const { options, index, place } = given as DrawnSuggestions
    if (options.length === 0) return
    const { host, layer: list } = addLayer('div', 'menu', 'Suggestions')
    suggestions = { id, host }
    list.role = 'listbox'
    list.popover = 'manual'
    for (const [at, { value, note }] of options.entries()) {
      const button = document.createElement('button')
      button.role = 'option'
      button.ariaSelected = String(at === index)
      button.textContent = value
      if (note) button.append(Object.assign(document.createElement('small'), { textContent: note }))
      // The focus stays where somebody writes.
      button.addEventListener('mousedown', (event) => event.preventDefault())
      button.addEventListener('click', () => page.send('overlay:suggested', [id, at]))
      list.append(button)
    }
    list.showPopover()
    const field = place ?? { ...pointer, width: 0, height: 0 }
    list.style.minWidth = `${Math.min(field.width, 420)}px`
    const { width, height } = list.getBoundingClientRect()
    const below = field.y + field.height
    const hasRoom = below + height < innerHeight || field.y < height
    list.style.left = `${within(field.x, width, innerWidth)}px`
    list.style.top = `${within(hasRoom ? below : field.y - height, height, innerHeight)}px`
    list.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: 'nearest' })
  })

  page.on('overlay:files', (id, isMultiple) => {
    document.querySelector('input[data-system-overlay="files"]')?.remove()
    const input = document.createElement('input')
    Object.assign(input, { type: 'file', multiple: isMultiple === true, hidden: true })
    input.dataset.systemOverlay = 'files'
    document.documentElement.append(input)
    input.addEventListener('change', () => page.send('overlay:closed', [id, input.files?.length ?? 0]))
    input.addEventListener('cancel', () => page.send('overlay:closed', [id, 0]))
    input.click()
  })

  /** The engine's own, which opens at a field that is not seen. */
  page.on('overlay:picker', (id, given) => {
    const { field, place } = given as DrawnPicker
    const input = Object.assign(document.createElement('input'), field)
    const { x, y, width, height } = place ?? { ...pointer, width: 0, height: 0 }
    input.dataset.systemOverlay = 'picker'
    input.style.cssText = `position: fixed; left: ${x}px; top: ${y}px; width: ${width}px; height: ${height}px; box-sizing: border-box; opacity: 0; pointer-events: none; color-scheme: ${document.documentElement.classList.contains('dark') ? 'dark' : 'light'}`
    for (const name of ['input', 'change'])
      input.addEventListener(name, () => page.send('overlay:picked', [id, name, input.value]))
    document.documentElement.append(input)
    open.set(id, {
      close() {
        open.delete(id)
        input.remove()
      },
    })
    input.getBoundingClientRect() // or the picker opens before the field has found its place
    try {
      input.showPicker()
    } catch {
      // An agent has pressed the field, and no user: it needs no picker.
    }
  })

  page.on('overlay:question', (id, given) => {
    const { title, message, detail, buttons, defaultButton, cancelButton, fields } = given as DrawnQuestion
    const dialog = openDialog(id, 'question', title || message)
    dialog.role = 'alertdialog'
    let answer = cancelButton
    const add = <Name extends keyof HTMLElementTagNameMap>(
      name: Name,
      text: string,
      to: HTMLElement = dialog,
    ) => {
      const element = document.createElement(name)
      element.textContent = text
      to.append(element)
      return element
    }
    if (message) add('h2', message)
    if (detail) add('p', detail)
    const inputs = fields.map(({ label, value, isSecret }) => {
      const type = isSecret ? 'password' : 'text'
      return Object.assign(add('input', '', add('label', label)), { type, value })
    })
    const press = (button: number) => {
      answer = button
      dialog.close()
    }
    const footer = add('footer', '')
    const drawn = buttons.map((label, index) => {
      const button = add('button', label, footer)
      button.classList.toggle('default', index === defaultButton)
      button.addEventListener('click', () => press(index))
      return button
    })
    const onward = drawn[defaultButton]
    // Last, as in every dialog of the pages.
    if (onward) footer.append(onward)
    for (const input of inputs)
      input.addEventListener('keydown', (event) => {
        if (event.key === 'Enter') press(defaultButton)
      })
    dialog.addEventListener('close', () => {
      page.send('overlay:closed', [id, answer, ...inputs.map(({ value }) => value)])
    })
    dialog.showModal()
    if (inputs[0]) inputs[0].select()
    else onward?.focus()
  })
  // Answered elsewhere.
  page.on('overlay:withdraw', (id) => open.get(id)?.close())
}
