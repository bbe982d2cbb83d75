/** Changes one element in a canvas's source, as the words of a person ask for it. */
import type { CanvasSelection } from '@/core/markup/canvas-selection'

const COLOURS: Record<string, string> = {
  red: 'var(--destructive)',
  blue: 'var(--chart-1)',
  green: 'var(--chart-2)',
  teal: 'var(--chart-2)',
  yellow: 'var(--chart-3)',
  orange: 'var(--chart-3)',
  purple: 'var(--chart-4)',
  pink: 'var(--chart-5)',
}

/** What the words ask for; nothing for those that this agent doesn't know. */
function attributesFor(words: string): string {
  const colour =
    COLOURS[/\b(red|blue|green|teal|yellow|orange|purple|pink)\b/i.exec(words)?.[0].toLowerCase() ?? '']
  if (/\b(remove|hide|delete)\b/i.test(words)) return "style={{ display: 'none' }}"
  if (/\b(bigger|larger|big|large)\b/i.test(words)) return "style={{ fontSize: '1.6em' }}"
  if (/\bsmaller|small\b/i.test(words)) return "style={{ fontSize: '0.8em' }}"
  if (/\bbold\b/i.test(words)) return 'style={{ fontWeight: 700 }}'
  return colour ? `style={{ color: '${colour}', fill: '${colour}' }}` : ''
}

/** The element that the words name, as "the bars" name a <Bar>, else the one that was pointed at. */
function namedElement(source: string, pointed: number, words: string): number {
  const isNamed = (tag: string) => new RegExp(`\\b${tag}s?\\b`, 'i').test(words)
  const components = [...source.matchAll(/<([A-Z]\w{2,})/g)].filter(([, tag = '']) => isNamed(tag))
  return (components.find(({ index }) => index >= pointed) ?? components[0])?.index ?? pointed
}

/** Where the opening tag that begins there ends: before ">" or "/>", outside of braces and texts. */
function tagEnd(source: string, begin: number): number {
  let depth = 0
  let quote = ''
  for (let place = begin; place < source.length; place++) {
    const letter = source[place]!
    if (quote) quote = letter === quote ? '' : quote
    else if (/["'`]/.test(letter)) quote = letter
    else if (letter === '{') depth += 1
    else if (letter === '}') depth -= 1
    else if (letter === '>' && depth === 0) return source[place - 1] === '/' ? place - 1 : place
  }
  return -1
}

/** The new source; none when the element isn't there or the words ask for something else. */
export function changeElement(
  source: string,
  { source: place, text }: Pick<CanvasSelection, 'source' | 'text'>,
  words: string,
): string | null {
  if (!place) return null
  const lines = source.split('\n')
  const pointed = lines.slice(0, place.line - 1).join('\n').length + (place.line > 1 ? 1 : 0) + place.col - 1
  const attributes = attributesFor(words)
  const begin = attributes ? namedElement(source, pointed, words) : pointed
  const end = source[pointed] === '<' ? tagEnd(source, begin) : -1
  if (end < 0) return null
  if (attributes) return `${source.slice(0, end).trimEnd()} ${attributes}${source.slice(end)}`
  const wanted = /[“"]([^”"]+)[”"]/.exec(words)?.[1]
  const old = wanted && text ? source.indexOf(text, end) : -1
  return old < 0 ? null : source.slice(0, old) + wanted + source.slice(old + text.length)
}
