import { gzipSync } from 'node:zlib'
import { startApp } from '../e2e/app'

/** Bytes of compressed script that a signed-out start loads, up to the sign-in page at rest. */
export const signedOutScriptSize = async (): Promise<number> => {
  const app = await startApp()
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
