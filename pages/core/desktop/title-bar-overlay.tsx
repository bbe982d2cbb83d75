/**
 * On Windows the system paints its window buttons over the top right corner of the page. Their colours follow
 * the interface, and until the workspace shows its own title bar a strip at the top moves the window.
 */
import { useEffect } from 'react'
import { useLocation } from 'react-router'
import { isCallPath } from '../paths'
import { createAtomStore } from '../stores/atom-store'
import { desktopBridge, usesTitleBarOverlay } from './bridge'

interface TitlebarState {
  appTitlebarMounted: boolean
  setAppTitlebarMounted: (mounted: boolean) => void
}

export const useTitlebarStore = createAtomStore<TitlebarState>((set) => ({
  appTitlebarMounted: false,
  setAppTitlebarMounted: (appTitlebarMounted) => set({ appTitlebarMounted }),
}))

/** Any CSS colour as "#rrggbb", without its alpha; black for a text that is no colour, null for none. */
const cssColorToHex = (color: string): string | null => {
  if (!color) return null
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = 1
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) return null
  context.fillStyle = '#000'
  context.fillStyle = color
  context.fillRect(0, 0, 1, 1)
  const [red, green, blue] = context.getImageData(0, 0, 1, 1).data
  return `#${[red, green, blue].map((byte = 0) => byte.toString(16).padStart(2, '0')).join('')}`
}

const readCssVariable = (name: string): string =>
  getComputedStyle(document.documentElement).getPropertyValue(name).trim()

const pushColors = (surface: string) => {
  const color = cssColorToHex(readCssVariable(surface))
  const symbolColor = cssColorToHex(readCssVariable('--foreground'))
  if (color && symbolColor) void desktopBridge()?.setTitleBarOverlay?.({ color, symbolColor })
}

export function TitlebarOverlaySync() {
  const appTitlebarMounted = useTitlebarStore((state) => state.appTitlebarMounted)
  // Call windows keep a chrome of their own.
  const inCallWindow = isCallPath(useLocation().pathname)
  const active = usesTitleBarOverlay() && !inCallWindow

  useEffect(() => {
    if (!active) return undefined
    const push = () => pushColors(appTitlebarMounted ? '--surface-chrome' : '--background')
    push()
    const observer = new MutationObserver(push)
    observer.observe(document.documentElement, { attributeFilter: ['class', 'style', 'data-color-theme'] })
    return () => observer.disconnect()
  }, [active, appTitlebarMounted])

  if (!active || appTitlebarMounted) return null
  return <div aria-hidden className="fixed inset-x-0 top-0 z-[1200] h-[2.5rem] [-webkit-app-region:drag]" />
}
