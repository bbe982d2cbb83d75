import { memo, type ReactElement, useMemo, useState } from 'react'
import Markdown, { defaultUrlTransform } from 'react-markdown'
import remarkDirective from 'remark-directive'
import remarkGfm from 'remark-gfm'
import { markupUrlTransform } from '@/core/markup/links'
import { ByteBoundedLruCache } from '@/core/stores/byte-bounded-lru'
import { useThemeMode } from '@/core/theme/theme-mode'
import { closeOpenMarkdown } from './close-open-markdown'
import { remarkMessageDirectives } from './directives'
import { blockSplitter } from './markdown-blocks'
import { type LinkRenderer, MarkdownContext, type MarkdownContextValue } from './markdown-context'
import { blockElements, inlineElements } from './markdown-elements'
import './markdown.css'
import { normalizeMarkdownTables } from './normalize-tables'

export interface MarkdownContentProps extends Partial<Omit<MarkdownContextValue, 'isDarkMode'>> {
  /** The markdown. */
  children: string
  /** Paragraphs as runs of a line. */
  inline?: boolean
}

const remarkPlugins = [remarkGfm, remarkDirective, remarkMessageDirectives]

/** An inline picture is no address to go to. */
const urlTransform = (url: string, attribute: string): string =>
  attribute === 'href' && url.startsWith('data:') ? '' : markupUrlTransform(url, defaultUrlTransform)

const render = (text: string, inline: boolean): ReactElement =>
  Markdown({
    children: normalizeMarkdownTables(text),
    components: inline ? inlineElements : blockElements,
    remarkPlugins,
    urlTransform,
  })

/** What was drawn once is drawn again without being parsed: as rows scroll by, and when an answer is complete. */
const rendered = new ByteBoundedLruCache<string, { element: ReactElement; size: number }>({
  maxEntries: 5000,
  maxBytes: 2_000_000,
  sizeOf: ({ size }) => size,
})

function renderOnce(text: string, inline: boolean): ReactElement {
  const key = `${inline ? 'inline' : 'block'}:${text}`
  const known = rendered.get(key)
  if (known) return known.element
  const element = render(text, inline)
  rendered.set(key, { element, size: text.length })
  return element
}

interface BlockProps {
  text: string
  inline: boolean
  /** More of it is to come. */
  growing?: boolean
}

const Block = memo(({ text, inline, growing = false }: BlockProps) =>
  growing ? render(closeOpenMarkdown(text), inline) : renderOnce(text, inline),
)

/** One renderer for the life of a text, which asks the one that was given last. */
function rendererHolder() {
  let latest: LinkRenderer | undefined
  const held: LinkRenderer = (href, children) => latest?.(href, children)
  return (renderer: LinkRenderer | undefined): LinkRenderer => {
    latest = renderer
    return held
  }
}

/**
 * One markdown text. While it streams, what has settled stays as it is drawn, and markup that is half there at the end
 * is drawn as what it is about to be; when the text is complete, nothing moves.
 */
export function MarkdownContent({
  children: text,
  inline = false,
  streaming = false,
  linkRenderer,
  artifactsEnabled = true,
  autoOpenArtifacts = false,
  messageTimestamp,
  projectId,
  sessionId,
}: MarkdownContentProps) {
  const isDarkMode = useThemeMode().resolvedTheme === 'dark'

  const [blocksOf] = useState(blockSplitter)
  const { settled, tail } = blocksOf(text)
  const settledBlocks = useMemo(
    // oxlint-disable-next-line react/no-array-index-key -- a text only grows at its end
    () => settled.map((block, index) => <Block key={index} text={block} inline={inline} />),
    [settled, inline],
  )

  // The links of a growing text get the caller's latest renderer without being drawn anew for each.
  const [holdRenderer] = useState(rendererHolder)
  const heldRenderer = holdRenderer(linkRenderer)
  const renderer = streaming ? heldRenderer : linkRenderer

  const context = useMemo<MarkdownContextValue>(
    () => ({
      isDarkMode,
      streaming,
      linkRenderer: renderer,
      artifactsEnabled,
      autoOpenArtifacts,
      messageTimestamp,
      projectId,
      sessionId,
    }),
    [
      isDarkMode,
      streaming,
      renderer,
      artifactsEnabled,
      autoOpenArtifacts,
      messageTimestamp,
      projectId,
      sessionId,
    ],
  )
  const Frame = inline ? 'span' : 'div'
  return (
    <MarkdownContext value={context}>
      <Frame className="markdown">
        {[...settledBlocks, <Block key={settled.length} text={tail} inline={inline} growing={streaming} />]}
      </Frame>
    </MarkdownContext>
  )
}
