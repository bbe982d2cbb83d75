/** Message text may arrive with its angle brackets escaped; an escaped entity ends as that entity. */
export const decodeMarkupEntities = (text: string): string =>
  text.replaceAll('&lt;', '<').replaceAll('&gt;', '>').replaceAll('&amp;', '&')

/** Whether a text can hold any of the system's own markup. */
export const mayHoldMarkup = (text: string): boolean => text.includes('<<') || text.includes('&lt;&lt;')
