/** The small shape by which an agent thread is recognised, picked by its id. */
import { AUTO_PROJECT_HUES, pickByHash, stringHash } from '@/workspace/project-visual'

const AGENT_HUES = [...AUTO_PROJECT_HUES, 'text-hue-sky', 'text-hue-purple', 'text-hue-lime']

const circle = (x: number, y: number, radius: number): string =>
  `M${x - radius} ${y}a${radius} ${radius} 0 1 0 ${2 * radius} 0a${radius} ${radius} 0 1 0 ${-2 * radius} 0Z`

const polygon = (points: string): string => `M${points}Z`

/** Outlines in a box of 32 by 32, drawn with round joins 3 wide. */
export const AGENT_GLYPH_SHAPES = {
  circle: circle(16, 16, 13),
  clover: [circle(16, 9.5, 6.5), circle(22.5, 16, 6.5), circle(16, 22.5, 6.5), circle(9.5, 16, 6.5)].join(''),
  hexagon: polygon('16 3.5 27 9.75 27 22.25 16 28.5 5 22.25 5 9.75'),
  diamond: polygon('16 3 29 16 16 29 3 16'),
  triangle: polygon('16 5 28 26 4 26'),
  arch: 'M5 27V14a11 11 0 0 1 22 0V27Z',
  square: 'M9 5H23a4 4 0 0 1 4 4V23a4 4 0 0 1-4 4H9a4 4 0 0 1-4-4V9a4 4 0 0 1 4-4Z',
  pentagon: polygon('16 3 28.4 12 23.6 26.5 8.4 26.5 3.6 12'),
  star: polygon('16 3 19.2 11.6 28.4 12 21.2 17.7 23.6 26.5 16 21.5 8.4 26.5 10.8 17.7 3.6 12 12.8 11.6'),
  cross: 'M12 4h8v8h8v8h-8v8h-8v-8H4v-8h8Z',
  leaf: 'M16 5H27V16A11 11 0 0 1 16 27H5V16A11 11 0 0 1 16 5Z',
  triangleDown: polygon('4 6 28 6 16 27'),
}

/** A thread that doesn't exist yet has the key "draft". */
export function agentGlyph(key: string): { shape: string; hueClass: string } {
  const hash = stringHash(key)
  return {
    shape: pickByHash(Object.values(AGENT_GLYPH_SHAPES), hash),
    hueClass: pickByHash(AGENT_HUES, hash >>> 8),
  }
}
