/** What a guest page needs of the user and the system: answers to its dialogs, lists of choices, files, links. */
import type { MenuItem, Rectangle } from '../../runtime'
import type { SuggestedTexts } from '../drawn-overlays'
import type { ChromiumGuestPage } from './guest-page'
import type { GuestPermissions } from './guest-permissions'
import type { Overlays } from '../overlays'
import type { Windows } from '../windows'

/** From then on the user may silence a page that keeps asking. */
const PATIENCE = 2

export interface Attendants {
  windows: Windows
  overlays: Overlays
  openExternal: (url: string) => void
}

export function attendToPage(
  page: ChromiumGuestPage,
  { windows, overlays, openExternal }: Attendants,
  permissions: GuestPermissions,
): void {
  const window = () => windows.showing(page)
  let dialogs = 0
  let isSilenced = false
  let isAsking = false
  let withdraw = () => {}
  page.on('led', () => {
    dialogs = 0
    isSilenced = false
  })

  /** Without a window there is nobody to ask: the page waits until it is seen, or for the agent that uses it. */
  function askUser() {
    const { dialog } = page
    if (!dialog || isAsking) return
    const { type, message, url, defaultPrompt } = dialog
    if (isSilenced) {
      page.answerDialog(type === 'beforeunload')
      return
    }
    const shownIn = window()
    if (!shownIn) return
    const question = type === 'beforeunload' ? leaveQuestion : pageQuestion(type, message, hostOf(url))
    const silence = ++dialogs > PATIENCE ? ['Silence this page'] : []
    const asked = overlays.ask(
      {
        ...question,
        buttons: [...question.buttons, ...silence],
        cancelButton: question.buttons.length - 1,
        fields: type === 'prompt' ? [{ label: '', value: defaultPrompt ?? '' }] : [],
      },
      shownIn,
    )
    isAsking = true
    withdraw = asked.withdraw
    void asked.answered.then(({ button, texts: [text] }) => {
      isAsking = false
      isSilenced = button === question.buttons.length
      // An agent may have answered, and the page have asked again.
      if (page.dialog === dialog) page.answerDialog(button === 0, type === 'prompt' ? text : undefined)
      else askUser()
    })
  }
  page.on('dialog', askUser)
  page.on('shown', askUser)
  page.on('dialog-closed', () => withdraw())

  /** What closes each question for a password. */
  const logins = new Set<() => void>()
  function closeLogins() {
    for (const close of logins) {
      logins.delete(close) // or it would count as the user's answer
      close()
    }
  }
  page.on('did-navigate', closeLogins)
  /** A page could go on asking for ever: whoever turns away is asked no more before they use it again. */
  let isTurnedAway = false
  page.on('used', () => (isTurnedAway = false))
  /** As with dialogs, a site that nobody sees waits. */
  page.on('login', ({ origin, answer }) => {
    const stopWaiting = page.on('shown', ask)
    ask()
    function ask() {
      const shownIn = window()
      if (!shownIn) return
      stopWaiting()
      if (isTurnedAway) {
        answer(null)
        return
      }
      const asked = overlays.ask(loginQuestion(hostOf(origin)), shownIn)
      logins.add(asked.withdraw)
      void asked.answered.then(({ button, texts: [username = '', password = ''] }) => {
        answer(button === 0 ? { username, password } : null)
        if (!logins.delete(asked.withdraw) || button === 0) return
        isTurnedAway = true
        closeLogins()
      })
    }
  })

  /** Where the window shows a field of the page; the pointer's place stands for one in a frame. */
  function seenAt(view: Pick<Rectangle, 'x' | 'y'>, place: Rectangle | null) {
    const zoom = page.getZoomFactor()
    return (
      place && {
        x: view.x + place.x * zoom,
        y: view.y + place.y * zoom,
        width: place.width * zoom,
        height: place.height * zoom,
      }
    )
  }

  page.on('select', async ({ options, index, place }, choose) => {
    const shownIn = window()
    const view = shownIn?.contentView.placeOf(page)
    if (!shownIn || !view) return
    const template = options.map(({ label, enabled }, at): MenuItem => ({
      label,
      enabled,
      checked: at === index,
    }))
    const at = seenAt(view, place)
    const menu = overlays.openMenu(template, shownIn, at?.x, at ? at.y + at.height : undefined)
    // An agent goes on elsewhere in the page, and any list closes then.
    const stopWaiting = page.on('used', menu.withdraw)
    const chosen = await menu.answered
    stopWaiting()
    if (chosen) choose(template.indexOf(chosen))
  })

  const nothing: SuggestedTexts = { options: [], place: null, isClosed: false }
  let suggested = nothing
  let takeSuggestion: (index: number) => void = () => {}
  let marked = -1
  /** With Escape or a choice. The arrows bring them back. */
  let areDismissed = false
  function drawSuggestions() {
    const shownIn = window()
    const view = shownIn?.contentView.placeOf(page)
    const { place } = suggested
    const options = areDismissed ? [] : suggested.options
    if (shownIn && view)
      overlays.suggest({ options, index: marked, place: seenAt(view, place) }, shownIn, takeSuggestion)
  }
  function suggest(texts: SuggestedTexts, take = takeSuggestion) {
    suggested = texts
    takeSuggestion = take
    marked = -1
    areDismissed = texts.isClosed
    drawSuggestions()
  }
  page.on('suggestions', suggest)
  page.on('did-navigate', () => {
    if (suggested.options.length > 0) suggest(nothing)
  })
  // The engine's own list, which nobody sees, would take these keys.
  page.on('before-input-event', (event, { type, key }) => {
    const count = suggested.options.length
    const step = { ArrowDown: 1, ArrowUp: -1 }[key]
    if (type !== 'keyDown' || count === 0) return
    if (step) {
      // Beyond either end lies what was typed.
      if (!areDismissed) marked = ((marked + 1 + step + count + 1) % (count + 1)) - 1
      areDismissed = false
      drawSuggestions()
      event.preventDefault()
    } else if (key === 'Escape') {
      marked = -1
      areDismissed = true
      drawSuggestions()
    } else if ((key === 'Enter' || key === 'Tab') && marked >= 0) {
      takeSuggestion(marked)
      if (key === 'Enter') event.preventDefault()
    }
  })

  page.on('picker', ({ field, place }, pick) => {
    const shownIn = window()
    const view = shownIn?.contentView.placeOf(page)
    if (!shownIn || !view) return
    const close = overlays.openPicker({ field, place: seenAt(view, place) }, shownIn, pick)
    const stopWaiting = page.on('used', () => {
      stopWaiting()
      close()
    })
  })

  page.on('file-chooser', async ({ mode, backendNodeId }, session) => {
    const shownIn = window()
    const files = shownIn ? await overlays.chooseFiles(shownIn, mode === 'selectMultiple') : []
    if (files.length > 0) session.tell('DOM.setFileInputFiles', { files, backendNodeId })
  })

  page.on('external-link', async (url) => {
    const from = page.getURL() // a pop-up may have none
    const requestingOrigin = URL.canParse(from) ? new URL(from).origin : ''
    const request = { permission: 'openExternal', requestingOrigin, mediaTypes: [] }
    if (await permissions.decide(request)) openExternal(url)
  })
}

const leaveQuestion = {
  message: 'Leave site?',
  detail: 'Changes that you made may not be saved.',
  buttons: ['Leave', 'Stay'],
}

const loginQuestion = (host: string) => ({
  message: `Sign in to ${host}`,
  detail: 'The site asks for a name and a password.',
  buttons: ['Sign in', 'Cancel'],
  fields: [
    { label: 'Name', value: '' },
    { label: 'Password', value: '', isSecret: true },
  ],
})

const pageQuestion = (type: string, text: string, host: string) => ({
  message: `${host} says`,
  detail: text,
  buttons: type === 'alert' ? ['OK'] : ['OK', 'Cancel'],
})

const hostOf = (url: string) => (URL.canParse(url) && new URL(url).host) || 'This page'
