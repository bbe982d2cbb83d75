/** Makes of a canvas's source files what the pages run. */
import type { CanvasBundle } from '@/core/endpoints/canvases'

/** By name: `app.jsx`, which exports the component, what it imports, and `styles.css`. */
export type CanvasFiles = Readonly<Record<string, string>>

const ENTRY = 'app.jsx'

/** Libraries stay outside: the pages bring them along. Elements keep their places in the source, for edits. */
export async function compileCanvas(files: CanvasFiles): Promise<CanvasBundle> {
  const { build } = await import('rolldown')
  const nameOf = (id: string) => id.replace(/^\.\//, '')
  const { output } = await build({
    input: ENTRY,
    write: false,
    platform: 'browser',
    external: (id) => !(nameOf(id) in files),
    transform: { jsx: { runtime: 'automatic', development: true } },
    plugins: [
      {
        name: 'canvas-files',
        resolveId: (id) => (nameOf(id) in files ? nameOf(id) : null),
        load: (id) => files[id] ?? null,
      },
    ],
    output: { format: 'cjs', exports: 'named' },
  })
  const [{ code, imports }] = output
  return {
    runtime_modules: imports.filter((name) => name !== 'orvel'),
    bundle: { script: code, styles: files['styles.css'] ?? '' },
  }
}
