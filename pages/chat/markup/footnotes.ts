/**
 * A text is drawn piece by piece, so what its references refer to goes along with each piece that may hold one.
 * Footnotes stand where they were written.
 */
import type { Parents, Root, RootContent } from 'mdast'
import { visit } from 'unist-util-visit'

const DEFINITION = /^ {0,3}\[(\^?)([^\]\n]+)\]:[^\n]*\n?/gm
const MOST_DEFINITIONS = 200

/** Stands in for the words of a note that is drawn elsewhere. */
const ELSEWHERE = '\u2060'

/** The definitions of a text, for its other pieces. One that is still being written waits. */
export function definitionsOf(text: string, isGrowing: boolean): string {
  if (!text.includes(']:')) return ''
  const lines: string[] = []
  for (const [line, caret, label] of text.matchAll(DEFINITION)) {
    if (lines.length === MOST_DEFINITIONS) break
    if (isGrowing && !line.endsWith('\n')) continue
    lines.push(caret ? `[^${label}]: ${ELSEWHERE}` : line.trim())
  }
  return lines.join('\n')
}

export const withDefinitions = (text: string, definitions: string): string =>
  definitions && text.includes('[') ? `${text}\n\n${definitions}` : text

export const remarkFootnotes = () => (tree: Root) => {
  visit(tree, (node, index, parent: Parents | undefined) => {
    if (!parent || index === undefined) return undefined
    const siblings = parent.children as RootContent[]
    if (node.type === 'footnoteReference') {
      siblings[index] = superscript(node.label ?? node.identifier)
    } else if (node.type === 'footnoteDefinition') {
      const [first] = node.children
      const words = first?.type === 'paragraph' ? first.children : []
      if (words[0]?.type === 'text' && words[0].value === ELSEWHERE) {
        siblings.splice(index, 1)
        return index
      }
      words.unshift(superscript(node.label ?? node.identifier), { type: 'text', value: ' ' })
      siblings.splice(index, 1, ...node.children)
    }
    return undefined
  })
}

const superscript = (label: string) => ({
  type: 'emphasis' as const,
  data: { hName: 'sup' },
  children: [{ type: 'text' as const, value: label }],
})
