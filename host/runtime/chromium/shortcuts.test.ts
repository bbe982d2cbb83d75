/*
 * Checks the two halves of menu shortcuts apart from each other: how an accelerator's text becomes
 * the keys of one platform, and which items of a menu tree claim keys at all.
 */
import { describe, expect, it } from 'vitest'

import { claimedItems, parseAccelerator } from './shortcuts'

const held = { ctrl: false, alt: false, shift: false, meta: false }

describe('menu shortcuts', () => {
  it.each([
    ['CmdOrCtrl+N', 'linux', { ...held, key: 'n', ctrl: true }],
    ['CmdOrCtrl+N', 'darwin', { ...held, key: 'n', meta: true }],
    ['CmdOrCtrl+Shift+R', 'win32', { ...held, key: 'r', ctrl: true, shift: true }],
    ['Ctrl+,', 'linux', { ...held, key: ',', ctrl: true }],
    ['F11', 'linux', { ...held, key: 'f11' }],
  ] as const)('reads %s on %s', (accelerator, platform, keys) => {
    expect(parseAccelerator(accelerator, platform)).toEqual({ accelerator, ...keys })
  })

  it('claims the keys of enabled items at any depth, but none that are only shown', () => {
    const menu = [
      {
        label: 'File',
        submenu: [
          { label: 'New Channel', accelerator: 'CmdOrCtrl+N' },
          { label: 'Search…', accelerator: 'CmdOrCtrl+K', registerAccelerator: false },
          { label: 'Install', accelerator: 'CmdOrCtrl+I', enabled: false },
          { role: 'close' as const },
        ],
      },
      { role: 'windowMenu' as const },
    ]
    // The items come in menu order. Search and Install drop out, the close role brings its
    // standard W, and windowMenu, which has no submenu of its own, unfolds into minimize and
    // close, hence M and a second W.
    expect(claimedItems(menu).map(({ accelerator }) => accelerator)).toEqual([
      'CmdOrCtrl+N',
      'CmdOrCtrl+W',
      'CmdOrCtrl+M',
      'CmdOrCtrl+W',
    ])
  })
})
