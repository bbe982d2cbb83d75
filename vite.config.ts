import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

/** The page server of a development run; it passes the backend's calls and its socket on. */
const backend = process.env.ORVEL_BACKEND ?? 'http://127.0.0.1:3002'

export default defineConfig({
  root: 'pages',
  publicDir: '../public',
  base: '/',
  plugins: [react(), tailwindcss()],
  resolve: { tsconfigPaths: true },
  server: { port: 3001, strictPort: true, proxy: { '/api': { target: backend, ws: true } } },
  build: { outDir: '../dist', emptyOutDir: true, target: 'es2023', chunkSizeWarningLimit: 1500 },
})
