// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { avatarColor } from '@/core/theme/avatar-color'
import {
  buildPipDocument,
  type PipDomHandlers,
  type PipValues,
  updatePipDom,
  updatePipReactions,
} from './pip-dom'
import type { PipParticipant } from './pip-grid'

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

const handlers = {
  onToggleMic: vi.fn(),
  onSendReaction: vi.fn(),
  onSetBgSelection: vi.fn(),
  onRestore: vi.fn(),
} as unknown as PipDomHandlers

const named = (label: string) =>
  document.querySelector<HTMLElement>(`[aria-label="${label}"], [title="${label}"]`)
const counts = () => [...document.querySelectorAll('.orvel-pip-row')].map((row) => row.children.length)
const show = (participantsForGrid: PipParticipant[]) =>
  updatePipDom(document, { ...values, participantsForGrid })

beforeEach(() => {
  document.body.replaceChildren()
  buildPipDocument(document, handlers, {
    ...values,
    bgEffectsSupported: true,
    bgCustomImages: [],
    videoKind: 'img',
  })
})

test('tiles stand in rows, and keep their pictures when others come', () => {
  show(tiles(2))
  expect(counts()).toEqual([1, 1])
  const picture = document.querySelector('img.orvel-pip-media')
  show(tiles(3))
  expect(counts()).toEqual([2, 1])
  show([...tiles(4), tile('more', { isOverflow: true, overflowCount: 2 })])
  expect(counts()).toEqual([3, 2])
  expect(document.querySelector('img.orvel-pip-media')).toBe(picture)
  expect(named('2 more participants')?.textContent).toBe('+2')
})

test('somebody without a picture keeps their colour from everywhere else', () => {
  show([tile('p1:camera', { hasVideo: false })])
  const { backgroundColor } = document.querySelector<HTMLElement>('.orvel-pip-avatar')!.style
  expect(backgroundColor).toBe(avatarColor('p1'))
})

test('a shared screen stands alone, with the others below', () => {
  show([...tiles(3), tile('screen', { isScreenShare: true })])
  expect(document.querySelector('.orvel-pip-focus .orvel-pip-label')?.textContent).toBe('screen · Presenting')
  expect(document.querySelector('.orvel-pip-filmstrip')?.children).toHaveLength(3)
  show(tiles(1))
  expect(document.querySelector('.orvel-pip-filmstrip')).toBeNull()
})

test('names and words of others are nothing but text', () => {
  const name = '<b>x</b>'
  show([tile('x', { name })])
  updatePipDom(document, {
    ...values,
    participantsForGrid: [tile('x', { name })],
    captionLines: [{ speaker: 'ann@x.example', text: '<img src=x onerror=alert(1)>' }],
  })
  updatePipReactions(document, [{ id: '1', emoji: '💖', name }])
  expect(document.querySelector('.orvel-pip-label')?.textContent).toBe(name)
  expect(document.querySelector('#orvel-pip-captions')?.textContent).toBe('ann: <img src=x onerror=alert(1)>')
  expect(document.querySelector('.orvel-pip-burst')?.textContent).toBe(`💖${name}`)
  expect(document.querySelector('b')).toBeNull()
})

test('the controls say what they do, and the panels close by Escape', () => {
  named('Mute')?.click()
  expect(handlers.onToggleMic).toHaveBeenCalledOnce()
  expect(named('Turn on camera')).not.toBeNull()
  named('More options')?.click()
  const menu = document.getElementById('orvel-pip-more-menu')!
  expect(menu.hidden).toBe(false)
  named('👏')?.click()
  expect(handlers.onSendReaction).toHaveBeenCalledExactlyOnceWith('👏')
  expect(menu.hidden).toBe(true)

  const panel = document.getElementById('orvel-pip-bg-panel')!
  panel.hidden = false
  named('Full blur')?.click()
  expect(handlers.onSetBgSelection).toHaveBeenCalledExactlyOnceWith({ kind: 'blur', intensity: 'strong' })
  expect(panel.hidden).toBe(false)
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  expect(panel.hidden).toBe(true)
  expect(named('Hide mini window')).toBeNull()
})

test('a small window says so while the connection of its call is lost', () => {
  updatePipDom(document, { ...values, isReconnecting: true })
  expect(document.body.textContent).toContain('Reconnecting…')
  updatePipDom(document, values)
  expect(document.body.textContent).not.toContain('Reconnecting…')
})
