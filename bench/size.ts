import { gzipSync } from 'node:zlib'
import { startWebApp } from '../e2e/kit/web-app'

/** Bytes of compressed script that a signed-out start loads, up to the sign-in page at rest. */
export const signedOutScriptSize = async (): Promise<number> => {
  const app = await startWebApp()
  const page = await app.newPage()
  const scripts: Promise<number>[] = []
  page.on('response', (response) => {
    if (response.request().resourceType() !== 'script') return
    scripts.push(response.body().then((body) => gzipSync(body).length))
  })
  await page.goto('/', { waitUntil: 'networkidle' })
  const sizes = await Promise.all(scripts)
  await app.stop()
  return sizes.reduce((sum, size) => sum + size, 0)
}
