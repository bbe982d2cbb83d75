import type { ElementContent } from 'hast'
import { memo, type ReactNode, useSyncExternalStore } from 'react'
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
      (highlighter) => {
        loaded = highlighter
        for (const tell of waiting) tell()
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

const coloured = (highlighter: Highlighter | null, language: string, code: string): ReactNode =>
  highlighter?.registered(language) && code.length <= MOST_COLOURED
    ? (highlighter.highlight(language, code).children as ElementContent[]).map(draw)
    : code

interface ColouredProps {
  language: string
  code: string
}

const Coloured = memo(({ language, code }: ColouredProps) => {
  const highlighter = useSyncExternalStore(subscribe, () => loaded)
  return coloured(highlighter, language, code)
})

interface CodeBlockProps {
  language: string
  children: string
  /** More of it is to come. Until then each paragraph of the code is coloured by itself, once. */
  growing?: boolean
}

export const CodeBlock = memo(function CodeBlock({ language, children: code, growing }: CodeBlockProps) {
  const name = language.toLowerCase()
  const parts = growing ? code.split(/(?<=\n\n)(?=\S)/) : [code]
  return (
    <CodeFrame label={name} source={code}>
      <pre className="overflow-x-auto p-3 font-mono text-xs/relaxed">
        <code className="code">
          {parts.map((part, index) => (
            // oxlint-disable-next-line react/no-array-index-key -- code only grows at its end
            <Coloured key={index} language={name} code={part} />
          ))}
        </code>
      </pre>
    </CodeFrame>
  )
})
