/** Values that people write as text in settings. */

/** Digits beyond what numbers hold exactly, outside texts: read and written again, such a number is another one. */
function hasLongNumber(json: string): boolean {
  const numbers = json.replaceAll(/"(?:[^"\\]|\\.)*"/g, '""').match(/-?\d+(?![\d.eE])/g) ?? []
  return numbers.some((digits) => !Number.isSafeInteger(Number(digits)))
}

/** The value that a text is the JSON of; else the text, also where a value would lose digits. */
export function readJson(text: string): unknown {
  try {
    const value: unknown = JSON.parse(text)
    return hasLongNumber(text) ? text : value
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
