/** Pictures that stand in a message's text as data: agents and pastes leave them there. */
import { outsideCode } from '@/core/markup/code-spans'

/** Each kind of picture begins alike in base64. */
const KINDS = { iVBORw0KGgo: 'png', '/9j/': 'jpeg' } as const
const SHORTEST_RUN = 200

const withoutSpace = (text: string): string => text.replaceAll(/\s+/g, '')

export function toImageDataUrl(text: string): string | null {
  const trimmed = text.trim()
  if (trimmed.startsWith('data:image/')) return withoutSpace(trimmed)
  const kind = Object.entries(KINDS).find(([prefix]) => trimmed.startsWith(prefix))?.[1]
  const data = kind ? withoutSpace(trimmed) : ''
  return data.length >= SHORTEST_RUN ? `data:image/${kind};base64,${data}` : null
}

const MARKDOWN_IMAGE = /!\[[^\]\n]{0,500}\]\(\s*(data:image\/[\w.+-]{1,40};base64,[A-Za-z0-9+/=\s]+)\)/g
const DATA_URL_HEAD = /data:image\/[\w.+-]{1,40};base64,/g
const DATA_LINE = /[A-Za-z0-9+/]*={0,2}/y

/**
 * Where data that begins at the place ends: at its padding or at a blank. It goes on in the next line only when that
 * holds nothing else, so that the words after a picture stay words.
 */
function endOfData(text: string, start: number): number {
  let end = start
  for (let from = start; ;) {
    DATA_LINE.lastIndex = from
    const line = DATA_LINE.exec(text)?.[0] ?? ''
    const lineEnd = from + line.length
    const isWhole = /^(?:\r?\n|$)/.test(text.slice(lineEnd, lineEnd + 2))
    if (from > start && (!isWhole || line === '')) return end
    end = lineEnd
    if (line.endsWith('=') || !isWhole || end >= text.length) return end
    from = text.indexOf('\n', end) + 1
  }
}

/** Takes the pictures out of the text, each once. In code, data is a part of what it says. */
export function extractInlineImages(text: string): { cleanedText: string; dataUrls: string[] } {
  const found = new Set<string>()
  const collect = (data: string): boolean => {
    const url = toImageDataUrl(data)
    if (url) found.add(url)
    return url !== null
  }
  /** Takes out what begins with one of the heads. */
  const takeOut = (source: string, heads: RegExp): string => {
    let rest = ''
    let written = 0
    for (const { 0: head, index } of source.matchAll(heads)) {
      if (index < written) continue
      const end = endOfData(source, head.startsWith('data:') ? index + head.length : index)
      if (!collect(source.slice(index, end))) continue
      rest += source.slice(written, index)
      written = end
    }
    return rest + source.slice(written)
  }
  if (!/data:image\/|iVBORw0KGgo|\/9j\//.test(text)) return { cleanedText: text, dataUrls: [] }

  const cleanedText = outsideCode(text, (prose) => {
    const withoutMarkdown = prose.replaceAll(MARKDOWN_IMAGE, (image, url: string) =>
      collect(url) ? '' : image,
    )
    const withoutUrls = takeOut(withoutMarkdown, DATA_URL_HEAD)
    return Object.keys(KINDS)
      .reduce((rest, prefix) => takeOut(rest, new RegExp(prefix, 'g')), withoutUrls)
      .replaceAll(/(?<![ \t])[ \t]+(?=\r?\n)/g, '')
      .replaceAll(/\n{3,}/g, '\n\n')
  }).trim()
  return { cleanedText, dataUrls: [...found] }
}
