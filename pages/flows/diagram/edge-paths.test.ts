/*
 * Holds each kind of edge to its exact path data and to the place of its label, with a source at
 * the origin. The edges are drawn while the table is built; one test body then compares them.
 */
import { expect, it } from 'vitest'
import { fanPath, joinPath, lanePath } from './edge-paths'

const from = { x: 0, y: 0 }

// With a stem of 36 and a radius of 14 the first corner begins at 22. The fan's label stands at 36
// + 0.35 × 60 = 57, the lane's at 36 + 0.35 × 328 = 150.8.
it.each([
  ['goes straight on', fanPath(from, { x: 96, y: 0 }, 'LR'), 'M 0,0 L 36,0 L 96,0', { x: 57, y: 0 }],
  [
    'turns to its branch',
    fanPath(from, { x: 96, y: 110 }, 'LR'),
    'M 0,0 L 22,0 Q 36,0 36,14 L 36,96 Q 36,110 50,110 L 96,110',
    { x: 57, y: 110 },
  ],
  [
    'turns in little room',
    fanPath(from, { x: 96, y: 10 }, 'LR'),
    'M 0,0 L 31,0 Q 36,0 36,5 L 36,5 Q 36,10 41,10 L 96,10',
    { x: 57, y: 10 },
  ],
  [
    'runs down',
    fanPath(from, { x: 280, y: 96 }, 'TB'),
    'M 0,0 L 0,22 Q 0,36 14,36 L 266,36 Q 280,36 280,50 L 280,96',
    { x: 280, y: 57 },
  ],
  [
    'joins others late',
    joinPath(from, { x: 200, y: 110 }, 'LR'),
    'M 0,0 L 150,0 Q 164,0 164,14 L 164,96 Q 164,110 178,110 L 200,110',
    { x: 82, y: 0 },
  ],
  [
    'passes other branches',
    lanePath(from, { x: 400, y: 0 }, 110, 'LR'),
    'M 0,0 L 22,0 Q 36,0 36,14 L 36,96 Q 36,110 50,110 L 350,110 Q 364,110 364,96 L 364,14 Q 364,0 378,0 L 400,0',
    { x: 150.8, y: 110 },
  ],
])('an edge %s', (_what, drawn, path, label) => {
  expect(drawn.path).toBe(path)
  expect(drawn.label.x).toBeCloseTo(label.x)
  expect(drawn.label.y).toBeCloseTo(label.y)
})
