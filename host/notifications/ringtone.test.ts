/*
 * Drives the ringtone through the page's bridge, with event emitters in the place of sound
 * processes, so that a test decides when a sound ends and with which code. `ringing` registers the
 * ringtone on a test host and collects each player it starts; the tests then play, stop or close
 * the window and look at that list and at the kills.
 */
import type { ChildProcess } from 'node:child_process'
import { EventEmitter } from 'node:events'

import { expect, test, vi } from 'vitest'

import { registerRingtone } from './ringtone'
import { pageBridge, testHost, testWindow } from '../testing'

vi.spyOn(console, 'warn').mockReturnValue()

class Player extends EventEmitter {
  /**
   * Emits `exit` before it returns, with a null code as for a process that a signal ended. The
   * ringtone repeats on code 0 alone.
   */
  kill = vi.fn(() => this.emit('exit', null, 'SIGTERM'))
}

async function ringing(platform: 'darwin' | 'linux') {
  const host = await testHost({ facts: { platform } })
  const players: Player[] = []
  registerRingtone(host, () => {
    players.push(new Player())
    return players.at(-1) as unknown as ChildProcess
  })
  const window = testWindow(host)
  return { host, players, window, bridge: pageBridge(window) }
}

test('the ring repeats on macOS, one player at a time, until it is stopped', async () => {
  const { players, bridge } = await ringing('darwin')
  await bridge.stopSystemSound()
  await bridge.playSystemSound()
  players[0]?.emit('exit', 0)
  await bridge.playSystemSound()
  // The clean exit of the first player started the second; the next call killed that one and
  // started the third.
  expect(players.map((player) => player.kill.mock.calls.length)).toEqual([0, 1, 0])
  await bridge.stopSystemSound()
  // The stop has cleared the current player, so even a clean exit that comes late starts no
  // fourth.
  players[2]?.emit('exit', 0)
  expect(players).toHaveLength(3)
})

test('the ring ends with the window that rings', async () => {
  const { players, window, bridge } = await ringing('darwin')
  await bridge.playSystemSound()
  window.close()
  expect(players[0]?.kill).toHaveBeenCalledOnce()
})

test('the ring does not start again a player that fails', async () => {
  const { players, bridge } = await ringing('darwin')
  await bridge.playSystemSound()
  players[0]?.emit('error', new Error('no such program'))
  players[0]?.emit('exit', 1)
  expect(players).toHaveLength(1)
})

test('the ring is one beep elsewhere', async () => {
  const { host, players, bridge } = await ringing('linux')
  await bridge.playSystemSound()
  await bridge.stopSystemSound()
  expect([host.runtime.system.beeps, players.length]).toEqual([1, 0])
})
