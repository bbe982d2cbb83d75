/** Values that a canvas sent. They may be made to keep the page busy: a list of a billion gaps is quickly sent. */
import { cutText } from '@/core/cut-text'

const LONGEST_TEXT = 10_000

/** Whatever it is, as a text that the page can bear to show. */
export function textOf(value: unknown, otherwise = ''): string {
  if (value === undefined || value === null) return otherwise
  return typeof value === 'object' ? '[object Object]' : cutText(`${value as string | number}`, LONGEST_TEXT)
}

/** The value as JSON, or none when its text would be longer than that. Throws for what JSON can't write. */
export function jsonWithin(value: unknown, mostCharacters: number): string | undefined {
  const tooLong = new Error('Too long')
  let counted = 0
  try {
    const text = JSON.stringify(value, (_key, member: unknown) => {
      counted += 1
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
