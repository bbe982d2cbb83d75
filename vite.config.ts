import { readFileSync } from 'node:fs'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig, loadEnv, type Plugin, type PreviewServer, type ViteDevServer } from 'vite'
import { SEALED_FRAME_HEADERS, SEALED_FRAME_PATH } from './host/sealed-frame.ts'
import { canvasScripts } from './scripts/canvas-scripts.ts'
import { bundledInWorkers, licences } from './scripts/licences.ts'

/** Where the page server passes the calls of the pages and their socket on. */
const backend = process.env.ORVEL_BACKEND

/** Completes the page document with what only a deployment knows. */
const pageDocument = (webOrigin: string): Plugin => ({
  name: 'page-document',
  transformIndexHtml: (html) => html.replaceAll('%WEB_ORIGIN%', webOrigin),
})

const sealedFrame = (): Plugin => {
  const sendHeaders = ({ middlewares }: ViteDevServer | PreviewServer) => {
    middlewares.use(SEALED_FRAME_PATH, (_request, response, next) => {
      for (const [name, value] of Object.entries(SEALED_FRAME_HEADERS)) response.setHeader(name, value)
      next()
    })
  }
  return { name: 'sealed-frame', configureServer: sendHeaders, configurePreviewServer: sendHeaders }
}

/**
 * A built page runs the application's own scripts and no inline ones: on the desktop they stand beside the bridge
 * to the user's files. Frames that are given their document inline inherit this: one with scripts of its own has
 * to load a document of the server and write into it. A development server needs inline scripts of its own.
 *
 * Its frames show documents of its own, files, and the identity provider when a sign-in is renewed. A canvas, whose code
 * comes from strangers, can lead its frame nowhere else.
 */
const pagePolicy = (conversionTagUrl = '', framed: (string | undefined)[] = []): Plugin => ({
  name: 'page-policy',
  apply: 'build',
  transformIndexHtml: () => {
    const scripts = ["'self'", "'wasm-unsafe-eval'", conversionTagUrl && new URL(conversionTagUrl).origin]
    const frames = ["'self'", 'blob:', ...new Set(framed.flatMap((urls) => urls?.split(/\s+/) ?? []))]
    const content = [
      `script-src ${scripts.filter(Boolean).join(' ')}`,
      `frame-src ${frames.filter(Boolean).join(' ')}`,
      "worker-src 'self' blob:",
      "base-uri 'self'",
    ].join('; ')
    return [
      { tag: 'meta', attrs: { 'http-equiv': 'Content-Security-Policy', content }, injectTo: 'head-prepend' },
    ]
  },
})

/**
 * What finds the person in a camera's picture loads these while it runs, by their plain names. Its model is
 * `public/mediapipe/models/`: MediaPipe's selfie segmentation for wide pictures (Apache 2.0), with a note on scaling.
 */
const segmenterRuntime = (): Plugin => {
  const folder = new URL('node_modules/@mediapipe/tasks-vision/wasm/', import.meta.url)
  const types = {
    'vision_wasm_internal.js': 'text/javascript',
    'vision_wasm_internal.wasm': 'application/wasm',
  }
  return {
    name: 'segmenter-runtime',
    configureServer({ middlewares }) {
      for (const [name, type] of Object.entries(types))
        middlewares.use(`/mediapipe/wasm/${name}`, (_request, response) => {
          response.setHeader('Content-Type', type)
          response.end(readFileSync(new URL(name, folder)))
        })
    },
    generateBundle() {
      for (const name of Object.keys(types))
        this.emitFile({
          type: 'asset',
          fileName: `mediapipe/wasm/${name}`,
          source: readFileSync(new URL(name, folder)),
        })
    },
  }
}

/** Icons that people choose by name are files of their own. Those of the interface lie with what draws them. */
const iconsByName = (): Plugin => ({
  name: 'icons-by-name',
  apply: 'build',
  enforce: 'pre',
  async resolveId(source, importer) {
    if (!importer?.endsWith('/dynamicIconImports.mjs') || !source.startsWith('./icons/')) return undefined
    const icon = await this.resolve(source, importer, { skipSelf: true })
    return icon && `${icon.id}?by-name`
  },
})

/**
 * The parts of an icon never change places. The keys that tell them apart, and a line that does nothing, would be a third
 * of what icons weigh.
 */
const iconsWithoutKeys = (): Plugin => ({
  name: 'icons-without-keys',
  apply: 'build',
  transform: {
    filter: { id: /\/lucide-react\/dist\/esm\/icons\// },
    handler: (code) => ({ code: code.replaceAll(/,\s*key: "\w+"|^__iconData\.node;$/gm, ''), map: null }),
  },
})

/**
 * What many pages share, in a few files by the layers of the pages: a file for each way to share it would be more than
 * a hundred for every page. The first group that wants a module gets it, with all that the module imports.
 */
const sharedFiles = [
  { name: 'start', tags: ['$initial' as const] },
  { name: 'icons', test: /\/lucide-react\/dist\/esm\/icons\/[^?]+$/, minShareCount: 2 },
  { name: 'core', test: /\/pages\/(core\/|ui\/[^/]+\.ts$)/, minShareCount: 8 },
  { name: 'kit', test: /\/pages\/ui\/[^/]+$/, minShareCount: 8 },
  {
    name: 'layout',
    // With what other pages than the home page read of integrations: they would load all of that with it.
    test: /\/pages\/(shell\/dashboard|notifications\/novu-notification-provider|integrations\/use-integration-(connections|logos))\.tsx?$/,
  },
  { name: 'home', test: /\/pages\/shell\/home\/dashboard-home\.tsx$/ },
]

export default defineConfig(({ mode }) => {
  const deployment = loadEnv(mode, 'pages')
  return {
    root: 'pages',
    publicDir: '../public',
    plugins: [
      react(),
      segmenterRuntime(),
      tailwindcss(),
      pageDocument(deployment.VITE_ORVEL_WEB_ORIGIN || 'http://localhost:3001'),
      pagePolicy(deployment.VITE_ORVEL_CONVERSION_TAG_URL, [
        deployment.VITE_ORVEL_API_HOST || 'http://localhost:3001',
        deployment.VITE_ORVEL_FILE_ORIGINS,
        deployment.VITE_ORVEL_OIDC_AUTHORITY && new URL(deployment.VITE_ORVEL_OIDC_AUTHORITY).origin,
      ]),
      sealedFrame(),
      iconsByName(),
      iconsWithoutKeys(),
      canvasScripts(),
      licences(),
    ],
    worker: { plugins: () => [bundledInWorkers()] },
    resolve: { tsconfigPaths: true },
    // Bundled with the rest, it would have a development run load every icon there is, one by one.
    optimizeDeps: { exclude: ['lucide-react/dynamic'] },
    server: {
      port: 3001,
      strictPort: true,
      // A real service is asked by its own name; the practice workspace answers under the page server's.
      proxy: backend
        ? {
            '/api': { target: backend, ws: true, changeOrigin: Boolean(process.env.ORVEL_API_BASE) },
            // The notification inbox of the practice workspace.
            '/socket.io': { target: backend, ws: true },
          }
        : undefined,
    },
    build: {
      outDir: '../dist',
      emptyOutDir: true,
      target: 'es2023',
      chunkSizeWarningLimit: 4000,
      rolldownOptions: { output: { codeSplitting: { groups: sharedFiles } } },
    },
  }
})
