/*
 * Pins the numbers of the string hash, and the icon, shape and hue that given projects and threads
 * get from their ids and choices.
 */
import { Layers, User } from 'lucide-react'
import { expect, test } from 'vitest'
import { AGENT_GLYPH_SHAPES, agentGlyph } from './agent-glyph'
import { PROJECT_ICONS, projectVisual, stringHash } from '@/workspace/project-visual'

// Each step multiplies by 31 and adds the next character code: `abc` is (97 × 31 + 98) × 31 + 99 =
// 96354.
test.each([
  ['', 0],
  ['a', 97],
  ['abc', 96354],
  ['draft', 95844769],
])('the hash of "%s" is %d', (text, hash) => expect(stringHash(text)).toBe(hash))

// An unknown choice counts as none. A personal project keeps its chosen colour, but its icon
// choice gives way to `User`.
test.each([
  ['nothing is chosen', {}, Layers, 'text-hue-cyan'],
  ['a choice is unknown', { meta: { color: 'purple', icon: 'compass' } }, Layers, 'text-hue-cyan'],
  ['both are chosen', { meta: { color: 'slate', icon: 'folder' } }, PROJECT_ICONS[0]!.Icon, 'text-hue-slate'],
  ['it is personal', { is_personal: true, meta: { color: 'red', icon: 'folder' } }, User, 'text-hue-red'],
])('a project shows its icon and colour when %s', (_case, project, Icon, hueClass) =>
  expect(projectVisual({ id: 'abc', is_personal: false, ...project })).toEqual({ Icon, hueClass }),
)

test('a thread that does not exist yet is a clover', () =>
  expect(agentGlyph('draft')).toEqual({ shape: AGENT_GLYPH_SHAPES.clover, hueClass: 'text-hue-sky' }))
