/** Values that a canvas sent. They may be made to keep the page busy: a list of a billion gaps is quickly sent. */
import { cutText } from '@/core/cut-text'
import { CanvasRpcError } from './canvas-protocol'

const LONGEST_TEXT = 10_000

/** Whatever it is, as a text that the page can bear to show. */
export function textOf(value: unknown, otherwise = ''): string {
  if (value === undefined || value === null) return otherwise
  return typeof value === 'object' ? '[object Object]' : cutText(`${value as string | number}`, LONGEST_TEXT)
}

/** It stands whole before the user, and drawing a longer one would stop the page for seconds. */
const LONGEST_LINK = 100_000

/** The address of a site. */
export function linkOf(value: unknown): string {
  const text = typeof value === 'string' && value.length <= LONGEST_LINK ? value : ''
  if (!URL.canParse(text)) throw new CanvasRpcError('invalid_request', 'Invalid URL')
  const { protocol, href } = new URL(text)
  if (!['https:', 'http:'].includes(protocol))
    throw new CanvasRpcError('invalid_request', 'Only http(s) links can be opened')
  return href
}

/** How long a text gets by the value at least, before anything is known of its members. */
function leastLength(value: unknown, mostCharacters: number): number {
  if (typeof value === 'string') return value.length
  if (ArrayBuffer.isView(value)) return 'length' in value ? 4 * Number(value.length) : 0
  if (!Array.isArray(value)) return 0
  const { length } = value
  // A gap is written as "null". To visit it takes long, to count them doesn't.
  return 2 * length > mostCharacters ? 2 * length : 5 * length - 3 * Object.keys(value).length
}

/** The value as JSON, or none when its text would be longer than that. Throws for what JSON can't write. */
export function jsonWithin(value: unknown, mostCharacters: number): string | undefined {
  const tooLong = new Error('Too long')
  let counted = 0
  try {
    const text = JSON.stringify(value, function (this: unknown, key, member: unknown) {
      counted += leastLength(member, mostCharacters) + (Array.isArray(this) ? 0 : key.length)
      if (counted > mostCharacters) throw tooLong
      return member
    })
    return text === undefined || text.length <= mostCharacters ? text : undefined
  } catch (thrown) {
    // The engine has limits of its own, for lengths and for depths.
    if (thrown === tooLong || thrown instanceof RangeError) return undefined
    throw thrown
  }
}

const MOST_LEVELS = 20

const isDeeper = (value: unknown, levels: number): boolean =>
  typeof value === 'object' &&
  value !== null &&
  (levels === 0 || Object.values(value).some((member) => isDeeper(member, levels - 1)))

/** What turns the text around it, or is there without being seen; the sign behind an emoji only colours that. */
const UNSEEN = /[\p{Cf}\p{Zl}\p{Zp}\u2800]|(?<!\p{Extended_Pictographic})\p{Default_Ignorable_Code_Point}/gu

const escaped = (unseen: string): string =>
  unseen
    .split('')
    .map((unit) => `\\u${unit.charCodeAt(0).toString(16).padStart(4, '0')}`)
    .join('')

/**
 * The value as JSON that reads as what it is. Far down, the blanks before each line would be more than the page can
 * bear.
 */
export const jsonToRead = (value: unknown): string =>
  JSON.stringify(value, null, isDeeper(value, MOST_LEVELS) ? 0 : 2).replace(UNSEEN, escaped)
