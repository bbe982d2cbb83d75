/** How the elements of a markdown text are drawn that are more than a style. */
import { type ComponentType, type ReactNode, useContext } from 'react'
import type { Components } from 'react-markdown'
import { artifactTitleFromPath } from '@/core/artifacts'
import { filePathFromHref } from '@/core/markup/links'
import { AppCard, AppContext, AppFields, AppMeta } from './app-directives'
import { ArtifactCard } from './artifact-card'
import { CodeBlock } from './code-block'
import { MarkdownContext } from './markdown-context'
import { MarkdownLink } from './markdown-links'
import { MermaidBlock } from './mermaid-block'
import { OutsidePicture } from '../media/outside-picture'

/**
 * A fenced block and a span of inline code both arrive here, told apart by the class and by line
 * breaks in the text.
 */
interface CodeProps {
  className?: string
  children?: ReactNode
  /**
   * Only a fence still being written sets it, when it is drawn without the parser; of the three
   * outcomes below only the code block gets it.
   */
  growing?: boolean
}

/** Most are words in a line, of which a long text has hundreds: they ask for no context, whose changes redraw. */
function Code({ className = '', children, growing }: CodeProps) {
  const text = typeof children === 'string' ? children : ''
  // The parser ends fenced code with a newline, so a fence without a language, whose children are
  // "x\n", still passes on to the block below. Inline code holds no newline.
  if (!className && !text.includes('\n')) return <code>{children}</code>
  // The name ends at the first character outside of \w, so "language-c++" gives "c".
  const language = /language-(\w+)/.exec(className)?.[1] ?? 'text'
  // Takes off the one newline that the parser adds; blank lines at the end of the source stay.
  const source = text.replace(/\n$/, '')
  if (language === 'mermaid') return <MermaidBlock>{source}</MermaidBlock>
  return (
    <CodeBlock language={language} growing={growing}>
      {source}
    </CodeBlock>
  )
}

function Picture({ src = '', alt = '' }: { src?: string; alt?: string }) {
  const { linkRenderer } = useContext(MarkdownContext)
  const filePath = filePathFromHref(src)
  const drawn = filePath && linkRenderer?.(src, alt || artifactTitleFromPath(filePath))
  // An empty string also counts as nothing drawn, so the picture goes on to the fallbacks below.
  if (drawn !== null && drawn !== undefined && drawn !== '') return drawn
  if (src === '') return alt
  return <OutsidePicture src={src} alt={alt} className="markdown-picture" />
}

/**
 * Narrows these two from what react-markdown declares, so that they can be used directly as
 * components, with the growing property of the code.
 */
type Elements = Components & { pre: ComponentType<{ children?: ReactNode }>; code: typeof Code }

export const elements = {
  // The code component brings its own frame, so no pre is put around it.
  pre: ({ children }: { children?: ReactNode }) => children,
  code: Code,
  a: MarkdownLink,
  img: Picture as Components['img'],
  table: ({ children }) => (
    <div className="markdown-table">
      <table>{children}</table>
    </div>
  ),
  artifact: ArtifactCard,
  'app-card': AppCard,
  'app-fields': AppFields,
  'app-context': AppContext,
  'app-meta': AppMeta,
} as Elements
