// @vitest-environment happy-dom
import { readFileSync } from 'node:fs'
import { runInThisContext } from 'node:vm'
import { act, cleanup, render, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { DesktopBridge } from '@host/bridge'
import { COLOR_THEMES, LEGACY_COLOR_THEME_IDS, SPACING_THEMES } from './catalogue'
import { ColorThemeProvider, useColorTheme } from './color-theme'
import { SpacingThemeProvider, useSpacingTheme } from './spacing-theme'
import { ThemeModeProvider, useNewTabThemeSync, useThemeMode } from './theme-mode'

/**
 * Read as text, since the tests run it again for each stored state; an import would run it only
 * once.
 */
const startUpScript = readFileSync(`${import.meta.dirname}/../../../public/theme-init.js`, 'utf8')
const root = document.documentElement
const appearance = () => [
  root.classList.contains('dark') ? 'dark' : 'light',
  root.getAttribute('data-color-theme'),
  root.getAttribute('data-spacing'),
]

/**
 * The stub below reads this through a getter, so a query object that was handed out earlier sees a
 * later change too.
 */
let systemIsDark = false
const schemeListeners = new Set<() => void>()

beforeEach(() => {
  localStorage.clear()
  root.className = ''
  systemIsDark = false
  vi.stubGlobal('matchMedia', () => ({
    get matches() {
      return systemIsDark
    },
    addEventListener: (_: string, listener: () => void) => schemeListeners.add(listener),
    removeEventListener: (_: string, listener: () => void) => schemeListeners.delete(listener),
  }))
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

describe('before the first paint', () => {
  // A stored `light` wins over a dark system, an unknown mode counts as `system`, and the old id
  // `fjord-chic` shows as `nordic-clarity`.
  it.each([
    [{ theme: 'system' }, true, ['dark', 'orvel', 'cozy']],
    [{ theme: 'neon' }, false, ['light', 'orvel', 'cozy']],
    [{ theme: 'light', 'orvel-spacing-theme': 'compact' }, true, ['light', 'orvel', 'compact']],
    [{ theme: 'dark', 'orvel-color-theme': 'fjord-chic' }, false, ['dark', 'nordic-clarity', 'cozy']],
  ])('%j, system dark: %s', (stored, dark, expected) => {
    systemIsDark = dark
    for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value)
    runInThisContext(startUpScript)
    expect(appearance()).toEqual(expected)
    // The script only reads: an old or unknown id is still in storage afterwards, and the
    // providers put it right when they mount.
    expect(Object.fromEntries(Object.entries(localStorage))).toEqual(stored)
  })

  it('applies what the interface applies once it runs, whatever is stored', () => {
    const colors = [...COLOR_THEMES.map((theme) => theme.id), ...Object.keys(LEGACY_COLOR_THEME_IDS)]
    const spacings = SPACING_THEMES.map((theme) => theme.id)
    // Each text goes under both keys, so a spacing id also serves as an unknown colour and the
    // other way round. `constructor` is a name that plain objects inherit, so a bare index into
    // the table of old ids would find something there.
    for (const stored of [...colors, ...spacings, '', 'neon', 'constructor']) {
      localStorage.setItem('orvel-color-theme', stored)
      localStorage.setItem('orvel-spacing-theme', stored)
      runInThisContext(startUpScript)
      const atStart = appearance()
      render(
        <ColorThemeProvider>
          <SpacingThemeProvider>{null}</SpacingThemeProvider>
        </ColorThemeProvider>,
      )
      expect(appearance()).toEqual(atStart)
      // The provider's mount effect has written the valid id back: where `ramen-run` was stored,
      // `city-lights` is now.
      expect(localStorage.getItem('orvel-color-theme')).toBe(atStart[1])
      // The stored text is read as initial state, so the next round needs a fresh mount.
      cleanup()
    }
  })
})

it('stores and shows a chosen theme, and corrects an unknown one', () => {
  const { result } = renderHook(() => ({ ...useColorTheme(), ...useSpacingTheme() }), {
    wrapper: ({ children }) => (
      <ColorThemeProvider>
        <SpacingThemeProvider>{children}</SpacingThemeProvider>
      </ColorThemeProvider>
    ),
  })
  act(() => {
    result.current.setColorTheme('city-lights')
    result.current.setSpacingTheme('compact')
  })
  // The mode is left out, as no `ThemeModeProvider` is mounted here.
  expect(appearance().slice(1)).toEqual(['city-lights', 'compact'])
  expect(localStorage.getItem('orvel-color-theme')).toBe('city-lights')
  // The cast gets an id past the types that the catalogue lacks. The setter corrects it before it
  // stores or shows it, so both places get the default.
  act(() => result.current.setColorTheme('neon' as 'orvel'))
  expect(result.current.colorTheme).toBe('orvel')
  expect(localStorage.getItem('orvel-color-theme')).toBe('orvel')
})

it('follows the system, the user and the other windows, and tells the host the mode', () => {
  const setNewTabTheme = vi.fn<DesktopBridge['browser']['setNewTabTheme']>()
  vi.stubGlobal('desktopBridge', { browser: { setNewTabTheme } })
  // The comma runs both hooks in one component and returns the value of the second.
  const { result } = renderHook(() => (useNewTabThemeSync(), useThemeMode()), { wrapper: ThemeModeProvider })
  const shown = () => [result.current.theme, result.current.resolvedTheme, appearance()[0]]
  expect(shown()).toEqual(['system', 'light', 'light'])

  // The value has to change before the listeners are told, as they carry no value themselves.
  systemIsDark = true
  act(() => schemeListeners.forEach((changed) => changed()))
  expect(shown()).toEqual(['system', 'dark', 'dark'])

  act(() => result.current.setTheme('light'))
  expect(shown()).toEqual(['light', 'light', 'light'])
  expect(localStorage.getItem('theme')).toBe('light')

  // Browsers send this event only to the other windows, so the test sends it by hand to play one
  // of them.
  act(() => void dispatchEvent(new StorageEvent('storage', { key: 'theme', newValue: 'dark' })))
  expect(shown()).toEqual(['dark', 'dark', 'dark'])
  // Three calls for four states: the system's turn to dark changed `resolvedTheme` but not
  // `theme`, on which the effect depends.
  expect(setNewTabTheme.mock.calls).toEqual([
    [{ theme: 'system' }],
    [{ theme: 'light' }],
    [{ theme: 'dark' }],
  ])
})
