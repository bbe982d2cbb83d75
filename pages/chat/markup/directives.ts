/**
 * The directives that messages may hold: cards of connected services and artifacts. Everything else that only looks
 * like one ("at 12:30pm", ":::note") is text again.
 */
import { fenceLanguage, stripCodeFence } from '@/core/markup/languages'
import type { Nodes, Parents, PhrasingContent, Root, RootContent, RootContentMap } from 'mdast'
import { visit } from 'unist-util-visit'
import type { VFile } from 'vfile'
import { fenceAfterLine } from './split-settled-markdown'

type Directive = RootContentMap['containerDirective' | 'leafDirective' | 'textDirective']

const ELEMENTS: Readonly<Record<Directive['type'], readonly string[]>> = {
  containerDirective: ['app-card', 'app-fields', 'app-context', 'artifact'],
  leafDirective: ['app-meta', 'artifact'],
  textDirective: ['artifact'],
}

const isDirective = (node: Nodes): node is Directive => node.type in ELEMENTS

const attributesText = (attributes: Directive['attributes']): string => {
  const pairs = Object.entries(attributes ?? {}).map(([key, value]) => (value ? `${key}="${value}"` : key))
  return pairs.length > 0 ? `{${pairs.join(' ')}}` : ''
}

const text = (value: string): PhrasingContent => ({ type: 'text', value })

const withLabel = (marker: string, label: readonly PhrasingContent[]): PhrasingContent[] =>
  label.length > 0 ? [text(`${marker}[`), ...label, text(']')] : [text(marker)]

/** The words of an unknown directive in place of it: its marker, its label and what it holds. */
function restored(node: Directive): RootContent[] {
  const marker = node.name + attributesText(node.attributes)
  if (node.type === 'textDirective') return withLabel(`:${marker}`, node.children)
  if (node.type === 'leafDirective')
    return [{ type: 'paragraph', children: withLabel(`::${marker}`, node.children) }]
  const [first, ...rest] = node.children
  const hasLabel = first?.type === 'paragraph' && Boolean(first.data?.directiveLabel)
  const label = hasLabel ? first.children : []
  return [
    { type: 'paragraph', children: withLabel(`:::${marker}`, label) },
    ...(hasLabel ? rest : node.children),
  ]
}

/** What an artifact holds, as it was written: markdown or code, not what either renders as. */
function artifactContent({ children, attributes }: Directive, source: string) {
  const [start, end] = [children[0]?.position?.start.offset, children.at(-1)?.position?.end.offset]
  const content = start === undefined ? '' : source.slice(start, end)
  return { content: stripCodeFence(content), language: attributes?.language || fenceLanguage(content) }
}

/** Agents open and close nested cards with three colons each; the syntax wants more around than within. */
export function nestContainers(text: string): string {
  if (!/^[ \t]*:::/m.test(text)) return text
  let fence: string | null = null
  let depth = 0
  let deepest = 0
  const lines = text.split('\n').map((line) => {
    const isInCode = fence !== null
    fence = fenceAfterLine(line, fence)
    const [, isOpening] = /^\s*:{3,}\s*([a-z])?/i.exec(isInCode ? '' : line) ?? [null, null]
    if (isOpening === null) return { line, depth: 0 }
    if (isOpening) depth += 1
    const own = { line, depth }
    if (!isOpening) depth = Math.max(0, depth - 1)
    deepest = Math.max(deepest, own.depth)
    return own
  })
  if (deepest < 2) return text
  return lines
    .map(({ line, depth }) => (depth > 0 ? line.replace(/:{3,}/, ':'.repeat(3 + deepest - depth)) : line))
    .join('\n')
}

export const remarkMessageDirectives = () => (tree: Root, file: VFile) => {
  visit(tree, (node, index, parent: Parents | undefined) => {
    if (!isDirective(node) || !parent || index === undefined) return undefined
    if (ELEMENTS[node.type].includes(node.name)) {
      const content = node.name === 'artifact' ? artifactContent(node, String(file)) : {}
      node.data = { hName: node.name, hProperties: { ...node.attributes, ...content } }
      return undefined
    }
    ;(parent.children as RootContent[]).splice(index, 1, ...restored(node))
    return index
  })
}
