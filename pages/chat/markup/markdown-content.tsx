import { Children, isValidElement, memo, type ReactElement, type ReactNode, useMemo, useState } from 'react'
import { useSteady } from '@/core/use-latest'
import { Button } from '@/ui/button'
import { definitionsOf } from './footnotes'
import { MarkdownContext, type MarkdownContextValue } from './markdown-context'
import './markdown.css'
import { renderGrowingMarkdown, renderMarkdownOnce } from './render-markdown'
import {
  type MarkdownPiece,
  type MarkdownSection,
  markdownSplitter,
  type PieceGroup,
} from './split-settled-markdown'

/** Nobody reads further at once; the rest of a text that is longer shows on request. */
const MOST_SHOWN = 60_000
/** The reader of an answer follows its end. */
const MOST_SHOWN_GROWING = 150_000

/** A picture takes as long to draw as so many characters. */
const LENGTH_OF_PICTURE = 600
const PICTURE = /!\[[^\]\n]{0,200}\]\(/g

/** Where the first picture stands that is too many for the limit. */
function endOfPictures(text: string, limit: number): number {
  if (!text.includes('![')) return text.length
  let left = limit / LENGTH_OF_PICTURE
  for (const { index } of text.slice(0, limit).matchAll(PICTURE)) if (left-- < 1) return index
  return text.length
}

/** The beginning of a text, up to the end of a paragraph or a line if there is one near the limit. */
function beginningOf(text: string, limit: number): string {
  const most = Math.min(limit, endOfPictures(text, limit))
  if (text.length <= most) return text
  const end = ['\n\n', '\n'].map((gap) => text.lastIndexOf(gap, most)).find((place) => place > most / 2)
  return text.slice(0, end ?? most)
}

/** What the parts of a text know at each level. */
interface Shared {
  definitions: string
  /** More of it is to come. */
  growing: boolean
}

type WithChildren = ReactElement<{ children?: ReactNode }>

const isList = (node: ReactNode): node is WithChildren =>
  isValidElement(node) && (node.type === 'ul' || node.type === 'ol')

const Piece = memo(({ text, item, definitions, growing }: MarkdownPiece & Shared) => {
  const render = growing ? renderGrowingMarkdown : renderMarkdownOnce
  const element = render(text, definitions)
  if (!item) return element
  if (element.type === 'p') return <li>{element}</li> // A text too tangled to be parsed.
  // A list that holds the one item: the group around it is the whole list. Whatever else is there stays with the item.
  return Children.map((element as WithChildren).props.children, (node) => {
    if (isList(node)) return Children.toArray(node.props.children).filter(isValidElement)
    return typeof node === 'string' && node.trim() === '' ? null : <li className="list-none">{node}</li>
  })
})

const Group = memo(({ group, growing, ...shared }: { group: PieceGroup } & Shared) => {
  const { item, pieces } = group
  const drawn = pieces.map((piece, index) => (
    // oxlint-disable-next-line react/no-array-index-key -- a text only grows at its end
    <Piece key={index} {...piece} {...shared} growing={growing && index === pieces.length - 1} />
  ))
  if (!item) return drawn
  return /[.)]/.test(item.mark) ? <ol start={item.start}>{drawn}</ol> : <ul>{drawn}</ul>
})

const Section = memo(({ groups, growing, ...shared }: { groups: MarkdownSection } & Shared) => (
  <div>
    {groups.map((group, index) => (
      // oxlint-disable-next-line react/no-array-index-key -- a text only grows at its end
      <Group key={index} group={group} {...shared} growing={growing && index === groups.length - 1} />
    ))}
  </div>
))

const SECTIONS_OF_CHAPTER = 6

interface ChapterProps extends Shared {
  sections: readonly MarkdownSection[]
}

const holdsSameSections = (before: ChapterProps, after: ChapterProps): boolean =>
  before.definitions === after.definitions &&
  before.growing === after.growing &&
  before.sections.length === after.sections.length &&
  before.sections.every((section, index) => section === after.sections[index])

/** What changes has all its neighbours looked at, by React and by the layout. A long text has few at each level so. */
const Chapter = memo(
  ({ sections, growing, ...shared }: ChapterProps) => (
    <div>
      {sections.map((groups, index) => (
        // oxlint-disable-next-line react/no-array-index-key -- a text only grows at its end
        <Section key={index} groups={groups} {...shared} growing={growing && index === sections.length - 1} />
      ))}
    </div>
  ),
  holdsSameSections,
)

const chaptersOf = (sections: readonly MarkdownSection[]): (readonly MarkdownSection[])[] =>
  Array.from({ length: Math.ceil(sections.length / SECTIONS_OF_CHAPTER) }, (_, chapter) =>
    sections.slice(chapter * SECTIONS_OF_CHAPTER, (chapter + 1) * SECTIONS_OF_CHAPTER),
  )

export interface MarkdownContentProps extends Partial<MarkdownContextValue> {
  /** The markdown. */
  children: string
}

/**
 * One markdown text. While it streams, what has settled stays as it is drawn, and markup that is half there at the end
 * is drawn as what it is about to be; when the text is complete, nothing moves.
 */
export function MarkdownContent({
  children: text,
  streaming = false,
  linkRenderer,
  artifactsEnabled = true,
  autoOpenArtifacts = false,
  messageTimestamp,
}: MarkdownContentProps) {
  const [mostShown, setMostShown] = useState(streaming ? MOST_SHOWN_GROWING : MOST_SHOWN)
  const shownText = beginningOf(text, mostShown)
  const [split] = useState(markdownSplitter)
  const chapters = chaptersOf(split(shownText))
  const definitions = definitionsOf(shownText, streaming)

  // The links of a growing text get the caller's latest renderer without being drawn anew for each.
  const steadyRenderer = useSteady(linkRenderer)
  const renderer = streaming ? steadyRenderer : linkRenderer

  const context = useMemo<MarkdownContextValue>(
    () => ({ streaming, linkRenderer: renderer, artifactsEnabled, autoOpenArtifacts, messageTimestamp }),
    [streaming, renderer, artifactsEnabled, autoOpenArtifacts, messageTimestamp],
  )
  return (
    <MarkdownContext value={context}>
      <div className="markdown">
        {chapters.map((sections, index) => (
          <Chapter
            // oxlint-disable-next-line react/no-array-index-key -- a text only grows at its end
            key={index}
            sections={sections}
            definitions={definitions}
            growing={streaming && index === chapters.length - 1}
          />
        ))}
        {shownText.length < text.length && (
          <Button className="mt-3" onClick={() => setMostShown(mostShown + MOST_SHOWN)}>
            Show more
          </Button>
        )}
      </div>
    </MarkdownContext>
  )
}
