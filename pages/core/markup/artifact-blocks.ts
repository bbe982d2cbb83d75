/**
 * Artifact blocks: a titled document, file or app inside a message.
 *
 *     <<artifact:plan title="Launch plan" type="text/markdown">> … <</artifact>>
 */
import { decodeMarkupEntities } from './entities'
import { fenceLanguage, stripCodeFence } from './languages'
import { escapeLinkText } from './links'

const OPENING = '<<artifact:'
const CLOSING = '<</artifact>>'

const ATTRIBUTE = /([A-Za-z_][\w-]*)=(?:"([^"]*)"|'([^']*)')/g
// The identifier's length has a limit so that a hostile text stays cheap to read.
const OPENING_TAG_BODY = `${OPENING}([^\\s>]{1,300})((?:\\s+[A-Za-z_][\\w-]*=(?:"[^"]*"|'[^']*'))+)\\s*`
const openingTags = (): RegExp => new RegExp(`${OPENING_TAG_BODY}>>`, 'g')
const EMPTY_ELEMENT = new RegExp(`(${OPENING_TAG_BODY})></artifact>>`, 'g')

interface ArtifactBlock {
  identifier: string
  type?: string | undefined
  title?: string | undefined
  /** A project file that the block shows. */
  file?: string | undefined
  language?: string | undefined
  content: string
  fenceLanguage?: string | undefined
  /** The whole block as written, and where it stands in the normalised text. */
  raw: string
  start: number
  end: number
}

/** Of two attributes with one name the later counts. */
const parseArtifactAttributes = (attributes: string): Record<string, string> =>
  Object.fromEntries(
    [...attributes.matchAll(ATTRIBUTE)].map(([, name, double, single]) => [name!, double ?? single ?? '']),
  )

const splitArtifactBody = (body: string): { content: string; fenceLanguage: string | undefined } => ({
  content: stripCodeFence(body),
  fenceLanguage: fenceLanguage(body),
})

const decodeAndCloseEmptyElements = (text: string): string =>
  decodeMarkupEntities(text).replaceAll(EMPTY_ELEMENT, `$1>>${CLOSING}`)

/** A tag that only names a file needs no closing tag: it becomes a block with an empty body. */
const closeDanglingFileTags = (text: string): string => {
  // Looked up once for all tags before it.
  let closing = 0
  return text.replaceAll(openingTags(), (tag, _identifier, attributes: string, offset: number) => {
    const rest = offset + tag.length
    if (closing < rest) closing = text.indexOf(CLOSING, rest)
    if (closing < 0) closing = text.length
    const next = text.indexOf(OPENING, rest)
    const isClosed = closing < text.length && (next < 0 || closing < next)
    const namesFile = Boolean(parseArtifactAttributes(attributes).file?.trim())
    return isClosed || !namesFile ? tag : tag + CLOSING
  })
}

/** The one text in which blocks are looked for. Block positions refer to it. */
const normalizeArtifactMarkup = (text: string): string =>
  closeDanglingFileTags(decodeAndCloseEmptyElements(text))

const filled = (text: string | undefined): string | undefined => text?.trim() || undefined

const findBlocks = (normalized: string): ArtifactBlock[] => {
  const blocks: ArtifactBlock[] = []
  const tags = openingTags()
  for (let tag = tags.exec(normalized); tag; tag = tags.exec(normalized)) {
    const closing = normalized.indexOf(CLOSING, tags.lastIndex)
    if (closing < 0) break
    const attributes = parseArtifactAttributes(tag[2]!)
    const body = splitArtifactBody(normalized.slice(tags.lastIndex, closing))
    const end = closing + CLOSING.length
    blocks.push({
      identifier: tag[1]!,
      type: filled(attributes.type),
      title: filled(attributes.title),
      file: filled(attributes.file),
      language: filled(attributes.language) ?? body.fenceLanguage,
      ...body,
      raw: normalized.slice(tag.index, end),
      start: tag.index,
      end,
    })
    tags.lastIndex = end
  }
  return blocks
}

export const parseArtifactBlocks = (text: string): ArtifactBlock[] =>
  findBlocks(normalizeArtifactMarkup(text))

export const hasArtifactBlock = (text: string): boolean => parseArtifactBlocks(text).length > 0

const artifactBlockTitle = ({
  title,
  file = '',
  identifier,
}: Pick<ArtifactBlock, 'title' | 'file' | 'identifier'>): string =>
  filled(title) ??
  file
    .split('/')
    .filter((name) => name !== '')
    .at(-1) ??
  identifier

const replaceBlocks = (
  normalized: string,
  blocks: ArtifactBlock[],
  replacement: (block: ArtifactBlock, index: number) => string,
): string => {
  let position = 0
  let text = ''
  for (const [index, block] of blocks.entries()) {
    text += normalized.slice(position, block.start) + replacement(block, index)
    position = block.end
  }
  return text + normalized.slice(position)
}

/** Each block as a link whose number is the block's place in the list. */
export const artifactBlocksToMarkdown = (text: string): { markdown: string; blocks: ArtifactBlock[] } => {
  const normalized = normalizeArtifactMarkup(text)
  const blocks = findBlocks(normalized)
  return {
    markdown: replaceBlocks(
      normalized,
      blocks,
      (block, index) => `[${escapeLinkText(artifactBlockTitle(block))}](artifact:${index})`,
    ),
    blocks,
  }
}

export const artifactIndexFromHref = (href: string): number | null => {
  const digits = /^artifact:(\d+)$/.exec(href)?.[1]
  return digits === undefined ? null : Number(digits)
}

const holdsOpening = (text: string, opening: string): boolean =>
  text.includes(opening) || text.includes(opening.replace('<<', '&lt;&lt;'))

/** Drops a block that is still being written, with all that follows its opening tag. */
const cutOpenBlock = (decoded: string): string => {
  const closing = decoded.lastIndexOf(CLOSING)
  const tailStart = closing < 0 ? 0 : closing + CLOSING.length
  const tag = openingTags()
  tag.lastIndex = tailStart
  const complete = tag.exec(decoded)
  if (complete) return decoded.slice(0, complete.index).trimEnd()
  const typed = decoded.lastIndexOf(OPENING)
  return typed >= tailStart && !decoded.includes('>>', typed) ? decoded.slice(0, typed).trimEnd() : decoded
}

export const cutPartialArtifact = (text: string): string =>
  holdsOpening(text, '<<artifact') ? cutOpenBlock(decodeAndCloseEmptyElements(text)) : text

/** Each block as its title in brackets. */
export const artifactBlocksToText = (text: string): string => {
  if (!holdsOpening(text, OPENING)) return cutPartialArtifact(text)
  const normalized = normalizeArtifactMarkup(text)
  return cutOpenBlock(
    replaceBlocks(normalized, findBlocks(normalized), (block) => `[${artifactBlockTitle(block)}]`),
  )
}

export { artifactBlockTitle as artifactDisplayTitle }
