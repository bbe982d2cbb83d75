// @vitest-environment happy-dom
import { act, fireEvent, screen } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import { avatarColor } from '@/core/theme/avatar-color'
import {
  buildPipDocument,
  type PipDomHandlers,
  type PipValues,
  updatePipDom,
  updatePipGrid,
  updatePipReactions,
} from './pip-dom'
import type { PipParticipant } from './pip-tile'

/**
 * A visible participant with sound whose name is its id; `fields` come last and so override any of
 * these defaults.
 */
const tile = (id: string, fields: Partial<PipParticipant> = {}): PipParticipant => ({
  id,
  name: id,
  audioEnabled: true,
  hasVideo: true,
  isScreenShare: false,
  isOverflow: false,
  overflowCount: 0,
  ...fields,
})
const tiles = (count: number) => Array.from({ length: count }, (_, at) => tile(`p${at}`))

const values: PipValues = {
  isMicMuted: false,
  isCameraMuted: true,
  isScreenSharing: false,
  isReconnecting: false,
  captionsEnabled: true,
  captionLines: [],
  bgSelection: { kind: 'none' },
  participantsForGrid: [],
}

/**
 * Only the handlers that the tests need. Since onDismiss is absent, the button to hide the window
 * must not appear, which a test below relies on.
 */
const handlers = {
  onToggleMic: vi.fn(),
  onSendReaction: vi.fn(),
  onSetBgSelection: vi.fn(),
  onRestore: vi.fn(),
} as unknown as PipDomHandlers

/**
 * Looks for either attribute, because the emoji buttons carry only a title while the other buttons
 * carry both.
 */
const named = (label: string) =>
  document.querySelector<HTMLElement>(`[aria-label="${label}"], [title="${label}"]`)
/**
 * `act` lets React apply the state changes of the click before the next expectation reads the
 * document.
 */
const press = (label: string) => act(() => named(label)?.click())
const tileOf = (id: string) => document.querySelector<HTMLElement>(`[data-tile-id="${id}"]`)
/** How much of a row the tiles take, in percent. */
const share = () => Math.round(parseFloat(tileOf('p0')!.style.flexBasis.replace('calc(', '')))
const show = (tiles: PipParticipant[]) => updatePipGrid(document, tiles)

let remove = () => {}
// All tests share one document, so the call of the test before is taken away first. In the first
// round `remove` does nothing.
beforeEach(() => {
  remove()
  remove = buildPipDocument(document, handlers, {
    ...values,
    bgEffectsSupported: true,
    bgCustomImages: [],
    videoKind: 'img',
  })
})

// Two tiles use one column (100%), three use two (50%), five use three (100 / 3, rounded to 33).
// The img must be the very same element afterwards, not an equal one, or a picture already put
// into it would be lost.
test('tiles stand in rows, and keep their pictures when others come', () => {
  show(tiles(2))
  expect(share()).toBe(100)
  const picture = tileOf('p1')!.querySelector('img')
  show(tiles(3))
  expect(share()).toBe(50)
  show([...tiles(4), tile('more', { isOverflow: true, overflowCount: 2 })])
  expect(share()).toBe(33)
  expect(tileOf('p1')!.querySelector('img')).toBe(picture)
  expect(named('2 more participants')?.textContent).toBe('+2')
})

// The colour is expected from `p1`, without the `:camera` part of the tile's id.
test('somebody without a picture keeps their colour from everywhere else', () => {
  show([tile('p1:camera', { hasVideo: false })])
  const { backgroundColor } = tileOf('p1:camera')!.querySelector<HTMLElement>('[style]')!.style
  expect(backgroundColor).toBe(avatarColor('p1'))
})

// When the screen goes, the tile that was a thumbnail must return to the layout in rows.
test('a shared screen stands alone, with the others below', () => {
  show([...tiles(3), tile('screen', { isScreenShare: true })])
  expect(tileOf('screen')?.textContent).toBe('screen · Presenting')
  expect(tileOf('screen')?.classList).toContain('basis-full')
  expect(tileOf('p0')?.classList).toContain('h-[54px]')
  show(tiles(1))
  expect(share()).toBe(100)
})

// Markup in names, captions and reactions has to come out as literal characters. The speaker's
// address is also shortened to `ann`.
test('names and words of others are nothing but text', () => {
  const name = '<b>x</b>'
  show([tile('x', { name })])
  updatePipDom(document, {
    ...values,
    participantsForGrid: [tile('x', { name })],
    captionLines: [{ speaker: 'ann@x.example', text: '<img src=x onerror=alert(1)>' }],
  })
  updatePipReactions(document, [{ id: '1', emoji: '💖', name }])
  expect(tileOf('x')?.textContent).toBe(name)
  expect(document.querySelector('#orvel-pip-captions')?.textContent).toBe('ann: <img src=x onerror=alert(1)>')
  expect(document.querySelector('#orvel-pip-reactions')?.textContent).toBe(`💖${name}`)
  expect(document.querySelector('b')).toBeNull()
})

// The emoji strip isn't opened before the emoji is pressed: a click made by code reaches a button
// inside a hidden element too. Choosing closes the menu, so it has to be opened again for the
// backgrounds.
test('the controls say what they do, and the panels close by Escape', () => {
  press('Mute')
  expect(handlers.onToggleMic).toHaveBeenCalledOnce()
  expect(named('Turn on camera')).not.toBeNull()
  press('More options')
  const menu = document.getElementById('orvel-pip-more-menu')!
  expect(menu.hidden).toBe(false)
  press('👏')
  expect(handlers.onSendReaction).toHaveBeenCalledExactlyOnceWith('👏')
  expect(menu.hidden).toBe(true)

  press('More options')
  act(() => screen.getByText('Backgrounds & effects').click())
  press('Full blur')
  expect(handlers.onSetBgSelection).toHaveBeenCalledExactlyOnceWith({ kind: 'blur', intensity: 'strong' })
  expect(document.getElementById('orvel-pip-bg-panel')).not.toBeNull()
  // Fired at the body, the key bubbles up to the listener on the document.
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(document.getElementById('orvel-pip-bg-panel')).toBeNull()
  expect(named('Hide mini window')).toBeNull()
})

// The second update shows that the notice goes away again once the connection is back.
test('a small window says so while the connection of its call is lost', () => {
  updatePipDom(document, { ...values, isReconnecting: true })
  expect(document.body.textContent).toContain('Reconnecting…')
  updatePipDom(document, values)
  expect(document.body.textContent).not.toContain('Reconnecting…')
})
