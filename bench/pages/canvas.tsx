/** A canvas with nothing around it, for measuring, and the same chart in a bare frame. */
import { createRoot } from 'react-dom/client'
import { loadCanvasScript } from '@/core/canvas-scripts'
import { CanvasRunner } from '@/canvas/runner/canvas-runner'
import './page.css'

/** What a canvas's source is compiled to. */
const script = `
  const { createElement: draw } = require('react')
  const { Bar, BarChart, XAxis } = require('recharts')
  const data = Array.from({ length: 24 }, (_, hour) => ({ hour, orders: (hour * 37) % 50 }))
  exports.default = () =>
    draw(BarChart, { width: 600, height: 300, data },
      draw(XAxis, { dataKey: 'hour' }), draw(Bar, { dataKey: 'orders', isAnimationActive: false }))
`

const bundle = { runtime_modules: ['react', 'recharts'], bundle: { script, styles: '' } }
const refuse = () => Promise.reject(new Error('A benchmark has no service'))

const host = document.getElementById('root')!

/** Milliseconds until the frame that `begin` adds says that it has drawn itself. */
const drawn = (begin: () => void) =>
  new Promise<number>((resolve) => {
    const begun = performance.now()
    const hear = ({ data }: MessageEvent<{ method?: string }>) => {
      if (data.method !== 'ui/notifications/initialized') return
      removeEventListener('message', hear)
      requestAnimationFrame(() => resolve(performance.now() - begun))
    }
    addEventListener('message', hear)
    begin()
  })

async function openCanvas(): Promise<number> {
  const root = createRoot(host)
  const time = await drawn(() =>
    root.render(
      <div className="flex h-screen flex-col">
        <CanvasRunner
          canvasId="c"
          name="Canvas"
          version={1}
          user={{ id: '', name: '' }}
          capabilities={[]}
          storage={{ personal: false, shared: false }}
          stamp={false}
          bundle={bundle}
          bundleError={false}
          handlers={{ action: refuse, storage: refuse }}
        />
      </div>,
    ),
  )
  root.unmount()
  return time
}

/** The same libraries and the same drawing, as a page of its own would have them. */
async function openBareFrame(): Promise<number> {
  const libraries = await Promise.all(['react' as const, 'recharts' as const].map(loadCanvasScript))
  const document = `<!doctype html><body><script>
    const modules = {}
    const require = (name) => modules[name]
    const add = (run) => { const module = { exports: {} }; run(module, module.exports); Object.assign(modules, module.exports) }
    ${libraries.map((library) => `add((module, exports) => {${library}\n})`).join('\n')}
    const exports = {}
    ;(() => {${script}})()
    const place = document.body.appendChild(document.createElement('div'))
    require('react-dom').flushSync(() =>
      require('react-dom/client').createRoot(place).render(require('react').createElement(exports.default)))
    parent.postMessage({ method: 'ui/notifications/initialized' }, '*')
  </script>`
  // oxlint-disable-next-line react/iframe-missing-sandbox -- the next line gives it one
  const frame = window.document.createElement('iframe')
  frame.setAttribute('sandbox', 'allow-scripts')
  frame.className = 'block h-screen w-full'
  // Like an inline document, but without this page's policy, which refuses its scripts.
  frame.src = '/preview-frame.html'
  frame.addEventListener(
    'load',
    () => frame.contentWindow!.postMessage({ document }, '*', [new MessageChannel().port2]),
    { once: true },
  )
  const time = await drawn(() => host.append(frame))
  frame.remove()
  return time
}

declare global {
  interface Window {
    canvasBench: { openCanvas: typeof openCanvas; openBareFrame: typeof openBareFrame }
  }
}

window.canvasBench = { openCanvas, openBareFrame }
