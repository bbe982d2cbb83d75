/**
 * The program around a canvas, inside its frame: it gives the canvas's code its libraries and its way to the page, draws
 * what it exports and keeps it where it is. The page sends it as text, together with the canvas.
 */
import type { CanvasBootRecord, CanvasTheme } from '../protocol/canvas-protocol'
import { startEditMode } from './edit-mode'
import { connectToHost } from './host-link'
import { createJsxDevRuntime } from './jsx-dev-runtime'
import { createRequire, runScript } from './modules'
import { guardNavigation } from './navigation-guard'
import { createCanvasApi } from './canvas-api'

interface CanvasProgram {
  boot: CanvasBootRecord
  libraries: Record<string, string>
  script: string
  styles: string
}

export function start({ boot, libraries, script, styles }: CanvasProgram): void {
  const host = connectToHost()
  const report = (thrown: unknown) => host.tell('orvel/notifications/error', { message: describe(thrown) })
  addEventListener('error', ({ error, message }) => {
    // So browsers tell that a size is only followed in the next picture.
    if (!message.startsWith('ResizeObserver loop')) report(error ?? message)
  })
  addEventListener('unhandledrejection', ({ reason }) => report(reason))
  guardNavigation(host)
  showTheme(boot)
  host.on('ui/notifications/theme-changed', showTheme)
  const style = document.createElement('style')
  style.textContent = styles
  document.head.append(style)
  document.title = boot.artifact.name

  const require = createRequire(libraries, {
    'react/jsx-dev-runtime': () => createJsxDevRuntime(require, boot.stamp),
    orvel: () => createCanvasApi(host, boot),
  })
  if (boot.stamp) startEditMode(host, boot)
  try {
    draw(runScript(script, require), require)
    host.tell('ui/notifications/initialized', undefined)
  } catch (thrown) {
    report(thrown)
  }
}

/** The canvas draws with the application's colours: each token is a custom property of its name. */
function showTheme({ theme, tokens }: CanvasTheme): void {
  const root = document.documentElement
  root.classList.toggle('dark', theme === 'dark')
  root.style.colorScheme = theme
  for (const [name, value] of Object.entries(tokens)) root.style.setProperty(`--${name}`, value)
}

interface ReactDom {
  createRoot: (
    element: Element,
    options: { onUncaughtError: (error: unknown) => void },
  ) => { render: (element: unknown) => void }
}

/** A component is drawn into the page. A script that exports none has drawn by itself. */
function draw(exported: Record<string, unknown>, require: (name: string) => unknown): void {
  const Canvas = exported.default
  if (typeof Canvas !== 'function') return
  const { createElement } = require('react') as { createElement: (type: unknown) => unknown }
  const { createRoot } = require('react-dom/client') as ReactDom
  const { flushSync } = require('react-dom') as { flushSync: (work: () => void) => void }
  const place = document.createElement('div')
  place.id = 'root'
  document.body.append(place)
  let failure: { error: unknown } | undefined
  let isDrawn = false
  const onUncaughtError = (error: unknown) => {
    if (isDrawn) reportError(error)
    else failure = { error }
  }
  const root = createRoot(place, { onUncaughtError })
  flushSync(() => root.render(createElement(Canvas)))
  isDrawn = true
  if (failure) throw failure.error
}

const describe = (thrown: unknown): string =>
  thrown instanceof Error ? `${thrown.name}: ${thrown.message}` : String(thrown)
