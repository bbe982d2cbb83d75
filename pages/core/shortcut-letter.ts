/** What a key of a shortcut means: keyboards that write no Latin letters have one on each key all the same. */
export const shortcutLetter = ({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>): string =>
  (key.length === 1 && key > '~' ? code.replace(/^Key/, '') : key).toLowerCase()
