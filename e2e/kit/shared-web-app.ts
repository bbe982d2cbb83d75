import { afterAll, afterEach } from 'vitest'
import { startWebApp, type WebApp } from './web-app'

/** One for all scenarios of a file. Each begins without the pages of the one before, which would go on working. */
export async function sharedWebApp(): Promise<WebApp> {
  const app = await startWebApp()
  afterEach(() => app.closePages())
  afterAll(() => app.stop())
  return app
}
