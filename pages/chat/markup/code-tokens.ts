/** Code in its colours, as a row of texts: however deep its parts lie in each other, they are drawn side by side. */
import type { ElementContent, Root } from 'hast'

/** A text with the class that colours it; an empty one leaves it as it is. */
export type CodeToken = readonly [text: string, look: string]

export interface CodeColours {
  tokens: readonly CodeToken[]
  /** Up to here, what may still follow changes nothing: nothing such as a comment is open there. */
  settled: number
}

/** Those that the style sheet has a colour for. */
const LOOKS = new Set(
  `keyword selector-tag literal doctag section string regexp addition char link number symbol bullet variable
  template-variable title name selector-id selector-class type built_in class attr attribute property meta deletion
  comment quote emphasis strong`
    .split(/\s+/)
    .map((name) => `hljs-${name}`),
)

export function tokensOf({ children }: Root): CodeColours {
  const tokens: [string, string][] = []
  let length = 0
  let settled = 0
  // A stack of its own: code can be nested deeper than calls can.
  const waiting = (children as ElementContent[])
    .toReversed()
    .map((node) => ({ node, look: '', isOpen: false }))
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const { node, look, isOpen } = next
    if (node.type === 'element') {
      const names = node.properties.className as string[]
      const own = names.find((name) => LOOKS.has(name)) ?? look
      for (const child of node.children.toReversed()) waiting.push({ node: child, look: own, isOpen: true })
    } else if (node.type === 'text') {
      const lineEnd = isOpen ? -1 : node.value.lastIndexOf('\n')
      if (lineEnd >= 0) settled = length + lineEnd + 1
      length += node.value.length
      const last = tokens.at(-1)
      if (last?.[1] === look) last[0] += node.value
      else tokens.push([node.value, look])
    }
  }
  return { tokens, settled }
}

/** The tokens before a place, and those from there on. */
export function splitTokens(
  tokens: readonly CodeToken[],
  place: number,
): [before: CodeToken[], after: CodeToken[]] {
  const before: CodeToken[] = []
  const after: CodeToken[] = []
  let start = 0
  for (const [text, look] of tokens) {
    const cut = Math.min(Math.max(place - start, 0), text.length)
    if (cut > 0) before.push([text.slice(0, cut), look])
    if (cut < text.length) after.push([text.slice(cut), look])
    start += text.length
  }
  return [before, after]
}

const LONGEST_PART = 100

/** A long line comes in parts, which hold nothing of other lines; all else as one piece between them. */
export function inParts(tokens: readonly CodeToken[]): { isPart: boolean; tokens: readonly CodeToken[] }[] {
  const pieces: ReturnType<typeof inParts> = []
  let drawn = 0
  let lineStart = 0
  for (let end = 0; end <= tokens.length; end++) {
    if (end < tokens.length && !tokens[end]![0].includes('\n')) continue
    if (end - lineStart > LONGEST_PART) {
      if (lineStart > drawn) pieces.push({ isPart: false, tokens: tokens.slice(drawn, lineStart) })
      for (drawn = lineStart; drawn < end; drawn += LONGEST_PART)
        pieces.push({ isPart: true, tokens: tokens.slice(drawn, Math.min(drawn + LONGEST_PART, end)) })
      drawn = end
    }
    lineStart = end + 1
  }
  if (drawn < tokens.length) pieces.push({ isPart: false, tokens: tokens.slice(drawn) })
  return pieces
}
