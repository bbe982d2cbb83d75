/** What the addresses of attachments tell about them. */
import { shownFileName } from '@/core/markup/shown-file-name'
import { decodePercentEscapes } from '@/core/markup/links'

const IMAGE_ENDING = /\.(?:png|jpe?g|gif|webp|svg|bmp|avif)$/

const withoutQuery = (text: string): string => text.replace(/\?.*$/s, '')
const lastSegment = (path: string): string => path.slice(path.lastIndexOf('/') + 1)

export const isImageUrl = (url: string): boolean => IMAGE_ENDING.test(withoutQuery(url).toLowerCase())

export const isImageKey = (key: string): boolean =>
  IMAGE_ENDING.test(withoutQuery(lastSegment(key)).toLowerCase())

export function fileNameFromUrl(url: string): string {
  // Its path is the file itself.
  const [, type] = /^data:\w+\/(\w+)/.exec(url) ?? []
  if (type) return `image.${type}`
  const base = typeof location === 'undefined' ? undefined : location.origin
  // A storage key is no address: a "#" in it belongs to the name.
  const isAddress = /^(?:[a-z][a-z\d+.-]*:|\/)/i.test(url) && URL.canParse(url, base)
  const path = isAddress ? new URL(url, base).pathname : withoutQuery(url)
  return shownFileName(decodePercentEscapes(lastSegment(path))) || 'file'
}
