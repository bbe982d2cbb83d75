import type { CanvasTheme } from '../protocol/canvas-protocol'

/** The canvas draws with the application's colours: each token is a custom property of its name. */
export function showTheme({ theme, tokens }: CanvasTheme): void {
  const root = document.documentElement
  root.classList.toggle('dark', theme === 'dark')
  root.style.colorScheme = theme
  for (const [name, value] of Object.entries(tokens)) root.style.setProperty(`--${name}`, value)
}
