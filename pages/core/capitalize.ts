export const capitalize = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1)

/** "release-notes" and "release_notes" read "Release Notes". */
export const capitalizeWords = (slug: string): string =>
  slug.split(/[-_]+/).filter(Boolean).map(capitalize).join(' ')
