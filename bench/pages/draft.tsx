/** One long draft in the composer's field or as bare paragraphs, for measuring. */
import '@/chat/composer/composer-editor.css'
import { ComposerField } from '@/chat/composer/composer-field'

const root = document.getElementById('root')!
root.style.cssText = 'width: 700px; font: 15px/22px sans-serif'

/**
 * The sentence has 30 characters, so 14 of them make 420, cut to 399. Fifty such lines and the 49
 * breaks between them come to 19,999 characters.
 */
const LINES = Array.from({ length: 50 }, () => 'Some words of a long message. '.repeat(14).slice(0, 399))

const nothing = () => {}
const lookups = { orgUsers: [], skills: [], connections: [], channels: [], getLogo: () => undefined }

/**
 * Each call starts from a new element, so nothing of the last draft is left in the page.
 */
const draftBench = {
  /** Opens the draft, with the caret at its end. */
  open(isBare: boolean): void {
    const element = document.createElement('div')
    element.className = 'composer-editor'
    element.contentEditable = 'true'
    root.replaceChildren(element)
    if (isBare) {
      // `appendChild` returns the new paragraph, which then gets the line as its text.
      for (const line of LINES) element.appendChild(document.createElement('p')).textContent = line
    } else {
      const field = new ComposerField(element, () => ({ lookups, onEdit: nothing, onPasteFiles: nothing }))
      field.load(LINES.join('\n'))
    }
    element.focus()
    // Selecting everything and collapsing to the end sets the caret the same way for both kinds of
    // draft.
    document.getSelection()!.selectAllChildren(element)
    document.getSelection()!.collapseToEnd()
  },
}

declare global {
  interface Window {
    draftBench: typeof draftBench
  }
}
window.draftBench = draftBench
