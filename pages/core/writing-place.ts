/** What takes the keys that are typed. A frame keeps to itself what has the focus in it. */
const EDITORS = 'input, textarea, iframe, [role="textbox"]'

/** What somebody writes in, unless it is closing. */
export function editorInUse(): Element | null {
  const { activeElement } = document
  return activeElement?.matches(EDITORS) && !activeElement.closest('[data-state=closed]')
    ? activeElement
    : null
}

/** Whether somebody writes beside the page, where whatever opens by itself would take the editor away. */
export const isPanelInUse = (): boolean => Boolean(editorInUse()?.closest('aside'))
