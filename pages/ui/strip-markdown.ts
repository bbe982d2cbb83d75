const REPLACEMENTS: [RegExp, string][] = [
  [/\*\*(.+?)\*\*/g, '$1'],
  [/(?<!\w)__(.+?)__(?!\w)/g, '$1'],
  [/\*(.+?)\*/g, '$1'],
  [/(?<!\w)_(.+?)_(?!\w)/g, '$1'],
  [/~~(.+?)~~/g, '$1'],
  [/`([^`\n]+)`/g, '$1'],
  [/^#{1,6}\s+/gm, ''],
  [/\[([^[\]\n]+)\]\([^)\n]+\)/g, '$1'],
]

/** Plain text for previews of one line. Lists, quotes and code fences stay as they are. */
export const stripMarkdown = (text: string): string =>
  REPLACEMENTS.reduce((plain, [pattern, replacement]) => plain.replace(pattern, replacement), text)
