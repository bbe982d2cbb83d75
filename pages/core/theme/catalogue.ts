/**
 * The colour and spacing themes. Their colours and sizes live in the style sheet, keyed on the attributes
 * `data-color-theme` and `data-spacing` of the document element. `public/theme-init.js` applies the same rules
 * before the first paint; a test holds the two together.
 */
import { lookUp } from '../look-up'

export const COLOR_THEMES = [
  {
    id: 'orvel',
    name: 'Orvel',
    description: 'Confident blue for building what matters',
    preview: { light: '#0969da', dark: '#58a6ff' },
  },
  {
    id: 'blueprint',
    name: 'Blueprint',
    description: 'IDE-inspired layers with signature cyan accents',
    preview: { light: '#22b8cf', dark: '#66d9ef' },
  },
  {
    id: 'deep-focus',
    name: 'Deep Focus',
    description: 'Calm blues for flow state and late-night wins',
    preview: { light: '#4078f2', dark: '#528bff' },
  },
  {
    id: 'creative-spark',
    name: 'Creative Spark',
    description: 'Rich purple for bold ideas and big thinking',
    preview: { light: '#6272a4', dark: '#bd93f9' },
  },
  {
    id: 'power-up',
    name: 'Power Up',
    description: 'Vibrant green for high-energy momentum',
    preview: { light: '#a6e22e', dark: '#a6e22e' },
  },
  {
    id: 'golden-horizon',
    name: 'Golden Horizon',
    description: 'Warm sand and sea tones for steady clarity',
    preview: { light: '#268bd2', dark: '#268bd2' },
  },
  {
    id: 'nordic-clarity',
    name: 'Nordic Clarity',
    description: 'Cool blues for calm, focused work',
    preview: { light: '#5e81ac', dark: '#88c0d0' },
  },
  {
    id: 'city-lights',
    name: 'City Lights',
    description: 'Neon accents for when inspiration strikes',
    preview: { light: '#2e7de9', dark: '#7aa2f7' },
  },
] as const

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
