/** What a guest page needs of the user and the system: answers to its dialogs, lists of choices, files, links. */
import type { MenuItem } from '../runtime'
import type { ChromiumGuestPage } from './guest-page'
import type { GuestPermissions } from './guest-permissions'
import type { GuestsContext } from './guests'

/** From then on the user may silence a page that keeps asking. */
const PATIENCE = 2

/**
 * Call it once for a page: the count, the silence and the open question live in this closure, and
 * a second call would answer each event twice.
 */
export function attendToPage(
  page: ChromiumGuestPage,
  { windows, overlays, openExternal }: GuestsContext,
  permissions: GuestPermissions,
): void {
  // Looked up anew at each event, because the page may by then show in another window or in none.
  const window = () => windows.showing(page)
  let dialogs = 0
  let isSilenced = false
  let withdraw = () => {}
  page.on('did-navigate', () => {
    dialogs = 0
    isSilenced = false
  })

  page.on('dialog', ({ type, message, url, defaultPrompt }) => {
    const shownIn = window()
    if (isSilenced) {
      // A silenced page may still be left: the question about leaving gets a yes, any other dialog
      // a no.
      page.answerDialog(type === 'beforeunload')
      return
    }
    // Without a window there is nobody to ask: it waits for the agent that works in the page.
    if (!shownIn) return
    const question = type === 'beforeunload' ? leaveQuestion : pageQuestion(type, message, hostOf(url))
    // The first two dialogs since the last navigation come plain, the third offers silence. That
    // button goes last, so the others keep their places: OK 0, Cancel 1, silence 2.
    const buttons = ++dialogs > PATIENCE ? [...question.buttons, 'Silence this page'] : question.buttons
    const asked = overlays.ask(
      {
        ...question,
        buttons,
        cancelButton: question.buttons.length - 1,
        field: type === 'prompt' ? (defaultPrompt ?? '') : null,
      },
      shownIn,
    )
    withdraw = asked.withdraw
    void asked.answered.then(({ button, text }) => {
      // The index just past the question's own buttons is the silencing one. As it is not 0, it
      // also turns down the dialog at hand.
      isSilenced = button === question.buttons.length
      // The dialog may have closed while the question was open, and then there is nothing left to
      // answer.
      if (page.dialog) page.answerDialog(button === 0, type === 'prompt' ? text : undefined)
    })
  })
  page.on('dialog-closed', () => withdraw())

  page.on('select', async ({ options, index, x, y }) => {
    const shownIn = window()
    const place = shownIn && shownIn.contentView.placeOf(page)
    if (!shownIn || !place) return
    const template = options.map(({ label, enabled }, at): MenuItem => ({
      label,
      enabled,
      checked: at === index,
    }))
    // The page gives the place in its own zoomed pixels: at zoom 1.5, an x of 40 in a page placed
    // at 100 opens the menu at 160.
    const zoom = page.getZoomFactor()
    const chosen = await overlays.openMenu(template, shownIn, place.x + x * zoom, place.y + y * zoom)
    // Found by identity, so options with equal labels stay apart; the menu has to hand back the
    // very item it was given.
    if (chosen) page.useTools('choose', template.indexOf(chosen)).catch(() => {}) // the page went on without it
  })

  page.on('file-chooser', async ({ mode, backendNodeId }, session) => {
    const shownIn = window()
    const files = shownIn ? await overlays.chooseFiles(shownIn, mode === 'selectMultiple') : []
    if (files.length > 0) session.tell('DOM.setFileInputFiles', { files, backendNodeId })
  })

  page.on('external-link', async (url) => {
    // The permission is asked for the page that holds the link, not for the link's target.
    const request = {
      permission: 'openExternal',
      requestingOrigin: new URL(page.getURL()).origin,
      mediaTypes: [],
    }
    if (await permissions.decide(request)) openExternal(url)
  })
}

const leaveQuestion = {
  message: 'Leave site?',
  detail: 'Changes that you made may not be saved.',
  buttons: ['Leave', 'Stay'],
}

const pageQuestion = (type: string, text: string, host: string) => ({
  message: `${host} says`,
  detail: text,
  buttons: type === 'alert' ? ['OK'] : ['OK', 'Cancel'],
})

/**
 * An address such as `about:blank` parses but has an empty host, so it too gets the general words.
 */
const hostOf = (url: string) => (URL.canParse(url) && new URL(url).host) || 'This page'
