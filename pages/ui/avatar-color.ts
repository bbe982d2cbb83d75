/** FNV-1a over the text's code units, then mixed so that near texts fall far apart. */
const avatarColorHash = (text: string): number => {
  let hash = 2166136261
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 16777619)
  hash = Math.imul(hash ^ (hash >>> 13), 1540483477)
  return (hash ^ (hash >>> 15)) >>> 0
}

/** The colour that a person keeps everywhere: one of 108, chosen by the id. */
export const avatarColor = (text: string): string => {
  const hash = avatarColorHash(text)
  const hue = (hash % 12) * 30
  const saturation = [32, 42, 52][(hash >>> 8) % 3]
  const lightness = [36, 42, 48][(hash >>> 16) % 3]
  return `hsl(${hue}, ${saturation}%, ${lightness}%)`
}
