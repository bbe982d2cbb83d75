/** Keeps the first characters of a longer text and says that it went on: one character more than `limit`. */
export const cutText = (text: string, limit: number): string =>
  // Half of a character that takes two places would show as a replacement sign.
  text.length <= limit ? text : `${text.slice(0, limit).replace(/[\uD800-\uDBFF]$/, '')}…`
