/** How the engine knows a key that somebody presses by its name. */
import type { KeyPress } from '../guests'
import { macEditCommand } from '../mac-edit-command'

const NAMED: Record<string, [key: string, code: number]> = Object.fromEntries(
  (
    [
      ['Backspace', 8],
      ['Tab', 9],
      ['Enter', 13],
      ['Escape', 27],
      ['PageUp', 33],
      ['PageDown', 34],
      ['End', 35],
      ['Home', 36],
      ['ArrowLeft', 37],
      ['ArrowUp', 38],
      ['ArrowRight', 39],
      ['ArrowDown', 40],
      ['Delete', 46],
    ] as const
  ).map(([key, code]) => [key.toLowerCase(), [key, code]]),
)

const MODIFIER_BITS: Record<string, number> = { alt: 1, control: 2, meta: 4, shift: 8 }

export function keyEvent(press: KeyPress, platform = process.platform) {
  const { type, keyCode, modifiers = [] } = press
  const [key, code] = NAMED[keyCode.toLowerCase()] ?? [keyCode, letterCode(keyCode)]
  // Without its text the key neither sends a form nor breaks a line.
  const text = key === 'Enter' && type === 'keyDown' ? '\r' : undefined
  const command = macEditCommand(press, platform)
  return {
    type: type === 'keyUp' ? ('keyUp' as const) : text ? ('keyDown' as const) : ('rawKeyDown' as const),
    key,
    code: /^[a-z]$/i.test(key) ? `Key${key.toUpperCase()}` : /^\d$/.test(key) ? `Digit${key}` : key,
    windowsVirtualKeyCode: code,
    modifiers: modifiers.reduce((bits, name) => bits | (MODIFIER_BITS[name] ?? 0), 0),
    ...(text && { text }),
    ...(command && { commands: [command] }),
  }
}

/** Without it "Control+A" would select nothing. */
const letterCode = (key: string): number => (/^[a-z0-9 ]$/i.test(key) ? key.toUpperCase().charCodeAt(0) : 0)
