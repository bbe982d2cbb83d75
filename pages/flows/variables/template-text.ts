/**
 * Settings of steps are texts in which values of earlier steps stand between double braces:
 * "Hello {{ trigger.input.name }}". The service fills them in when the flow runs.
 */

type TemplateSegment = { text: string } | { expression: string }

/** Braces around nothing but blanks stay text. Takes time linear to the text, whatever it holds. */
export function splitTemplate(template: string): TemplateSegment[] {
  const segments: TemplateSegment[] = []
  let textStart = 0
  const addText = (end: number) => {
    if (end > textStart) segments.push({ text: template.slice(textStart, end) })
  }
  let open = template.indexOf('{{')
  while (open !== -1) {
    const close = template.indexOf('}', open)
    if (close === -1) break
    const expression = template.slice(open + 2, close).trim()
    if (expression && template[close + 1] === '}') {
      addText(open)
      segments.push({ expression })
      textStart = close + 2
    }
    open = template.indexOf('{{', Math.max(textStart, close + 1))
  }
  addText(template.length)
  return segments
}

/** The one form in which references are written. */
export const writeReference = (expression: string): string => `{{ ${expression} }}`

export const isTemplate = (value: unknown): value is string =>
  typeof value === 'string' && value.includes('{{')

export interface SuggestionTrigger {
  query: string
  /** Where the braces or the at sign stand, which the chosen variable replaces with what follows them. */
  start: number
}

const IN_BRACES = /\{\{([^{}]*)$/
const AFTER_AT = /(?:^|[\s([{,:])(@([\w.]*))$/

/** What is being looked for in the text before the caret. Of braces and an at sign, the later one counts. */
export function findSuggestionTrigger(beforeCaret: string): SuggestionTrigger | undefined {
  const braces = IN_BRACES.exec(beforeCaret)
  const at = AFTER_AT.exec(beforeCaret)
  const atStart = at ? beforeCaret.length - at[1]!.length : -1
  if (at && atStart > (braces?.index ?? -1)) return { query: at[2]!, start: atStart }
  return braces ? { query: braces[1]!.trimStart(), start: braces.index } : undefined
}
