/*
 * Runs a real picture server and connects to it with WebSocket clients that offer a feed's secret
 * as their subprotocol. Short texts stand in for pictures, so the list each socket collects shows
 * which ones the feed passed on and which it skipped.
 */
import { once } from 'node:events'

import { expect, onTestFinished, test, vi } from 'vitest'
import { WebSocket } from 'ws'

import { PictureServer } from './picture-server'

const jpegOf = (text: string) => Buffer.from(text).toString('base64')

async function startFeed() {
  const server = new PictureServer()
  await server.start()
  onTestFinished(() => server.close())
  return server.createFeed()
}

function openWindow({ url }: { url: string }, secret: string) {
  const socket = new WebSocket(url, secret)
  const got: string[] = []
  socket.on('message', (picture: Buffer) => got.push(picture.toString()))
  return { socket, got }
}

test('a slow window misses pictures, but never the newest; one that comes later begins with that', async () => {
  const feed = await startFeed()
  feed.show(jpegOf('1'))
  const slow = openWindow(feed.source, feed.source.secret)
  await vi.waitFor(() => expect(slow.got).toEqual(['1']))
  for (const picture of ['2', '3', '4']) feed.show(jpegOf(picture))
  // Any message counts as one picture drawn. 1 and 2 are underway, which is the limit, so 4 has
  // replaced 3 by the time this frees a place.
  slow.socket.send('')
  await vi.waitFor(() => expect(slow.got).toEqual(['1', '2', '4']))

  const later = openWindow(feed.source, feed.source.secret)
  await vi.waitFor(() => expect(later.got).toEqual(['4']))
})

test('nobody sees a page without its secret, or once it has gone', async () => {
  const feed = await startFeed()
  feed.show(jpegOf('1'))
  const failureOf = async (secret: string) =>
    (await once(openWindow(feed.source, secret).socket, 'error'))[0].message
  expect(await failureOf('a-guess')).toContain('401')
  feed.end()
  expect(await failureOf(feed.source.secret)).toContain('401')
})
