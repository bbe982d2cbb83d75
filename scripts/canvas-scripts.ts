/**
 * What canvases run on, each part as one text that the pages hand to their frames: `virtual:canvas/NAME`. A frame has no
 * way to any server, so nothing can load there by itself.
 */
import { resolve } from 'node:path'
import { build } from 'rolldown'
import type { Plugin } from 'vite'
import { noteBundled } from './licences.ts'

/** Libraries take what they share from the `require` of the frame. */
const LIBRARIES: Record<string, string[]> = {
  react: ['react', 'react/jsx-runtime', 'react-dom', 'react-dom/client'],
  recharts: ['recharts'],
  'lucide-react': ['lucide-react'],
}

const PREFIX = 'virtual:canvas/'
const ENTRY = resolve('canvas-library.cjs')

export const canvasScripts = (): Plugin => ({
  name: 'canvas-scripts',
  resolveId: (id) => (id.startsWith(PREFIX) ? `\0${id}` : null),
  async load(id) {
    if (!id.startsWith(`\0${PREFIX}`)) return null
    const name = id.slice(PREFIX.length + 1)
    const { code, sources } = await (LIBRARIES[name] ? bundleLibrary(name) : bundleOwn(name))
    for (const source of sources) this.addWatchFile(source)
    return `export default ${JSON.stringify(code)}`
  },
})

const shared = {
  platform: 'browser',
  write: false,
  transform: { define: { 'process.env.NODE_ENV': '"production"' } },
  onLog: () => {}, // remarks on the libraries' own sources
} as const

/** A script whose `module.exports` holds the library's modules by their names. */
async function bundleLibrary(name: string) {
  const modules = LIBRARIES[name]!
  const others = Object.values(LIBRARIES).flat()
  const entry = `module.exports = { ${modules.map((one) => `'${one}': require('${one}')`).join(', ')} }`
  const { output } = await build({
    ...shared,
    input: ENTRY,
    external: others.filter((one) => !modules.includes(one)),
    // Chromium compiles a text with tagged templates anew each time. The other build of these shapes has none.
    resolve: { alias: { 'victory-vendor/d3-shape': resolve('node_modules/victory-vendor/lib/d3-shape.js') } },
    plugins: [{ name: 'entry', load: (id) => (id === ENTRY ? entry : null), resolveId: keepEntry }],
    output: { format: 'cjs', minify: true, codeSplitting: false },
  })
  noteBundled(output[0].moduleIds)
  return { code: output[0].code, sources: [] }
}

const keepEntry = (id: string) => (id === ENTRY ? id : null)

/** A script of `pages/canvas/frame/`, which leaves what it exports under its own name. */
async function bundleOwn(name: string) {
  const { output } = await build({
    ...shared,
    input: resolve('pages/canvas/frame', `${name}.ts`),
    tsconfig: resolve('tsconfig.json'),
    output: { format: 'iife', name: 'canvasFrame', minify: true, codeSplitting: false },
  })
  noteBundled(output[0].moduleIds)
  return { code: output[0].code, sources: output[0].moduleIds.filter((id) => !id.includes('node_modules')) }
}
