import type { ElementContent } from 'hast'
import { memo, type ReactNode, useMemo, useSyncExternalStore } from 'react'
import { CodeFrame } from './code-frame'
import type { highlighter } from './highlighter'

type Highlighter = typeof highlighter

/** Longer code stays in one colour: nobody reads it here, and colouring it would hold up the page. */
const MOST_COLOURED = 100_000

let loaded: Highlighter | null = null
let loading: Promise<void> | null = null
const waiting = new Set<() => void>()

function subscribe(onLoaded: () => void): () => void {
  waiting.add(onLoaded)
  loading ??= import('./highlighter').then(
    ({ highlighter }) => {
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

interface CodeBlockProps {
  language: string
  children: string
}

export const CodeBlock = memo(function CodeBlock({ language, children: code }: CodeBlockProps) {
  const highlighter = useSyncExternalStore(subscribe, () => loaded)
  const name = language.toLowerCase()
  const content = useMemo(() => coloured(highlighter, name, code), [highlighter, name, code])
  return (
    <CodeFrame label={name} source={code}>
      <pre className="overflow-x-auto p-3 font-mono text-xs">
        <code className="code">{content}</code>
      </pre>
    </CodeFrame>
  )
})
