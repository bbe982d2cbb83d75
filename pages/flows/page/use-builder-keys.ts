import { shortcutLetter } from '@/core/shortcut-letter'
import { useWindowEvent } from '@/core/use-window-event'
import { useFlowBuilderStore } from '../builder/flow-store'
import { deleteStep } from '../diagram/canvas-keys'
import { findNode } from '../graph/read-graph'
import { isTrigger } from '../steps/step-kinds'

const FIELDS = [
  'input, textarea, [contenteditable]:not([contenteditable="false"])',
  '[role="combobox"], [role="listbox"], [role="dialog"], [role="menu"]',
].join()

/** A click on words takes the keyboard from a field, and gives it to nothing else. */
const isNowhere = (focused: Element): boolean =>
  focused === document.body && !document.getSelection()?.anchorNode

/** Takes back what an agent changed, deletes a step, and closes what lies over the flow. Fields keep their own keys. */
function press(event: KeyboardEvent, closePanel: () => void): void {
  const { key, target, defaultPrevented, metaKey, ctrlKey, shiftKey } = event
  const focused = target instanceof Element ? target : document.body
  if (defaultPrevented || focused.closest(FIELDS)) return
  if (key === 'Escape') closePanel()
  const { graph, selectedNodeId, canUndo, undo, readOnly } = useFlowBuilderStore.getState()
  if (readOnly) return
  if ((metaKey || ctrlKey) && !shiftKey && shortcutLetter(event) === 'z' && canUndo()) {
    event.preventDefault()
    undo()
  }
  // The arrow keys go from card to card and select none: the one that they have come to is meant.
  const card = focused.closest<HTMLElement>('[data-step]')
  const step = findNode(graph, card?.dataset.step ?? selectedNodeId ?? '')
  const isDelete = key === 'Delete' || key === 'Backspace'
  // Whoever has pressed something else thinks of the text there, and a deleted step never comes back.
  if (isDelete && (card || isNowhere(focused)) && step && !isTrigger(step)) {
    event.preventDefault()
    deleteStep(step.id)
  }
}

export const useBuilderKeys = (closePanel: () => void): void =>
  useWindowEvent('keydown', (event) => press(event, closePanel))
