// @vitest-environment happy-dom
import { afterEach, expect, it } from 'vitest'
import { buildEditorThemeColors, cssColorToEditorHex, remScaledPx, withAlpha } from './editor-theme'

const { style } = document.documentElement
afterEach(() => style.removeProperty('--background'))

// Half of 255 is 127.5 and rounds to 128, hence the `80`. `rgb(1 2 3)` falls back because only the
// form with commas is read.
it.each([
  ['#ABC', '#aabbcc'],
  ['#11223344', '#11223344'],
  ['#12345', 'fallback'],
  ['rgb(1, 2, 255)', '#0102ff'],
  ['rgba(255, 0, 0, 0.5)', '#ff000080'],
  ['rgb(1 2 3)', 'fallback'],
  ['oklch(0.985 0 0)', '#fafafa'],
  ['oklch(62.3% 0.214 259.815 / 50%)', '#2b7fff80'],
  ['hsl(0 0% 0%)', 'fallback'],
  ['', 'fallback'],
])('turns the colour %s into %s', (color, hex) => {
  expect(cssColorToEditorHex(color, 'fallback')).toBe(hex)
})

it('takes the colours of the page, and its own where there are none', () => {
  // `--popover` is asked for first but is not set here, so the editor's background is that of
  // `--background`.
  style.setProperty('--background', '#123456')
  expect(buildEditorThemeColors(true)).toMatchObject({
    'editor.background': '#123456',
    'editor.foreground': '#e4e8ef',
    'scrollbar.shadow': '#00000000',
  })
  expect(withAlpha('#11223344', 1)).toBe('#112233ff')
})

it('grows with the root’s font', () => {
  style.fontSize = '20px'
  expect(remScaledPx(13)).toBe(16.25)
  // Reset by hand, as `afterEach` removes only `--background`.
  style.fontSize = ''
})
