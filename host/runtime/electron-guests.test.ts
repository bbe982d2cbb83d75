import { expect, it, vi } from 'vitest'

import { electronGuests } from './electron-guests'

const sent = vi.hoisted((): unknown[] => [])
vi.mock('electron', () => ({
  WebContentsView: class {
    webContents = {
      on() {},
      setWindowOpenHandler() {},
      sendInputEvent: (event: object) => sent.push(event),
    }
  },
}))

const press = (keyCode: string, modifiers: string[]) => {
  sent.length = 0
  electronGuests
    .createView({ partition: 'persist:test' })
    .page.sendInputEvent({ type: 'keyDown', keyCode, modifiers })
  return sent
}

it('presses Enter with the keys that are held with it: alone it would send what only breaks a line', () => {
  const modifiers = ['shift']
  expect(press('Enter', ['shift', 'Hyper'])).toEqual([
    { type: 'keyDown', keyCode: 'Enter', modifiers },
    { type: 'char', keyCode: '\r', modifiers },
  ])
})
