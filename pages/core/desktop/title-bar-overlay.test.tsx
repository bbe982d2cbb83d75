// @vitest-environment happy-dom
import { act, cleanup, render } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { DesktopBridge } from '@host/bridge'
import { AtomRegistryProvider } from '../atom-registry'
import { TitlebarOverlaySync, useTitlebarStore } from './title-bar-overlay'

const root = document.documentElement
const setTitleBarOverlay = vi.fn<DesktopBridge['setTitleBarOverlay']>()

beforeEach(() => {
  // The document here paints nothing: "rgb(a, b, c)" stands for any colour that a real page would read back.
  let fill = ''
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue({
    set fillStyle(color: string) {
      fill = color
    },
    fillRect: () => {},
    getImageData: () => ({ data: [...fill.matchAll(/\d+/g)].map(Number) }),
  } as unknown as ReturnType<HTMLCanvasElement['getContext']>)
  vi.stubGlobal('desktopBridge', { platform: 'win32', setTitleBarOverlay })
  setTitleBarOverlay.mockClear()
  root.style.setProperty('--surface-chrome', 'rgb(1, 2, 3)')
  root.style.setProperty('--background', 'rgb(255, 0, 16)')
  root.style.setProperty('--foreground', 'rgb(9, 9, 9)')
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const open = (path: string) =>
  render(<TitlebarOverlaySync />, {
    wrapper: ({ children }) => (
      <AtomRegistryProvider>
        <MemoryRouter initialEntries={[path]}>{children}</MemoryRouter>
      </AtomRegistryProvider>
    ),
  }).container
const sent = () => setTitleBarOverlay.mock.calls.map(([colors]) => colors.color)
const setMounted = (mounted: boolean) => act(() => useTitlebarStore.getState().setAppTitlebarMounted(mounted))

it('follows the surface at the top of the window and the palette', async () => {
  const strip = open('/login')
  expect(setTitleBarOverlay).toHaveBeenCalledWith({ color: '#ff0010', symbolColor: '#090909' })
  expect(strip.firstElementChild).not.toBeNull()

  setMounted(true)
  expect(strip.firstElementChild).toBeNull()
  root.setAttribute('data-spacing', 'compact')
  await act(async () => {})
  expect(sent()).toEqual(['#ff0010', '#010203'])

  root.setAttribute('data-color-theme', 'blueprint')
  await act(async () => {})
  expect(sent()).toEqual(['#ff0010', '#010203', '#010203'])
  setMounted(false)
})

it('leaves call windows and windows with a title bar of their own alone', () => {
  expect(open('/jam/mini').firstElementChild).toBeNull()
  vi.stubGlobal('desktopBridge', { platform: 'linux', setTitleBarOverlay })
  expect(open('/login').firstElementChild).toBeNull()
  expect(setTitleBarOverlay).not.toHaveBeenCalled()
})

it('sends nothing while a colour is missing', () => {
  root.style.removeProperty('--foreground')
  open('/login')
  expect(setTitleBarOverlay).not.toHaveBeenCalled()
})
