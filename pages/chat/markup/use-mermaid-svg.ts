import { useEffect, useState } from 'react'
import { type DiagramTheme, knownBeginning, knownDiagram, renderDiagram } from './mermaid-render'

/** A source that is being written is not drawn for every character of it. */
const DELAY_MS = 160

/** The diagram of a source. `live` while the source is being written: then the last that could be drawn stays. */
export function useMermaidSvg(
  source: string,
  dark: boolean,
  live = false,
): { svg: string; invalid: boolean } {
  const theme: DiagramTheme = dark ? 'dark' : 'default'
  const text = source.trim()
  const [last, setLast] = useState({ svg: '', failed: '' })
  const known = knownDiagram(theme, text)

  useEffect(() => {
    if (text === '' || knownDiagram(theme, text)) return undefined
    // What is wrong is found out sooner than its beginning is drawn.
    let isCurrent = true
    const timer = setTimeout(async () => {
      const svg = await renderDiagram(theme, text)
      if (isCurrent) setLast((before) => (svg ? { svg, failed: '' } : { ...before, failed: text }))
    }, DELAY_MS)
    return () => {
      isCurrent = false
      clearTimeout(timer)
    }
  }, [text, theme])

  if (text === '') return { svg: '', invalid: false }
  if (known) return { svg: known, invalid: false }
  if (last.failed === text && !live) return { svg: '', invalid: true }
  return { svg: knownBeginning(theme, text) ?? last.svg, invalid: false }
}
