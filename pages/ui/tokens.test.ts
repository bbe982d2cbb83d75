/*
 * Works out from the text of the style sheet, without a browser, whether its colours can be read.
 * For each palette and mode, `tokensOf` collects the custom properties, `colour` resolves them to
 * numbers, `over` lays a tint on its ground, and `contrast` is held against the minimum in
 * `rules`. Two more tests look for each palette's selectors and check the avatar colours. The
 * sheet is read by patterns, so its layout matters as well as its content.
 */
import { readFileSync } from 'node:fs'
import { describe, expect, test } from 'vitest'
import { COLOR_THEMES } from '@/core/theme/catalogue'
import { AVATAR_LOOKS } from '@/core/theme/avatar-color'

type Tokens = Record<string, string>
/** Red, green, blue and opacity, each from 0 to 1. */
type Colour = [number, number, number, number]

/**
 * Comments go first, so that a brace or a token named in one is not taken for a rule.
 */
const sheet = readFileSync(new URL('./tokens.css', import.meta.url), 'utf8').replaceAll(/\/\*[^]*?\*\//g, '')

/** What the sheet gives to a document element with these classes and attributes, later rules last. */
const tokensOf = (palette: string, dark: boolean): Tokens => {
  // The order stands in for the cascade: `Object.fromEntries` keeps the last value of a repeated
  // name, so a palette overrides `:root`, and the dark rules override both.
  const selectors = [
    ':root',
    `[data-color-theme='${palette}']`,
    ...(dark ? [':root.dark', `:root.dark[data-color-theme='${palette}']`] : []),
  ]
  // Sees only rules that begin a line with `:root` or `[data-`, and ends each at its first closing
  // brace. One entry of the selector list must then equal the wanted selector exactly.
  const rules = [...sheet.matchAll(/^((?::root|\[data-)[^{]*) \{([^}]*)\}/gm)]
  return Object.fromEntries(
    selectors
      .flatMap((selector) => rules.filter((rule) => rule[1]!.split(/,\s+/).includes(selector)))
      .flatMap((rule) => [...rule[2]!.matchAll(/(--[\w-]+):\s*([^;]+);/g)])
      .map((declaration) => [declaration[1]!, declaration[2]!]),
  )
}

/**
 * Follows `var()` and `color-mix()` down to six hex digits. A token that the sheet lacks arrives
 * as undefined, matches no pattern and ends in the error, so a misspelt name cannot pass
 * unnoticed.
 */
const colour = (tokens: Tokens, value: string): Colour => {
  if (value === 'transparent') return [0, 0, 0, 0]
  const name = /^var\((--[\w-]+)\)$/.exec(value)?.[1]
  if (name) return colour(tokens, tokens[name]!)
  const mixed = /^color-mix\(in srgb, (.+) (\d+)%, (.+)\)$/.exec(value)
  if (mixed) {
    const [first, share, second] = [
      colour(tokens, mixed[1]!),
      Number(mixed[2]) / 100,
      colour(tokens, mixed[3]!),
    ]
    // Mixed with `transparent`, a colour keeps its channels and takes the share as its opacity:
    // 10% becomes 0.1. Otherwise the mix equals laying it over the second: 20% white in black
    // gives 0.2 in each channel.
    return second[3] === 0
      ? [first[0], first[1], first[2], share]
      : over([first[0], first[1], first[2], share], second)
  }
  const digits = /^#([\da-f]{6})$/.exec(value)?.[1]
  if (!digits) throw new Error(`Not a colour that this test reads: ${value}`)
  return [...[0, 2, 4].map((at) => Number.parseInt(digits.slice(at, at + 2), 16) / 255), 1] as Colour
}

const over = (top: Colour, ground: Colour): Colour =>
  [0, 1, 2, 3].map((at) => top[at]! * top[3] + ground[at]! * (1 - top[3])) as Colour

/**
 * Ignores the opacity, so a translucent colour has to be laid on its ground with `over` before it
 * comes here.
 */
const luminance = (shown: Colour): number => {
  const [red, green, blue] = shown.map((part) =>
    part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4,
  )
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!
}

/**
 * Sorting makes the order of the arguments irrelevant. White against black gives 1.05 / 0.05 = 21,
 * the highest ratio; equal colours give 1.
 */
const contrast = (one: Colour, other: Colour): number => {
  const [light, dark] = [luminance(one), luminance(other)].sort((a, b) => b - a)
  return (light! + 0.05) / (dark! + 0.05)
}

const surfaces = ['surface-chrome', 'background', 'surface-main', 'surface-raised', 'surface-sunken']
/**
 * Read from the sheet, so a hue that is added there is tested without a change here.
 */
const hues = [...sheet.matchAll(/--color-(hue-\w+)/g)].map((match) => match[1]!)

const meanings = ['success', 'warning', 'danger', 'info']
const content = ['background', 'surface-main', 'surface-raised']

interface Rule {
  inks: string[]
  grounds: string[]
  /** What lies between them: a token, or a tenth of the ink itself, as on a badge. */
  between?: string
  least: number
}

/** What may stand on what, and the contrast that WCAG 2.2 (AA) asks of it. */
const rules: Rule[] = [
  { inks: ['foreground', 'muted-foreground'], grounds: surfaces, between: 'selected', least: 4.5 },
  { inks: ['faint-foreground', 'primary', ...meanings, ...hues], grounds: surfaces, least: 4.5 },
  { inks: [...meanings, ...hues], grounds: content, between: 'its own tint', least: 4.5 },
  { inks: ['primary'], grounds: ['primary-soft'], least: 4.5 },
  { inks: ['primary-foreground'], grounds: ['primary'], least: 4.5 },
  { inks: ['danger-foreground'], grounds: ['danger'], least: 4.5 },
  { inks: ['accent-foreground'], grounds: ['accent'], least: 4.5 },
  { inks: ['border-control', 'ring'], grounds: surfaces, least: 3 },
]

describe.each(COLOR_THEMES.map((theme) => theme.id))('the palette %s', (palette) => {
  test.each(['light', 'dark'])('is readable in %s mode', (mode) => {
    const tokens = tokensOf(palette, mode === 'dark')
    const of = (name: string) => colour(tokens, `var(--${name})`)
    // Collects every pair that falls short instead of stopping at the first, so one run names them
    // all.
    const tooFaint = rules.flatMap(({ inks, grounds, between, least }) =>
      inks.flatMap((name) =>
        grounds.flatMap((ground) => {
          const ink = of(name)
          // Without `between` the ground is laid on itself, which leaves an opaque colour as it
          // is.
          const tint: Colour =
            between === 'its own tint' ? [ink[0], ink[1], ink[2], 0.1] : of(between ?? ground)
          const value = contrast(ink, over(tint, of(ground)))
          return value < least ? [`${name} on ${ground}: ${value.toFixed(2)}, not ${least}`] : []
        }),
      ),
    )
    expect(tooFaint).toEqual([])
  })
})

test('every palette has colours of its own in both modes, also for a sample within the page', () => {
  const own = COLOR_THEMES.flatMap(({ id }) => [
    `[data-color-theme='${id}']`,
    `.dark [data-color-theme='${id}']`,
  ])
  // Each selector must begin a line and be followed directly by the brace, so in a list of
  // selectors it has to come last.
  expect(own.filter((selector) => !sheet.includes(`\n${selector} {`))).toEqual([])
})

/**
 * Reads whole numbers only, with a hue below 360. For `hsl(90, 52%, 48%)`, chroma is 0.4992 and
 * side 0.2496; the second row of the table applies, and the result is 0.48, 0.7296, 0.2304.
 */
const hsl = (text: string): Colour => {
  const [hue, saturation, lightness] = text.match(/\d+/g)!.map(Number) as [number, number, number]
  const chroma = ((1 - Math.abs(lightness / 50 - 1)) * saturation) / 100
  const side = chroma * (1 - Math.abs(((hue / 60) % 2) - 1))
  const order = [
    [chroma, side, 0],
    [side, chroma, 0],
    [0, chroma, side],
    [0, side, chroma],
    [side, 0, chroma],
    [chroma, 0, side],
  ][Math.floor(hue / 60)]!
  return [...order.map((part) => part + lightness / 100 - chroma / 2), 1] as Colour
}

test('white letters can be read on each of the 108 avatar colours', () => {
  const faint = AVATAR_LOOKS.filter(({ backgroundColor, backgroundImage, color }) => {
    // The first percentage in the image counts as a share of black over the colour: 20% leaves 0.8
    // of each channel.
    const shade = Number(backgroundImage.match(/(\d+)%/)![1]) / 100
    const [red, green, blue] = hsl(backgroundColor)
    const ground: Colour = [red * (1 - shade), green * (1 - shade), blue * (1 - shade), 1]
    return color !== 'white' || contrast(ground, [1, 1, 1, 1]) < 4.5
  })
  // The count of distinct colours is compared too, since an empty catalogue would have no faint
  // ones either.
  expect([new Set(AVATAR_LOOKS.map(({ backgroundColor }) => backgroundColor)).size, faint]).toEqual([108, []])
})
