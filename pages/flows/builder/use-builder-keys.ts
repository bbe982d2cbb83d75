/*
 * Listens on the window for the builder's shortcuts while a component using the hook is mounted,
 * and reads the store afresh at each key press, so one listener serves every state.
 */
import { useEffect } from 'react'
import { findNode } from '../graph/edit-graph'
import { useFlowBuilderStore } from './flow-store'

const FIELDS =
  'input, textarea, select, [contenteditable]:not([contenteditable="false"]), [role="dialog"], [role="menu"]'

/** Takes back what an agent changed, and deletes the selected step. Fields keep their own keys. */
function press(event: KeyboardEvent): void {
  const { key, target, defaultPrevented, metaKey, ctrlKey, shiftKey } = event
  if (defaultPrevented || (target instanceof Element && target.closest(FIELDS))) return
  const { graph, selectedNodeId, removeNode, canUndo, undo, readOnly } = useFlowBuilderStore.getState()
  if (readOnly) return
  if ((metaKey || ctrlKey) && !shiftKey && key.toLowerCase() === 'z' && canUndo()) {
    event.preventDefault()
    undo()
  }
  const selected = selectedNodeId === null ? undefined : findNode(graph, selectedNodeId)
  // The trigger can't be deleted by key. With no step selected, or an id that findNode doesn't
  // find, the key keeps its browser default.
  if ((key === 'Delete' || key === 'Backspace') && selected && selected.type !== 'TRIGGER') {
    event.preventDefault()
    removeNode(selected.id)
  }
}

export const useBuilderKeys = (): void =>
  useEffect(() => {
    // Removal works only because the same function object is passed both times.
    window.addEventListener('keydown', press)
    return () => window.removeEventListener('keydown', press)
  }, [])
