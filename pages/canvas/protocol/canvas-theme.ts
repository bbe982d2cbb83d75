/** The application's colours, for canvases to look like a part of it. */
import type { CanvasTheme } from './canvas-protocol'

/**
 * Custom properties of the root element, without their two dashes: "card" is read from --card. A
 * colour that isn't listed here doesn't reach a canvas.
 */
const TOKENS = [
  'background',
  'foreground',
  'card',
  'card-foreground',
  'popover',
  'popover-foreground',
  'primary',
  'primary-foreground',
  'secondary',
  'secondary-foreground',
  'muted',
  'muted-foreground',
  'accent',
  'accent-foreground',
  'destructive',
  'border',
  'input',
  'ring',
  'chart-1',
  'chart-2',
  'chart-3',
  'chart-4',
  'chart-5',
  'radius',
  'font-sans',
]

export function readCanvasTheme(): CanvasTheme {
  const root = document.documentElement
  const style = getComputedStyle(root)
  // A property that isn't set reads as an empty text, and trimming makes one of blanks alone the
  // same. Both are dropped below, so a canvas gets no empty tokens.
  const values = TOKENS.map((name) => [name, style.getPropertyValue(`--${name}`).trim()] as const)
  return {
    theme: root.classList.contains('dark') ? 'dark' : 'light',
    tokens: Object.fromEntries(values.filter(([, value]) => value !== '')),
  }
}

/** Answers what ends the watch. */
export function watchCanvasTheme(onChange: (theme: CanvasTheme) => void): () => void {
  const observer = new MutationObserver((changes) => {
    for (const _change of changes) onChange(readCanvasTheme())
  })
  // Only these attributes of the root element are watched; a theme set by other means would go
  // unnoticed.
  observer.observe(document.documentElement, {
    attributeFilter: ['class', 'data-theme', 'data-color-theme', 'style'],
  })
  return () => observer.disconnect()
}
