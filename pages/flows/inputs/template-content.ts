/** A template as it is edited: text and line breaks, and a chip for each value of an earlier step. */
import type { FlowGraph } from '@/core/flow-graph'
import { cn } from '@/ui/cn'
import { describeDateTransform, parseDateChain, splitVariableExpression } from '../variables/date-transform'
import { splitTemplate, writeReference } from '../variables/template-text'
import { fillIndexLabels, variableChipLabel, variableDisplayLabel } from '../variables/variable-path'
import { variableSourceStyle } from '../variables/variable-source'

const chipExpression = (node: Node | null | undefined): string | undefined =>
  node instanceof HTMLElement ? node.dataset.expression : undefined

const span = (className: string, text: string): HTMLElement => {
  const element = document.createElement('span')
  element.className = className
  element.textContent = text
  return element
}

/** What a chain does to the value, in a word; "ƒ" for what was written by hand. */
function chainTag(expression: string): string {
  const { chain } = splitVariableExpression(expression)
  if (chain.length === 0) return ''
  const transform = parseDateChain(chain)
  return transform ? describeDateTransform(transform) : 'ƒ'
}

/** One letter to whoever writes, and a button for whoever changes it. */
export function createVariableChip(expression: string, graph: FlowGraph): HTMLElement {
  const { path } = splitVariableExpression(expression)
  const { primary, secondary } = variableChipLabel(path, { graph })
  // Of "random.int(1,100)" the path alone doesn't tell where it comes from.
  const { accent } = variableSourceStyle({ path: path.includes('.') ? path : expression, graph })
  const tag = chainTag(expression)
  const chip = document.createElement('span')
  chip.contentEditable = 'false'
  chip.setAttribute('role', 'button')
  chip.tabIndex = 0
  chip.dataset.expression = expression
  chip.title = `${fillIndexLabels(variableDisplayLabel(path, { graph }), path)}\n${writeReference(expression)}`
  chip.className = cn('template-chip', accent)
  if (secondary) chip.append(span('opacity-75', `${secondary} ›`), ' ')
  chip.append(span('font-semibold', fillIndexLabels(primary, path)))
  if (tag) chip.append(' ', span('template-chip-tag', tag))
  return chip
}

/** Tells a line break that was written from those that browsers put where nothing else would hold a line open. */
const WRITTEN = 'data-written'

const lineBreak = (): HTMLElement => {
  const element = document.createElement('br')
  element.setAttribute(WRITTEN, '')
  return element
}

const isLineBreak = (node: Node | null | undefined): boolean =>
  node instanceof HTMLElement && node.hasAttribute(WRITTEN)

/** A line break is an element of its own, and a blank in a field of one line. */
export function textNodes(text: string, isMultiline: boolean): Node[] {
  const lines = text.split(/\r\n?|\n/)
  return (isMultiline ? lines : [lines.join(' ')]).flatMap((line, place) => [
    ...(place > 0 ? [lineBreak()] : []),
    ...(line ? [document.createTextNode(line)] : []),
  ])
}

/** Browsers show a last line only when something stands on it. */
export function holdLastLine(editor: HTMLElement): void {
  const holders = [...editor.querySelectorAll(`br:not([${WRITTEN}])`)]
  const last = [...editor.childNodes].findLast((node) => isLineBreak(node) || node.textContent !== '')
  const isOpen = isLineBreak(last)
  if (isOpen && holders.length === 1 && holders[0] === editor.lastChild) return
  for (const holder of holders) holder.remove()
  if (isOpen) editor.append(document.createElement('br'))
}

export function renderTemplateIntoEditor(
  editor: HTMLElement,
  template: string,
  graph: FlowGraph,
  isMultiline: boolean,
): void {
  editor.replaceChildren(
    ...splitTemplate(template).flatMap((segment) =>
      'text' in segment
        ? textNodes(segment.text, isMultiline)
        : [createVariableChip(segment.expression, graph)],
    ),
  )
  holdLastLine(editor)
}

/** The template that a node of the editor stands for. */
export function editorToTemplate(node: Node): string {
  const expression = chipExpression(node)
  if (expression !== undefined) return writeReference(expression)
  if (node.nodeType === Node.TEXT_NODE) return node.nodeValue ?? ''
  if (node.nodeName === 'BR') return isLineBreak(node) ? '\n' : ''
  const content = [...node.childNodes].map(editorToTemplate).join('')
  return node.nodeName === 'DIV' || node.nodeName === 'P' ? `\n${content}` : content
}
