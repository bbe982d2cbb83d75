/**
 * A call as plain elements, for a document in which no components run: the picture-in-picture window of a browser, or
 * the desktop's mini window. It knows no connection, only values and what to call back.
 */
import type { BackgroundSelection } from '@host/bridge-records'
import { backgroundPresetGroups } from '../backgrounds/background-presets'
import { backgroundSelectionKey } from '../backgrounds/background-selection'
import { speakerLabel } from '../room/caption-lines'
import { JAM_REACTIONS, type JamReactionEmoji } from '../room/reaction-rules'
import { element, icon, setLabel } from './pip-element'
import { type PipParticipant, updatePipGrid } from './pip-grid'
import type { PipIcon } from './pip-icons'
import styles from './pip.css?inline'

/**
 * What the buttons call. The last two are optional, and the corner button for each is built only
 * if its handler is given.
 */
export interface PipDomHandlers {
  onToggleMic: () => void
  onToggleCamera: () => void
  onToggleShare: () => void
  onToggleCaptions: () => void
  onSendReaction: (emoji: JamReactionEmoji) => void
  onSetBgSelection: (selection: BackgroundSelection) => void
  onUploadBgImage: (file: File) => void
  onLeave: () => void
  onRestore?: () => void
  onDismiss?: () => void
}

/**
 * What both the first build and every later update need to know, so that updatePipDom can serve
 * for both.
 */
interface PipControls {
  isMicMuted: boolean
  isCameraMuted: boolean
  isScreenSharing: boolean
  isReconnecting: boolean
  captionsEnabled: boolean
  bgSelection: BackgroundSelection
  participantsForGrid: readonly PipParticipant[]
}

/**
 * The extra fields are read once, while building. An update doesn't carry them, so own images
 * added later don't appear in a panel that is already built.
 */
interface PipInitialValues extends PipControls {
  bgEffectsSupported: boolean
  bgCustomImages: readonly { id: string; name: string; blob: Blob }[]
  videoKind: 'video' | 'img'
}

export interface PipValues extends PipControls {
  /** The newest last. */
  captionLines: readonly { speaker: string; text: string }[]
}

export interface PipReaction {
  id: string
  emoji: string
  name?: string | undefined
}

/**
 * How a button is to look. It is written to its data-look attribute and has no effect on what the
 * button does.
 */
type Look = 'plain' | 'off' | 'active' | 'leave'

/** Answers the object URLs that it has made, to be revoked when the document goes. */
export function buildPipDocument(
  target: Document,
  handlers: PipDomHandlers,
  values: PipInitialValues,
): string[] {
  // Filled by buildBackgrounds while it makes the thumbnails, and handed to the caller at the end.
  const urls: string[] = []
  // Mic, camera and share pass an empty label here, because updatePipDom names them by their state
  // before the build is over.
  const button = (id: string, name: PipIcon, label: string, onclick: () => void, look: Look = 'plain') => {
    const made = element(target, 'button', { id, type: 'button', className: 'orvel-pip-button', onclick })
    dress(made, name, label, look)
    return made
  }

  // Made before the button that opens it, as the click handler of that button reads whether the
  // menu is hidden.
  const menu = element(target, 'div', {
    id: 'orvel-pip-more-menu',
    className: 'orvel-pip-more-menu',
    hidden: true,
  })
  menu.role = 'menu'
  const more = button('orvel-pip-more', 'more', 'More options', () => showMenu(menu.hidden === true))
  more.ariaHasPopup = 'menu'
  // The one place where the menu opens or closes, so that its visibility, aria-expanded and the
  // look of the button can't drift apart. The button above may refer to it before this line since
  // it calls it only on a click.
  const showMenu = (isOpen: boolean) => {
    menu.hidden = !isOpen
    more.ariaExpanded = String(isOpen)
    more.dataset.look = isOpen ? 'active' : 'plain'
  }
  showMenu(false)
  // Wraps an action so that the menu closes after it. The row for reactions goes without this
  // wrapper: it unfolds the emojis inside the menu, which has to stay open.
  const thenClose = (run: () => void) => () => {
    run()
    showMenu(false)
  }

  // Built even where effects aren't supported. It then stays hidden, as the menu row that would
  // open it is disabled.
  const panel = buildBackgrounds(target, handlers, values, urls)
  const emojis = element(target, 'div', { className: 'orvel-pip-emojis', hidden: true })
  for (const emoji of JAM_REACTIONS) {
    const onclick = thenClose(() => handlers.onSendReaction(emoji))
    emojis.append(element(target, 'button', { type: 'button', title: emoji, onclick }, emoji))
  }
  // The captions row starts without a label, since its text depends on whether captions are on. It
  // gets an id so that updatePipDom can find and fill it.
  menu.append(
    createPipMenuRow(target, 'captions', '', thenClose(handlers.onToggleCaptions), 'orvel-pip-captions-row'),
    createPipMenuRow(target, 'smilePlus', 'Send a reaction', () => {
      emojis.hidden = !emojis.hidden
    }),
    emojis,
    values.bgEffectsSupported
      ? createPipMenuRow(
          target,
          'sparkles',
          'Backgrounds & effects',
          thenClose(() => {
            panel.hidden = false
          }),
        )
      : createPipMenuRow(target, 'sparkles', "Backgrounds and effects aren't supported here"),
  )

  // Holds the layer of reactions from the start; the tiles come in with updatePipGrid. The kind of
  // picture element is noted on the area as data-kind.
  const area = element(
    target,
    'div',
    { id: 'orvel-pip-video-area', className: 'orvel-pip-video-area', dataset: { kind: values.videoKind } },
    element(target, 'div', { id: 'orvel-pip-reactions', className: 'orvel-pip-reactions' }),
  )
  const status = element(target, 'output', { id: 'orvel-pip-status', className: 'orvel-pip-status' })
  const captions = element(target, 'div', { id: 'orvel-pip-captions', className: 'orvel-pip-captions' })
  // Lets a screen reader announce new captions when it is idle, without interrupting what it is
  // saying.
  captions.ariaLive = 'polite'
  const controls = element(
    target,
    'div',
    { id: 'orvel-pip-controls', className: 'orvel-pip-controls' },
    button('orvel-pip-mic', 'mic', '', handlers.onToggleMic),
    button('orvel-pip-camera', 'video', '', handlers.onToggleCamera),
    button('orvel-pip-share', 'monitor', '', handlers.onToggleShare),
    more,
    button('orvel-pip-leave', 'hangUp', 'Leave call', handlers.onLeave, 'leave'),
  )
  const root = element(
    target,
    'div',
    { id: 'orvel-pip-root', className: 'orvel-pip-root' },
    area,
    status,
    captions,
    controls,
    menu,
    panel,
  )
  // Takes the same arguments as `button`, preceded by the side. The button goes into the root
  // instead of the control bar, after all other children.
  const corner = (side: 'left' | 'right', ...given: Parameters<typeof button>) => {
    const made = button(...given)
    made.classList.add('orvel-pip-corner')
    made.style[side] = '8px'
    root.append(made)
  }
  if (handlers.onRestore)
    corner('right', 'orvel-pip-restore', 'enlarge', 'Restore call window', handlers.onRestore)
  if (handlers.onDismiss) corner('left', 'orvel-pip-dismiss', 'close', 'Hide mini window', handlers.onDismiss)

  // Any click outside closes the menu. The button itself has to be excepted: its own handler runs
  // first and opens the menu, then the same click bubbles up to here and would close it at once.
  target.addEventListener('click', ({ target: clicked }) => {
    if (!menu.contains(clicked as Node) && !more.contains(clicked as Node)) showMenu(false)
  })
  // Escape closes menu and panel together, whichever of them is open.
  target.addEventListener('keydown', ({ key }) => {
    if (key !== 'Escape') return
    showMenu(false)
    panel.hidden = true
  })

  target.head.append(element(target, 'style', {}, styles))
  target.body.append(root)
  // Must come after the root is in the body, because the update finds its elements by id in the
  // document. The captions start empty, so the hint shows.
  updatePipDom(target, { ...values, captionLines: [] })
  return urls
}

/**
 * Replaces only the icon inside the button. The element stays, and with it its click handler and
 * the keyboard focus.
 */
function dress(button: HTMLElement, name: PipIcon, label: string, look: Look): void {
  button.replaceChildren(icon(button.ownerDocument, name))
  button.dataset.look = look
  setLabel(button, label)
}

/** Without anything to run it is disabled. */
function createPipMenuRow(target: Document, name: PipIcon, label: string, onclick?: () => void, id = '') {
  // The label stands in a span of its own beside the icon. Disabled follows from the missing
  // handler, so a row can't look usable and do nothing.
  const row = element(
    target,
    'button',
    { type: 'button', className: 'orvel-pip-menu-row', disabled: !onclick, onclick: onclick ?? null },
    icon(target, name),
    element(target, 'span', {}, label),
  )
  // Set only when given, so that rows without one don't carry an empty id attribute.
  if (id) row.id = id
  row.role = 'menuitem'
  return row
}

/**
 * Builds the panel hidden and adds the object URLs of the user's own images to `urls`, which
 * belongs to the caller. Choosing a swatch only calls back; which one is marked as pressed is
 * decided by updatePipDom.
 */
function buildBackgrounds(
  target: Document,
  { onSetBgSelection, onUploadBgImage }: PipDomHandlers,
  { bgEffectsSupported, bgCustomImages }: PipInitialValues,
  urls: string[],
): HTMLElement {
  const body = element(target, 'div', { id: 'orvel-pip-bg-body', className: 'orvel-pip-bg-body' })
  const close = element(
    target,
    'button',
    { type: 'button', className: 'orvel-pip-button' },
    icon(target, 'close'),
  )
  setLabel(close, 'Close')
  const panel = element(
    target,
    'div',
    { id: 'orvel-pip-bg-panel', className: 'orvel-pip-bg-panel', hidden: true },
    element(
      target,
      'div',
      { id: 'orvel-pip-bg-header', className: 'orvel-pip-bg-header' },
      'Backgrounds & effects',
      close,
    ),
    body,
  )
  close.addEventListener('click', () => {
    panel.hidden = true
  })
  // A file input that is never seen: the upload swatch clicks it to open the file dialog.
  const picker = element(target, 'input', { type: 'file', accept: 'image/*', hidden: true })
  picker.addEventListener('change', () => {
    const [file] = picker.files ?? []
    // Emptied so that picking the same file again counts as a change. The file has to be taken out
    // beforehand, as clearing the value clears the list too.
    picker.value = ''
    if (file) onUploadBgImage(file)
  })
  panel.append(picker)
  // Without support the body stays empty, and no object URLs are made that would have to be
  // revoked.
  if (!bgEffectsSupported) return panel

  // The key goes into data-key, where updatePipDom compares it with the key of the current
  // selection. Both have to come from backgroundSelectionKey to match.
  const swatch = (key: string, label: string, content: Node, onclick: () => void) => {
    const made = element(
      target,
      'button',
      { type: 'button', className: 'orvel-pip-swatch', dataset: { key }, onclick },
      content,
    )
    setLabel(made, label)
    return made
  }
  const choice = (selection: BackgroundSelection, label: string, content: Node) =>
    swatch(backgroundSelectionKey(selection), label, content, () => onSetBgSelection(selection))
  const picture = (src: string) => element(target, 'img', { src, alt: '', loading: 'lazy' })
  const blurred = (pixels: number) => {
    const made = element(target, 'span', { className: 'orvel-pip-blur' })
    made.style.filter = `blur(${pixels}px)`
    return made
  }
  const row = (...swatches: Node[]) =>
    element(target, 'div', { className: 'orvel-pip-swatches' }, ...swatches)

  body.append(
    element(target, 'h3', {}, 'Blur and personal'),
    row(
      choice({ kind: 'none' }, 'No effect', icon(target, 'ban')),
      choice({ kind: 'blur', intensity: 'slight' }, 'Slight blur', blurred(2)),
      choice({ kind: 'blur', intensity: 'strong' }, 'Full blur', blurred(6)),
      swatch('__upload__', 'Upload your own', icon(target, 'imagePlus'), () => picker.click()),
    ),
  )
  if (bgCustomImages.length > 0) {
    // An object URL keeps its blob in memory until it is revoked, hence each one is noted down.
    const own = bgCustomImages.map(({ id, name, blob }) => {
      const url = URL.createObjectURL(blob)
      urls.push(url)
      return choice({ kind: 'custom', imageId: id }, name, picture(url))
    })
    body.append(row(...own))
  }
  // The addresses of presets are resolved against the page that runs this code, not against the
  // target document, whose own base address may differ.
  for (const { label, presets } of backgroundPresetGroups)
    body.append(
      element(target, 'h3', {}, label),
      row(
        ...presets.map(({ id, name, url }) =>
          choice({ kind: 'preset', presetId: id }, name, picture(new URL(url, location.href).href)),
        ),
      ),
    )
  return panel
}

/** Brings a call that was built up to date. */
export function updatePipDom(target: Document, values: PipValues): void {
  const { isMicMuted, isCameraMuted, isScreenSharing, captionsEnabled, captionLines, bgSelection } = values
  // A button that isn't in the document is passed over, so the update can run on a document that
  // holds only part of the call.
  const set = (id: string, name: PipIcon, label: string, look: Look) => {
    const button = target.getElementById(id)
    if (button) dress(button, name, label, look)
  }
  // The icon shows the present state, the label what a press would do: a muted mic has the
  // crossed-out icon and says "Unmute".
  if (isMicMuted) set('orvel-pip-mic', 'micOff', 'Unmute', 'off')
  else set('orvel-pip-mic', 'mic', 'Mute', 'plain')
  if (isCameraMuted) set('orvel-pip-camera', 'videoOff', 'Turn on camera', 'off')
  else set('orvel-pip-camera', 'video', 'Turn off camera', 'plain')
  if (isScreenSharing) set('orvel-pip-share', 'monitorUp', 'Stop sharing', 'active')
  else set('orvel-pip-share', 'monitor', 'Share screen', 'plain')
  const status = target.getElementById('orvel-pip-status')
  // An empty text takes the notice away; the element itself stays in place.
  if (status) status.textContent = values.isReconnecting ? 'Reconnecting…' : ''
  target
    .getElementById('orvel-pip-captions-row')
    ?.replaceChildren(
      icon(target, captionsEnabled ? 'captionsOff' : 'captions'),
      element(target, 'span', {}, captionsEnabled ? 'Turn off captions' : 'Turn on captions'),
    )

  const captions = target.getElementById('orvel-pip-captions')
  if (captions) {
    // Hidden captions are still brought up to date, so the lines are there as soon as captions are
    // turned on.
    captions.hidden = !captionsEnabled
    const lines = captionLines.map(({ speaker, text }) =>
      element(target, 'p', {}, `${speakerLabel(speaker)}: ${text}`),
    )
    const hint = element(target, 'p', { className: 'orvel-pip-hint' }, 'What people say shows here.')
    // The hint stands in only while there are no lines, never beside them.
    captions.replaceChildren(...(lines.length > 0 ? lines : [hint]))
    // Follows the newest line at the bottom. It has to come after the replacement, when
    // scrollHeight already counts the new lines.
    captions.scrollTop = captions.scrollHeight
  }
  // Selections are compared as keys because they are objects, and two equal ones needn't be the
  // same object. Every swatch is set, so the one chosen before loses its mark.
  const chosen = backgroundSelectionKey(bgSelection)
  for (const swatch of target.querySelectorAll<HTMLElement>('.orvel-pip-swatch'))
    swatch.ariaPressed = String(swatch.dataset.key === chosen)
  updatePipGrid(target, values.participantsForGrid)
}

/**
 * Compares by id instead of drawing anew, so a burst on screen isn't restarted. With a and b shown
 * and b and c given, a is removed, b is left alone and c is added.
 */
export function updatePipReactions(target: Document, bursts: readonly PipReaction[]): void {
  const layer = target.getElementById('orvel-pip-reactions')
  if (!layer) return
  const shown = new Map([...layer.children].map((burst) => [(burst as HTMLElement).dataset.id, burst]))
  for (const [id, burst] of shown) if (!bursts.some((one) => one.id === id)) burst.remove()
  for (const { id, emoji, name } of bursts) {
    // The map isn't extended in this loop, so the ids within one list have to be unique.
    if (shown.has(id)) continue
    const burst = element(target, 'div', { className: 'orvel-pip-burst', dataset: { id } }, emoji)
    if (name) burst.append(element(target, 'span', {}, name))
    layer.append(burst)
  }
}
