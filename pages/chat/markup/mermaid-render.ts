/** Diagrams from their source. The renderer loads with the first of them, and calls no network. */
import { ByteBoundedLruCache } from '@/core/stores/byte-bounded-lru'
import { tidySvg } from './svg'

/** Drawn diagrams by theme and source. */
const drawn = new ByteBoundedLruCache<string, string>({ maxEntries: 48 })

const keyOf = (theme: string, source: string): string => `${theme}\0${source.trim()}`

export type DiagramTheme = 'dark' | 'default'

export const knownDiagram = (theme: DiagramTheme, source: string): string | undefined =>
  drawn.get(keyOf(theme, source))

/** The diagram of the longest known beginning of the source: it stands in while the source grows. */
export function knownBeginning(theme: DiagramTheme, source: string): string | undefined {
  const whole = keyOf(theme, source)
  let longest = ''
  for (const key of drawn.keys()) if (key.length > longest.length && whole.startsWith(key)) longest = key
  return drawn.get(longest)
}

const ownSize = { useMaxWidth: false }
const settings = {
  startOnLoad: false,
  securityLevel: 'strict',
  suppressErrorRendering: true,
  fontFamily: 'Inter Variable, system-ui, sans-serif',
  flowchart: ownSize,
  sequence: ownSize,
  class: ownSize,
  state: ownSize,
  er: ownSize,
  pie: ownSize,
  gantt: { ...ownSize, useWidth: 720 },
  gitGraph: ownSize,
  journey: ownSize,
  timeline: ownSize,
  mindmap: ownSize,
} as const

let attempts = 0

/** The diagram, or null for a source that is none (yet). */
export async function renderDiagram(theme: DiagramTheme, source: string): Promise<string | null> {
  const key = keyOf(theme, source)
  const known = drawn.get(key)
  if (known) return known
  try {
    const { default: mermaid } = await import('mermaid')
    // All diagrams share the renderer, so each says anew how it wants to be drawn.
    mermaid.initialize({ ...settings, theme })
    if (!(await mermaid.parse(source, { suppressErrors: true }))) return null
    mermaid.initialize({ ...settings, theme })
    const { svg } = await mermaid.render(`mermaid-${(attempts += 1)}`, source.trim())
    const tidy = tidySvg(svg)
    if (tidy) drawn.set(key, tidy)
    return tidy || null
  } catch {
    // Half a diagram, or a renderer that could not be loaded: the source itself is shown.
    return null
  }
}
