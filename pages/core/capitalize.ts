export const capitalize = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1)

/** "release-notes" and "release_notes" read "Release Notes". */
export const capitalizeWords = (slug: string): string =>
  slug.split(/[-_]+/).filter(Boolean).map(capitalize).join(' ')

/** "create_issue" and "createIssue" hold the same two words. */
export const wordsOf = (identifier: string): string[] =>
  identifier
    .replaceAll(/([a-z\d])([A-Z])/g, '$1 $2')
    .split(/[-_\s]+/)
    .filter(Boolean)
