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

const LABEL = /\[(\^?[^[\]\n]+)\]/g

const normalized = (label: string): string => label.trim().replace(/\s+/g, ' ').toLowerCase()

/** All pieces of a text come with the same definitions, one after the other. */
let latest = { definitions: '', lines: new Map<string, string>() }

function linesByLabel(definitions: string): ReadonlyMap<string, string> {
  if (latest.definitions !== definitions) {
    const lines = new Map<string, string>()
    for (const line of definitions.split('\n')) {
      const label = normalized(line.slice(1, line.indexOf(']:')))
      if (!lines.has(label)) lines.set(label, line)
    }
    latest = { definitions, lines }
  }
  return latest.lines
}

/** The piece with what its own references refer to. */
export function withDefinitions(text: string, definitions: string): string {
  if (!definitions || !text.includes('[')) return text
  const lines = linesByLabel(definitions)
  const needed = new Set(Array.from(text.matchAll(LABEL), ([, label]) => lines.get(normalized(label!))))
  needed.delete(undefined)
  return needed.size > 0 ? `${text}\n\n${[...needed].join('\n')}` : text
}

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
