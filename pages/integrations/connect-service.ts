/** The connect service in the browser. It stands behind this one method, so that another client can take its place. */
import { deployment } from '@/core/config'
import type { connectPopupOptions } from './connection-helpers'

export const connectService = {
  /**
   * Lets somebody authorize one service in a window, or with the keys that are given. Answers the id of the new
   * connection; a failure says in its `type` whether the user gave up.
   */
  async authorize(
    integrationKey: string,
    sessionToken: string,
    options: ReturnType<typeof connectPopupOptions>,
  ): Promise<{ connectionId?: string }> {
    const { default: Client } = await import('@nangohq/frontend')
    const client = new Client({
      host: deployment.connectHost,
      // Its socket lives beside its pages.
      websocketsPath: new URL(`${deployment.connectHost}/`).pathname,
      connectSessionToken: sessionToken,
    })
    return client.auth(integrationKey, options)
  },
}
