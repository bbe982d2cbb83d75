/** Values that people write as text in settings. */

/** Without the zeros around them: two ways to write one number have the same. */
const digitsOf = (number: string): string | undefined =>
  /^0*(\d*[1-9])?/.exec(number.replace(/e.*/i, '').replaceAll(/\D/g, ''))?.[1]

/** Whether a text is a number that stays the same when it is read and written again. */
export function isExactNumber(text: string): boolean {
  const number = Number(text)
  return text.trim() !== '' && Number.isFinite(number) && digitsOf(text) === digitsOf(String(number))
}

/** Such numbers have to stand in quotes. */
export const hasInexactNumber = (json: string): boolean =>
  (json.replaceAll(/"(?:[^"\\]|\\.)*"/g, '').match(/\d[\d.eE+-]*/g) ?? []).some((one) => !isExactNumber(one))

/** The value that a text is the JSON of; else the text, also where a value would lose digits. */
export function readJson(text: string): unknown {
  try {
    const value: unknown = JSON.parse(text)
    return hasInexactNumber(text) ? text : value
  } catch {
    // Half-written JSON is text.
    return text
  }
}

/** A text as it is, nothing as an empty text, any other value as JSON: an agent may have written a setting, or an older version. */
export const writeText = (value: unknown, indent?: number): string =>
  typeof value === 'string'
    ? value
    : value === undefined || value === null
      ? ''
      : JSON.stringify(value, null, indent)
