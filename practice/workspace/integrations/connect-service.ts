/** Stands in for the connect service: it lets people into outside services, and tells the page that waits for it. */
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'

import { WebSocketServer } from 'ws'
import type { WebSocket } from 'ws'

import { Refusal } from '../http/call'
import { newId, worldPart } from '../world'
import type { World } from '../world'

const parts = worldPart(() => ({
  /** Tokens that the workspace has handed out, with the service that each is for. */
  sessions: new Map<string, string>(),
  waiting: new Map<string, WebSocket>(),
}))

export function openConnectSession(world: World, integrationKey: string): string {
  const token = newId()
  parts(world).sessions.set(token, integrationKey)
  return token
}

/** In the connect service's own form. */
export const refusal = (status: number, message: string): Refusal =>
  new Refusal(status, message, { error: { message, code: 'refused' } })

/** A token is good for the one service that it was made for. */
export function requireConnectSession(world: World, token: string | null, integrationKey: string): void {
  if (parts(world).sessions.get(token ?? '') !== integrationKey)
    throw refusal(401, 'This connect session has ended. Start it again.')
}

const sockets = new WebSocketServer({ noServer: true })

export function waitForVerdict(world: World, request: IncomingMessage, socket: Duplex, head: Buffer): void {
  sockets.handleUpgrade(request, socket, head, (page) => {
    const id = newId()
    const { waiting } = parts(world)
    waiting.set(id, page)
    page.on('close', () => waiting.delete(id))
    page.send(JSON.stringify({ message_type: 'connection_ack', ws_client_id: id }))
  })
}

export function tellVerdict(world: World, pageId: string | null, verdict: Record<string, unknown>): void {
  parts(world)
    .waiting.get(pageId ?? '')
    ?.send(JSON.stringify(verdict))
}

export function endConnectService(world: World): void {
  for (const page of parts(world).waiting.values()) page.terminate()
}
