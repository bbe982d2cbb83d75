/** What is selected, or where the caret is, as long as all of it lies within the element. */
export function selectedRangeIn(element: Element): Range | null {
  const selection = document.getSelection()
  if (!selection?.rangeCount) return null
  const range = selection.getRangeAt(0)
  return element.contains(range.startContainer) && element.contains(range.endContainer) ? range : null
}
