/**
 * What desktop hosts find around the practice workspace. It loads in no time and stands before the workspace does, so
 * that a host may start meanwhile: whoever asks too early waits.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Duplex } from 'node:stream'

import { driverSettings } from '@practice/driver/release'

import { createGitRemotes, type GitRemotes } from './projects/git-remotes'

export interface Service {
  answer(request: IncomingMessage, response: ServerResponse): void
  upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void
}

export interface Surroundings {
  readonly port: number
  readonly gitRemotes: GitRemotes | null
  /** What the environment of a desktop host says, for its local agents and its git to work here. */
  readonly agentSettings: Record<string, string>
  serve(service: Service): void
  close(): Promise<void>
}

/** On loopback alone, at a free port unless given one. */
export async function createSurroundings(port = 0): Promise<Surroundings> {
  const gitRemotes = createGitRemotes()
  let serve = (_service: Service): void => {}
  const service = new Promise<Service>((resolve) => (serve = resolve))
  // On a busy machine, a connection that is given up early ends just as the next request is on its way.
  const server = createServer({ keepAliveTimeout: 60_000 }, (request, response) => {
    void service.then((one) => one.answer(request, response))
  })
  server.on('upgrade', (request, socket, head) => {
    void service.then((one) => one.upgrade(request, socket, head))
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', resolve)
  })
  const address = `127.0.0.1:${(server.address() as AddressInfo).port}`
  return {
    port: (server.address() as AddressInfo).port,
    gitRemotes,
    agentSettings: {
      WORKSPACE_RPC_ADDR: address,
      AGENT_SECURE: 'false',
      OPENAI_BASE_URL: `http://${address}/api/model/v1`,
      ...driverSettings(`http://${address}/driver`),
      ...(gitRemotes && { PATH: gitRemotes.searchPath }),
    },
    serve,
    async close() {
      gitRemotes?.close()
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
    },
  }
}
