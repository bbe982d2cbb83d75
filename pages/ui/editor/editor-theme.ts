/** Gives code editors the colours of the page, whichever palette and mode it shows. */
import type * as Monaco from 'monaco-editor/editor/editor.api'
import { useCallback, useEffect, useMemo } from 'react'
import { useColorTheme } from '@/core/theme/color-theme'
import { useThemeMode } from '@/core/theme/theme-mode'
import { useAsyncValue } from '@/core/use-async-value'
import { loadCodeEditor } from './code-editor'

export const EDITOR_FONT_FAMILY =
  '"JetBrains Mono", "JetBrains Mono Variable", "Fira Code", "Cascadia Code", Menlo, monospace'

type EditorThemeName = 'app-light' | 'app-dark'
type EditorApi = typeof Monaco

/**
 * Clamps before it rounds, so a channel outside 0 to 255 still gives two digits: 300 becomes `ff`,
 * -4 becomes `00`, and 5 is padded to `05`.
 */
const hexPair = (value: number): string =>
  Math.round(Math.min(Math.max(value, 0), 255))
    .toString(16)
    .padStart(2, '0')

/**
 * Opacity runs from 0 to 1 and adds a fourth pair only below 1: 0.5 gives 127.5, rounded to 128,
 * so `80`. An opaque colour keeps six digits.
 */
const hexColor = (channels: readonly number[], opacity = 1): string =>
  `#${[...channels, ...(opacity < 1 ? [opacity * 255] : [])].map(hexPair).join('')}`

/** The colour with another opacity. */
export const withAlpha = (color: string, opacity: number): string =>
  color.slice(0, 7) + hexPair(Math.min(Math.max(opacity, 0), 1) * 255)

/**
 * Three, six or eight digits pass, in lower case, and `#ABC` has each digit doubled to `#aabbcc`.
 * Any other count gives undefined, so that the next reader gets its turn.
 */
const normalizeHexColor = (text: string): string | undefined => {
  const digits = /^#([\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/i.exec(text)?.[1]?.toLowerCase()
  if (!digits) return undefined
  return `#${digits.length === 3 ? digits.replaceAll(/./g, '$&$&') : digits}`
}

const RGB = /^rgba?\(\s*([\d.]+)\s*,\s*([\d.]+)\s*,\s*([\d.]+)\s*(?:,\s*([\d.]+)\s*)?\)$/

const rgbColorToHex = (text: string): string | undefined => {
  const [, red, green, blue, opacity = 1] = RGB.exec(text) ?? []
  return red === undefined ? undefined : hexColor([Number(red), Number(green), Number(blue)], Number(opacity))
}

/**
 * The sRGB curve from linear light to 0 to 255: a straight line near black, a power above it.
 * Linear 0.5 comes out at about 188. OKLCH can name colours that sRGB lacks, so each channel is
 * clamped first.
 */
const encodeSrgb = (linear: number): number => {
  const value = Math.min(Math.max(linear, 0), 1)
  return 255 * (value <= 0.003_130_8 ? 12.92 * value : 1.055 * value ** (1 / 2.4) - 0.055)
}

/**
 * Goes from Oklab to cone responses, cubes them and mixes linear red, green and blue from them.
 * With `a` and `b` at 0 the three cubes are equal, and the factors of each row add up to about 1,
 * so a grey stays grey: lightness 0.985 gives about 0.956 linear and 250 in each channel.
 */
const oklabToSrgb255 = (lightness: number, a: number, b: number): number[] => {
  const l = (lightness + 0.396_337_777_4 * a + 0.215_803_757_3 * b) ** 3
  const m = (lightness - 0.105_561_345_8 * a - 0.063_854_172_8 * b) ** 3
  const s = (lightness - 0.089_484_177_5 * a - 1.291_485_548 * b) ** 3
  return [
    4.076_741_662_1 * l - 3.307_711_591_3 * m + 0.230_969_929_2 * s,
    -1.268_438_004_6 * l + 2.609_757_401_1 * m - 0.341_319_396_5 * s,
    -0.004_196_086_3 * l - 0.703_418_614_7 * m + 1.707_614_701 * s,
  ].map(encodeSrgb)
}

/**
 * Takes a lightness with or without a percent sign, a plain chroma, a hue in degrees that may be
 * negative, and an opacity after a slash. Keywords such as `none` do not match.
 */
const OKLCH = /^oklch\(\s*([\d.]+)%?\s+([\d.]+)\s+(-?[\d.]+)(?:deg)?\s*(?:\/\s*([\d.]+)(%?)\s*)?\)$/i

const oklchColorToHex = (text: string): string | undefined => {
  const [, light, chroma, hue, opacity = '1', percent] = OKLCH.exec(text) ?? []
  if (light === undefined) return undefined
  // 62.3 is taken as a percentage and becomes 0.623, while 0.985 stays as it is.
  const lightness = Number(light) > 1 ? Number(light) / 100 : Number(light)
  const angle = (Number(hue) * Math.PI) / 180
  return hexColor(
    oklabToSrgb255(lightness, Number(chroma) * Math.cos(angle), Number(chroma) * Math.sin(angle)),
    percent ? Number(opacity) / 100 : Number(opacity),
  )
}

/** The editor takes colours in this form alone. */
export const cssColorToEditorHex = (color: string, fallback: string): string => {
  const text = color.trim()
  return normalizeHexColor(text) ?? rgbColorToHex(text) ?? oklchColorToHex(text) ?? fallback
}

/** The colour as the browser resolves it, for a property that names others or mixes them. */
function probeColor(property: string): string {
  const probe = document.createElement('div')
  probe.style.cssText = `position:absolute;visibility:hidden;pointer-events:none;background-color:var(${property})`
  document.documentElement.append(probe)
  // The computed style follows the element, so the colour is read while the probe is still in the
  // document.
  const color = getComputedStyle(probe).backgroundColor
  probe.remove()
  return color
}

export function resolveCssColorVar(property: string, fallback: string): string {
  if (typeof document === 'undefined') return fallback
  const value = getComputedStyle(document.documentElement).getPropertyValue(property)
  // The property's own text is tried first, as that needs no extra element. A value that none of
  // the readers takes, such as a `color-mix()`, goes through the probe.
  return cssColorToEditorHex(value, '') || cssColorToEditorHex(probeColor(property), fallback)
}

const FALLBACKS = {
  dark: {
    background: '#0d1218',
    foreground: '#e4e8ef',
    mutedForeground: '#98a0b0',
    muted: '#161c26',
    border: '#2a3140',
    accent: '#243044',
    primary: '#7aa7e8',
  },
  light: {
    background: '#ffffff',
    foreground: '#3a3f4a',
    mutedForeground: '#6b7280',
    muted: '#f7f8fa',
    border: '#d8dde6',
    accent: '#e8eef8',
    primary: '#3b6fd4',
  },
}

/**
 * Worked out once, when the module loads, so these do not follow the page's palette, and
 * `withAlpha` has to be defined above them. Changed text is less transparent than its line and so
 * stands out in it.
 */
const DIFF_COLORS = {
  dark: {
    removedLine: withAlpha('#e06c75', 0.18),
    removedText: withAlpha('#e06c75', 0.32),
    insertedLine: withAlpha('#7fd99a', 0.16),
    insertedText: withAlpha('#7fd99a', 0.3),
  },
  light: {
    removedLine: withAlpha('#e06c75', 0.12),
    removedText: withAlpha('#e06c75', 0.22),
    insertedLine: withAlpha('#3fa76a', 0.12),
    insertedText: withAlpha('#3fa76a', 0.22),
  },
}

/**
 * `isDark` chooses only the fallbacks and the diff colours. The variables are read as the page has
 * them at this moment, so the result is out of date once the palette or mode changes.
 */
export function buildEditorThemeColors(isDark: boolean): Record<string, string> {
  const mode = isDark ? 'dark' : 'light'
  const fallback = FALLBACKS[mode]
  // The inner call runs first and its result is the fallback of the outer one: the editor prefers
  // the colours of a popover to those of the page.
  const background = resolveCssColorVar('--popover', resolveCssColorVar('--background', fallback.background))
  const foreground = resolveCssColorVar(
    '--popover-foreground',
    resolveCssColorVar('--foreground', fallback.foreground),
  )
  const mutedForeground = resolveCssColorVar('--muted-foreground', fallback.mutedForeground)
  const muted = resolveCssColorVar('--muted', fallback.muted)
  const card = resolveCssColorVar('--card', fallback.muted)
  const cardForeground = resolveCssColorVar('--card-foreground', foreground)
  const border = resolveCssColorVar('--border', fallback.border)
  const accent = resolveCssColorVar('--accent', fallback.accent)
  const { removedLine, removedText, insertedLine, insertedText } = DIFF_COLORS[mode]
  return {
    'editor.background': background,
    'editor.foreground': foreground,
    'editorGutter.background': background,
    'editorLineNumber.foreground': mutedForeground,
    'editorLineNumber.activeForeground': foreground,
    'editor.selectionBackground': withAlpha(accent, 0.55),
    'editor.inactiveSelectionBackground': withAlpha(accent, 0.3),
    'editor.lineHighlightBackground': withAlpha(muted, 0.4),
    'editorCursor.foreground': resolveCssColorVar('--primary', fallback.primary),
    'editorWidget.background': card,
    'editorWidget.foreground': cardForeground,
    'editorSuggestWidget.background': card,
    'editorSuggestWidget.foreground': cardForeground,
    'editorIndentGuide.background': withAlpha(border, 0.45),
    'editorIndentGuide.activeBackground': border,
    'scrollbar.shadow': withAlpha('#000000', 0),
    'scrollbarSlider.background': withAlpha(mutedForeground, 0.28),
    'scrollbarSlider.hoverBackground': withAlpha(mutedForeground, 0.42),
    'scrollbarSlider.activeBackground': withAlpha(mutedForeground, 0.55),
    'diffEditor.insertedTextBackground': insertedText,
    'diffEditor.removedTextBackground': removedText,
    'diffEditor.insertedLineBackground': insertedLine,
    'diffEditor.removedLineBackground': removedLine,
    'diffEditor.diagonalFill': withAlpha(border, 0.4),
    'diffEditorGutter.insertedLineBackground': insertedLine,
    'diffEditorGutter.removedLineBackground': removedLine,
    'diffEditorOverview.insertedForeground': insertedText,
    'diffEditorOverview.removedForeground': removedText,
  }
}

/** What the page's colours follow from, as the editors have them. */
let appliedLook: string | undefined

/** Reading the colours and giving them to all editors takes as long as opening a file: it is done when they change. */
function applyEditorAppTheme({ editor }: Pick<EditorApi, 'editor'>, theme: EditorThemeName): void {
  const { className, dataset } = document.documentElement
  // The class and `data-color-theme` of the root stand for what the page shows. An equal look
  // returns at once, whichever editor asks, since themes belong to the API and not to one view.
  const look = [theme, className, dataset.colorTheme].join()
  if (look === appliedLook) return
  appliedLook = look
  // Without rules of its own, each theme keeps the token colours of its base, `vs` or `vs-dark`.
  const theirs = { inherit: true, rules: [] }
  editor.defineTheme('app-light', { ...theirs, base: 'vs', colors: buildEditorThemeColors(false) })
  editor.defineTheme('app-dark', { ...theirs, base: 'vs-dark', colors: buildEditorThemeColors(true) })
  editor.setTheme(theme)
}

/** The theme of the page's editors. One that has `themeKey` in its identity is made anew with fresh colours. */
export function useEditorAppTheme() {
  const isDark = useThemeMode().resolvedTheme === 'dark'
  const { colorTheme } = useColorTheme()
  const theme: EditorThemeName = isDark ? 'app-dark' : 'app-light'
  const themeKey = `${isDark ? 'dark' : 'light'}-${colorTheme}`
  // A new one whenever any colour may have changed.
  const look = useMemo(() => ({ theme, themeKey }), [theme, themeKey])
  // Whoever shows an editor tells when it can't be loaded; without one there is nothing to colour.
  const { value: api } = useAsyncValue(undefined, loadCodeEditor)
  // Recolours the editors that are already open; `beforeMount` does the same for one that is about
  // to be created.
  useEffect(() => {
    if (api) applyEditorAppTheme(api, look.theme)
  }, [api, look])
  // Its identity changes with the theme, so an effect that depends on it runs again.
  const beforeMount = useCallback((api: EditorApi) => applyEditorAppTheme(api, theme), [theme])
  return { theme, themeKey, beforeMount, isDark }
}

/** In pixels, at the size that the document's root has now. */
export function remToPx(rem: number): number {
  // NaN where there is no document, which makes the next line count with 16 pixels. With a root of
  // 20 pixels, 0.8125 rem is 16.25.
  const rootSize =
    typeof document === 'undefined'
      ? Number.NaN
      : Number.parseFloat(getComputedStyle(document.documentElement).fontSize)
  return rem * (Number.isFinite(rootSize) ? rootSize : 16)
}

/** A size that was designed for a root of 16 pixels. */
export const remScaledPx = (px: number): number => remToPx(px / 16)
