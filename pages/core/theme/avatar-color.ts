/** FNV-1a over the text's code units, then mixed so that near texts fall far apart. */
const avatarColorHash = (text: string): number => {
  let hash = 2166136261
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 16777619)
  hash = Math.imul(hash ^ (hash >>> 13), 1540483477)
  return (hash ^ (hash >>> 15)) >>> 0
}

const HUES = Array.from({ length: 12 }, (_, step) => step * 30)
const SATURATIONS = [32, 42, 52]
const LIGHTNESSES = [36, 42, 48]

/** White letters can be read (4.5 : 1) on what is no lighter. */
const GREATEST_LUMINANCE = 0.183

/** `shade`: how much black lies over the colour, in percent. */
function luminance(hue: number, saturation: number, lightness: number, shade: number): number {
  const reach = (saturation * Math.min(lightness, 100 - lightness)) / 100
  const channel = (offset: number) => {
    const place = (offset + hue / 30) % 12
    const light = (lightness - reach * Math.max(-1, Math.min(place - 3, 9 - place, 1))) / 100
    const value = light * (1 - shade / 100)
    return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4
  }
  return 0.2126 * channel(0) + 0.7152 * channel(8) + 0.0722 * channel(4)
}

function look(hue: number, saturation: number, lightness: number) {
  let shade = 0
  while (luminance(hue, saturation, lightness, shade) > GREATEST_LUMINANCE) shade += 3
  return {
    backgroundColor: `hsl(${hue}, ${saturation}%, ${lightness}%)`,
    /** Everybody's letters are white: what is too light for them lies in a shade. */
    backgroundImage: `linear-gradient(rgb(0 0 0 / ${shade}%) 0 0)`,
    color: 'white',
  }
}

export const AVATAR_LOOKS = LIGHTNESSES.flatMap((lightness) =>
  SATURATIONS.flatMap((saturation) => HUES.map((hue) => look(hue, saturation, lightness))),
)

/** The look that a person keeps everywhere: one of 108, chosen by the id. */
export const avatarLook = (text: string): (typeof AVATAR_LOOKS)[number] => {
  const hash = avatarColorHash(text)
  return AVATAR_LOOKS[(((hash >>> 16) % 3) * 3 + ((hash >>> 8) % 3)) * 12 + (hash % 12)]!
}

export const avatarColor = (text: string): string => avatarLook(text).backgroundColor
