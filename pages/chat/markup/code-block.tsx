import type { ElementContent } from 'hast'
import { memo, type ReactNode, useState, useSyncExternalStore } from 'react'
import { CodeFrame } from './code-frame'
import type { Highlighter } from './highlighter'

/** Longer code stays in one colour: nobody reads it here, and colouring it would hold up the page. */
const MOST_COLOURED = 100_000

let loaded: Highlighter | null = null
let loading: Promise<void> | null = null
const waiting = new Set<() => void>()

function subscribe(onLoaded: () => void): () => void {
  waiting.add(onLoaded)
  loading ??= import('./highlighter')
    .then(({ makeHighlighter }) => makeHighlighter())
    .then(
      async (highlighter) => {
        loaded = highlighter
        // Learning the first words of a language takes long, and all blocks at once would hold up the page.
        for (const tell of waiting) {
          tell()
          await new Promise((resolve) => setTimeout(resolve))
        }
      },
      () => {
        // Code reads well in one colour; the next block tries again.
        loading = null
      },
    )
  return () => waiting.delete(onLoaded)
}

const draw = (node: ElementContent, index: number): ReactNode => {
  if (node.type === 'text') return node.value
  if (node.type !== 'element') return null
  return (
    <span key={index} className={(node.properties.className as string[]).join(' ')}>
      {node.children.map(draw)}
    </span>
  )
}

const highlight = (highlighter: Highlighter | null, language: string, code: string): ElementContent[] =>
  highlighter?.registered(language) && code.length <= MOST_COLOURED
    ? (highlighter.highlight(language, code).children as ElementContent[])
    : [{ type: 'text', value: code }]

const lengthOf = (node: ElementContent): number => {
  if (node.type === 'text') return node.value.length
  return node.type === 'element' ? node.children.reduce((sum, child) => sum + lengthOf(child), 0) : 0
}

/** Colours code that grows, each line once: a line that leaves nothing open, such as a comment, has settled. */
function lineColourer() {
  let settled = ''
  let lines: ReactNode[] = []
  return (highlighter: Highlighter | null, language: string, code: string): ReactNode => {
    if (!code.startsWith(settled)) {
      settled = ''
      lines = []
    }
    let open = highlight(highlighter, language, code.slice(settled.length))
    const place = open.findLastIndex((node) => node.type === 'text' && node.value.includes('\n'))
    const node = open[place]
    if (highlighter && node?.type === 'text') {
      const start = node.value.lastIndexOf('\n') + 1
      const line = [...open.slice(0, place), { ...node, value: node.value.slice(0, start) }]
      open = [{ ...node, value: node.value.slice(start) }, ...open.slice(place + 1)]
      settled = code.slice(0, code.length - open.reduce((sum, child) => sum + lengthOf(child), 0))
      lines = [...lines, <div key={lines.length}>{line.map(draw)}</div>]
    }
    return [...lines, <div key={lines.length}>{open.map(draw)}</div>]
  }
}

interface ColouredProps {
  language: string
  code: string
  growing: boolean | undefined
}

const Coloured = memo(({ language, code, growing }: ColouredProps) => {
  const highlighter = useSyncExternalStore(subscribe, () => loaded)
  // What has grown keeps its lines when it is complete: nothing is coloured twice, and nothing changes.
  const [colourLines] = useState(() => (growing ? lineColourer() : null))
  return colourLines
    ? colourLines(highlighter, language, code)
    : highlight(highlighter, language, code).map(draw)
})

interface CodeBlockProps {
  language: string
  children: string
  /** More of it is to come. */
  growing?: boolean
}

export const CodeBlock = memo(function CodeBlock({ language, children: code, growing }: CodeBlockProps) {
  const name = language.toLowerCase()
  return (
    <CodeFrame label={name} source={code}>
      <pre className="overflow-x-auto p-3 font-mono text-xs/relaxed">
        <code className="code">
          <Coloured language={name} code={code} growing={growing} />
        </code>
      </pre>
    </CodeFrame>
  )
})
