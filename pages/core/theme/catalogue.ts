/**
 * The colour and spacing themes. Their colours and sizes live in the style sheet, keyed on the attributes
 * `data-color-theme` and `data-spacing` of the document element. `public/theme-init.js` applies the same rules
 * before the first paint; a test holds the two together.
 */
import { capitalizeWords } from '../capitalize'
import { lookUp } from '../look-up'

const colorTheme = <Id extends string>(id: Id, description: string, light: string, dark: string) => ({
  id,
  name: capitalizeWords(id),
  description,
  preview: { light, dark },
})

export const COLOR_THEMES = [
  colorTheme('orvel', 'Confident blue for building what matters', '#0969da', '#58a6ff'),
  colorTheme('blueprint', 'IDE-inspired layers with signature cyan accents', '#22b8cf', '#66d9ef'),
  colorTheme('deep-focus', 'Calm blues for flow state and late-night wins', '#4078f2', '#528bff'),
  colorTheme('creative-spark', 'Rich purple for bold ideas and big thinking', '#6272a4', '#bd93f9'),
  colorTheme('power-up', 'Vibrant green for high-energy momentum', '#a6e22e', '#a6e22e'),
  colorTheme('golden-horizon', 'Warm sand and sea tones for steady clarity', '#268bd2', '#268bd2'),
  colorTheme('nordic-clarity', 'Cool blues for calm, focused work', '#5e81ac', '#88c0d0'),
  colorTheme('city-lights', 'Neon accents for when inspiration strikes', '#2e7de9', '#7aa2f7'),
]

export type ColorThemeId = (typeof COLOR_THEMES)[number]['id']
const DEFAULT_COLOR_THEME: ColorThemeId = 'orvel'

/** Ids of an earlier catalogue, still found in storage. */
export const LEGACY_COLOR_THEME_IDS: Readonly<Record<string, ColorThemeId>> = {
  'blame-game': 'blueprint',
  'existential-dread': 'deep-focus',
  'garlic-free-zone': 'creative-spark',
  'syntax-sugar-rush': 'power-up',
  'desert-oracle': 'golden-horizon',
  'fjord-chic': 'nordic-clarity',
  'ramen-run': 'city-lights',
}

const isColorThemeId = (id: string | null): id is ColorThemeId =>
  COLOR_THEMES.some((theme) => theme.id === id)

/** What a stored id means today. */
export const currentColorTheme = (stored: string | null): ColorThemeId => {
  const id = lookUp(LEGACY_COLOR_THEME_IDS, stored ?? '') ?? stored
  return isColorThemeId(id) ? id : DEFAULT_COLOR_THEME
}

export const SPACING_THEMES = [
  { id: 'comfortable', name: 'Comfortable', description: 'Room to breathe for relaxed reading' },
  { id: 'cozy', name: 'Cozy', description: 'A steady balance for everyday work' },
  { id: 'compact', name: 'Compact', description: 'More on screen for busy days' },
] as const

export type SpacingThemeId = (typeof SPACING_THEMES)[number]['id']
const DEFAULT_SPACING_THEME: SpacingThemeId = 'cozy'

export const currentSpacingTheme = (stored: string | null): SpacingThemeId =>
  SPACING_THEMES.find((theme) => theme.id === stored)?.id ?? DEFAULT_SPACING_THEME
