/** A page as assistive technology is told of it, and what somebody could press there. */
import type { Page } from 'playwright-core'

export interface OutlineNode {
  role: string
  name?: string
  text?: string
  /** Leads to the element. Those that no pointer reaches have none. */
  ref?: string
  ariaHidden?: boolean
  disabled?: boolean
  selected?: boolean
  pressed?: boolean | 'mixed'
  url?: string
  checked?: boolean | 'mixed'
  children?: OutlineNode[]
}

export interface Control extends OutlineNode {
  /** The same for all that are alike, wherever they stand on the page. */
  kind: string
}

const PRESSED =
  /^(button|link|tab|switch|checkbox|radio|combobox|menuitem\w*|option|treeitem|textbox|searchbox|spinbutton)$/
const LAYER = /^(dialog|alertdialog|menu|listbox)$/
const ROW = /^(listitem|row|option|treeitem|article)$/
/** More buttons than these beside each other are a choice among things of one kind: colours, icons, emoji. */
const MOST_BUTTONS = 10

/** With the menus and questions of the system, which the desktop draws beside the body. */
export const outlineOf = async (page: Page) =>
  (await page.locator('html').ariaSnapshotJSON({ mode: 'ai' })) as OutlineNode[]

export function* nodesOf(nodes: readonly OutlineNode[] = []): Generator<OutlineNode> {
  for (const node of nodes) {
    if (node.ariaHidden) continue
    yield node
    yield* nodesOf(node.children)
  }
}

/** Without the rows of a list that are like its first one. */
function withoutTwins(nodes: readonly OutlineNode[] = []): OutlineNode[] {
  const isChoice = nodes.filter(({ role }) => role === 'button').length > MOST_BUTTONS
  const isTwin = ({ role }: OutlineNode) => ROW.test(role) || (isChoice && role === 'button')
  const first = nodes.find(isTwin)
  return nodes
    .filter((node) => node === first || !isTwin(node))
    .map((node) => ({ ...node, children: withoutTwins(node.children) }))
}

/** Dialogs, menus and lists that lie over the page, the topmost one last. */
export const layersOf = (outline: readonly OutlineNode[]) =>
  [...nodesOf(outline)].filter(({ role }) => LAYER.test(role))

/** An outline leaves a name out where it only repeats what the element shows. */
export const nameOf = ({ name, text, children = [] }: OutlineNode): string =>
  name ?? text ?? children.map(nameOf).join(' ').trim()

/** A name or path without what tells one thing from another of its kind. */
export const kindOf = (name: string): string =>
  name
    .replace(/[0-9a-f]{8}-[0-9a-f-]{27}/g, ':id')
    .replace(/\d+/g, '#')
    .replace(/\?.*/, '')

const controlsIn = (nodes: readonly OutlineNode[] | undefined, place: string): Control[] =>
  [...nodesOf(withoutTwins(nodes))]
    .filter(({ role, ref }) => ref && PRESSED.test(role))
    .map((node) => ({ ...node, kind: `${place} › ${node.role} “${kindOf(nameOf(node))}”` }))

/** What can be pressed now, the page's own controls before those around it. */
export function controlsOf(outline: readonly OutlineNode[], path: string, part?: string): Control[] {
  const layer = layersOf(outline).at(-1)
  if (layer) return controlsIn(layer.children, `${layer.role} “${kindOf(layer.name ?? '')}”`)
  if (part) return controlsIn([...nodesOf(outline)].find(({ name }) => name === part)?.children, part)
  const main = [...nodesOf(outline)].find(({ role }) => role === 'main')
  const own = controlsIn(main?.children, kindOf(path))
  const refs = new Set([...nodesOf(main?.children)].map(({ ref }) => ref))
  return [...own, ...controlsIn(outline, 'shell').filter(({ ref }) => !refs.has(ref))]
}
