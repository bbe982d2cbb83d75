import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig, loadEnv, type Plugin } from 'vite'

/** Where the page server passes the calls of the pages and their socket on. */
const backend = process.env.ORVEL_BACKEND

/** Completes the page document with what only a deployment knows. */
const pageDocument = (webOrigin: string): Plugin => ({
  name: 'page-document',
  transformIndexHtml: (html) => html.replaceAll('%WEB_ORIGIN%', webOrigin),
})

/**
 * A built page runs the application's own scripts and no inline ones: on the desktop they stand beside the bridge
 * to the user's files. Frames that are given their document inline inherit this: one with scripts of its own has
 * to load a document of the server and write into it. A development server needs inline scripts of its own.
 */
const pagePolicy = (conversionTagUrl = ''): Plugin => ({
  name: 'page-policy',
  apply: 'build',
  transformIndexHtml: () => {
    const scripts = ["'self'", "'wasm-unsafe-eval'", conversionTagUrl && new URL(conversionTagUrl).origin]
    const content = `script-src ${scripts.filter(Boolean).join(' ')}; worker-src 'self' blob:; base-uri 'self'`
    return [
      { tag: 'meta', attrs: { 'http-equiv': 'Content-Security-Policy', content }, injectTo: 'head-prepend' },
    ]
  },
})

export default defineConfig(({ mode }) => {
  const deployment = loadEnv(mode, 'pages')
  return {
    root: 'pages',
    publicDir: '../public',
    plugins: [
      react(),
      tailwindcss(),
      pageDocument(deployment.VITE_ORVEL_WEB_ORIGIN || 'http://localhost:3001'),
      pagePolicy(deployment.VITE_ORVEL_CONVERSION_TAG_URL),
    ],
    resolve: { tsconfigPaths: true },
    // Bundled with the rest, it would have a development run load every icon there is, one by one.
    optimizeDeps: { exclude: ['lucide-react/dynamic'] },
    server: {
      port: 3001,
      strictPort: true,
      // A real service is asked by its own name; the practice workspace answers under the page server's.
      proxy: backend
        ? { '/api': { target: backend, ws: true, changeOrigin: Boolean(process.env.ORVEL_API_BASE) } }
        : undefined,
    },
    build: { outDir: '../dist', emptyOutDir: true, target: 'es2023', chunkSizeWarningLimit: 4000 },
  }
})
