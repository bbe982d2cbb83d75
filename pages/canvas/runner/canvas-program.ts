/** Turns a version of a canvas into the program that its frame runs. */
import { isCanvasLibrary, loadCanvasScript } from '@/core/canvas-scripts'
import type { CanvasBundle } from '@/core/endpoints/canvases'
import { isRecord, textValue } from '@/core/json-record'
import type { CanvasBootRecord } from '../protocol/canvas-protocol'

/**
 * No origin, no windows, no way to the page around it. A canvas may have forms, as without that word it wouldn't hear of
 * their submission; the policy of its document lets none of them go anywhere.
 */
export const CANVAS_FRAME_SANDBOX = 'allow-scripts allow-forms'

/** The texts of the runtime and of the libraries, by name. */
interface CanvasRuntime {
  runtime: string
  typeface: string
  libraries: Readonly<Record<string, string>>
}

type RuntimeModules = CanvasBundle['runtime_modules']

/** A bundle names modules, such as "react-dom/client"; each comes with its library. */
const libraryOf = (module: string): string => module.split('/', 1)[0]!.replace(/^react-dom$/, 'react')

/** The libraries that a bundle runs on. All draw with the framework, so it comes first and always. */
const resolveCanvasRuntime = (modules: RuntimeModules): string[] => [
  ...new Set(['react', ...(Array.isArray(modules) ? modules.map((one) => libraryOf(String(one))) : [])]),
]

export async function loadCanvasRuntime(modules: RuntimeModules): Promise<CanvasRuntime> {
  const names = resolveCanvasRuntime(modules)
  const [runtime, typeface, ...texts] = await Promise.all([
    loadCanvasScript('runtime'),
    loadCanvasScript('typeface'),
    ...names.map((name) => {
      if (!isCanvasLibrary(name)) throw new Error(`There is no library ${name} for canvases.`)
      return loadCanvasScript(name)
    }),
  ])
  return {
    runtime,
    typeface,
    libraries: Object.fromEntries(names.map((name, place) => [name, texts[place]!])),
  }
}

interface CanvasDocument {
  boot: CanvasBootRecord
  runtime: CanvasRuntime
  script: string
  styles: string
}

/** A bundle is the canvas's script, alone or with its styles. */
export function buildCanvasDocument({
  boot,
  runtime,
  bundle,
}: Pick<CanvasDocument, 'boot' | 'runtime'> & Pick<CanvasBundle, 'bundle'>): CanvasDocument {
  const { script, styles } = isRecord(bundle) ? bundle : { script: bundle, styles: '' }
  return { boot, runtime, script: textValue(script) ?? '', styles: textValue(styles) ?? '' }
}

/** What a canvas looks like that has no styles of its own: a part of the application, on whose ground it lies. */
const baseStyles = (typeface: string): string => `
@font-face { font-family: 'Inter Variable'; font-weight: 100 900; src: url(${typeface}) }
body { margin: 0; color: var(--foreground); font: 13.5px/20px var(--font-sans); -webkit-font-smoothing: antialiased }
`

/** The program's text. What runs in it stands there as texts of their own. */
export function renderCanvasDocument({ boot, runtime, script, styles }: CanvasDocument): string {
  const { libraries, typeface } = runtime
  const program = JSON.stringify({ boot, libraries, script, styles: baseStyles(typeface) + styles })
  return `{${runtime.runtime}\ncanvasFrame.start(${program})}`
}
