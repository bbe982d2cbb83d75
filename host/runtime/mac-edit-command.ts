import type { KeyPress } from './guests'

const commands = {
  'meta+a': 'selectAll',
  'meta+c': 'copy',
  'meta+v': 'paste',
  'meta+x': 'cut',
  'meta+z': 'undo',
  'meta+shift+z': 'redo',
} as const

type Command = (typeof commands)[keyof typeof commands]

/** On macOS the system, not the engine, knows what these keys do in a text. */
export function macEditCommand(
  { type, keyCode, modifiers = [] }: KeyPress,
  platform: string = process.platform,
): Command | undefined {
  if (platform !== 'darwin' || type !== 'keyDown') return undefined
  const keys = [...modifiers.toSorted(), keyCode.toLowerCase()].join('+')
  return (commands as Partial<Record<string, Command>>)[keys]
}
