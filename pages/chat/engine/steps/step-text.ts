/** Pieces that the labels of tool steps are made of. */
import { capitalize } from '@/core/capitalize'
import { cutText } from '@/core/cut-text'
import { isRecord, type JsonRecord, textValue } from '@/core/json-record'

export const LABEL_LIMIT = 60
export const TITLE_LIMIT = 200

/** "list_pull-requests" gives "List Pull Requests". */
export const titleWords = (name: string, separator = /[_-]+/): string =>
  name
    .split(separator)
    .filter((word) => word !== '')
    .map(capitalize)
    .join(' ')

export const lastPathSegment = (path: string): string =>
  path
    .replaceAll('\\', '/')
    .split('/')
    .findLast((segment) => segment !== '') ?? path

/** One path by its name, several by the first one's and how many follow. */
export const pathsLabel = (paths: readonly string[]): string | undefined => {
  const [first, ...others] = paths
  if (first === undefined) return undefined
  return others.length === 0 ? lastPathSegment(first) : `${lastPathSegment(first)} +${others.length}`
}

/** The host and path of an address. */
export const shortUrlLabel = (url: string, limit = 40): string => {
  const address = URL.canParse(url) ? new URL(url) : null
  if (!address) return cutText(url, limit)
  const path = address.pathname === '/' ? '' : address.pathname
  return cutText(`${address.hostname.replace(/^www\./, '')}${path}`, limit)
}

export const actionOf = (call: JsonRecord | null): string | undefined =>
  textValue(call?.action)?.toLowerCase()

/** Of a call with several actions: "Navigate + click", or how many there are when that would be long. */
export const actionStackTitle = (
  family: string,
  { actions }: JsonRecord,
  wordFor: (action: string) => string,
): string | undefined => {
  if (!Array.isArray(actions) || actions.length === 0) return undefined
  const words = actions
    .map((entry) => actionOf(isRecord(entry) ? entry : null))
    .filter((action) => action !== undefined)
    .map(wordFor)
  if (words.length === 0) return `${family} ×${actions.length}`
  const title = words.join(' + ')
  return words.length > 1 && title.length > LABEL_LIMIT ? `${family} ×${words.length}` : capitalize(title)
}
