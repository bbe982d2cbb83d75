/** Placeholders that the backend puts in place of personal data: `<<email::1>>`. */
import { splitCode } from './code-spans'
import { decodeMarkupEntities } from './entities'

/** Like all markup it may come with its angle brackets escaped. */
const PII_PLACEHOLDER_PATTERN = /(?:<<|&lt;&lt;)\w+::\w+(?:>>|&gt;&gt;)/g

/** A whole placeholder, brackets included, and its revealed value. */
export type PiiValues = Readonly<Record<string, string>>

const MARKDOWN_SPECIALS = /[\\`[\]<>*_~&]/g

export const revealPiiPlaceholders = (text: string, values: PiiValues): string =>
  text.replaceAll(
    PII_PLACEHOLDER_PATTERN,
    (placeholder) => values[decodeMarkupEntities(placeholder)] || placeholder,
  )

/** In code a value stands as it is; elsewhere it is a link that tells what it stands for. */
export const piiPlaceholdersToLinks = (text: string, values: PiiValues): string => {
  if (!text.includes('::')) return text
  return splitCode(text)
    .map((part) =>
      part.isCode
        ? revealPiiPlaceholders(part.text, values)
        : part.text.replaceAll(PII_PLACEHOLDER_PATTERN, (written) => {
            const placeholder = decodeMarkupEntities(written)
            const value = values[placeholder] || placeholder
            const shown = value.replaceAll(MARKDOWN_SPECIALS, String.raw`\$&`)
            return `[${shown}](pii:${placeholder.slice(2, -2)})`
          }),
    )
    .join('')
}

export const collectPiiPlaceholders = (texts: readonly string[]): string[] => {
  const written = texts.flatMap((text) => text.match(PII_PLACEHOLDER_PATTERN) ?? [])
  return [...new Set(written.map(decodeMarkupEntities))].sort()
}

/**
 * What the sender typed in the places that the backend's copy of the message hides; null when the copy is of
 * another text. Each value is as short as the text between the placeholders allows.
 */
export const extractPiiValues = (typed: string, stored: string): PiiValues | null => {
  const [text, template] = [decodeMarkupEntities(typed), decodeMarkupEntities(stored)]
  const placeholders = template.match(PII_PLACEHOLDER_PATTERN) ?? []
  const [start = '', ...pieces] = template.split(PII_PLACEHOLDER_PATTERN)
  if (!text.startsWith(start)) return null
  if (placeholders.length === 0) return text === template ? {} : null
  const values: Record<string, string> = {}
  let position = start.length
  for (const [index, piece] of pieces.entries()) {
    const isLast = index === pieces.length - 1
    const end = isLast ? text.length - piece.length : text.indexOf(piece, position + 1)
    if (end <= position || !text.startsWith(piece, end)) return null
    values[placeholders[index]!] = text.slice(position, end)
    position = end + piece.length
  }
  return values
}

/** The texts of an agent's steps in which placeholders may stand. */
export const traceStepTexts = (
  steps: readonly { type: string; content?: string | undefined; arguments?: string | undefined }[],
): string[] =>
  steps.map((step) =>
    step.type === 'thought' || step.type === 'message' ? (step.content ?? '') : (step.arguments ?? ''),
  )
