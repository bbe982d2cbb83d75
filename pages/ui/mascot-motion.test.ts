/*
 * Runs `nextPose` frame by frame with made-up moments, so no browser or clock is needed. Each test
 * carries the pose of one run into the next, as the real frame loop does.
 */
import { expect, test } from 'vitest'
import { type MascotMoment, type MascotPose, nextPose, restingPose } from './mascot-motion'

const idle: MascotMoment = {
  step: 1 / 60,
  active: false,
  target: { x: 0, y: 0 },
  waiting: false,
  cycle: () => 0,
}
const looking: MascotMoment = { ...idle, active: true, target: { x: 0.8, y: -0.4 } }

/**
 * The first pose is made before the loop, so 2 seconds make 120 steps.
 */
const after = (seconds: number, moment: MascotMoment, from: MascotPose = restingPose) => {
  let pose = nextPose(from, moment)
  for (let frame = 1; frame < seconds * 60; frame++) pose = nextPose(pose, moment)
  return pose
}

test('the face comes to look at the pointer, and to rest once the pointer is still', () => {
  const attentive = after(2, looking)
  expect(attentive.x).toBeCloseTo(0.8, 2)
  expect(attentive.y).toBeCloseTo(-0.4, 2)
  expect(attentive).toMatchObject({ spin: 0, atRest: false })
  expect(after(6, idle, attentive)).toEqual({ ...restingPose, atRest: true })
})

test('leave to spin is neither given nor taken while the face spins', () => {
  // 0.37 lies between 0.32 and 0.42, where `spin` keeps its value whatever is wanted.
  const midSpin = { cycle: () => 0.37 }
  expect(after(1, { ...looking, ...midSpin }).spin).toBe(1)
  const waiting = after(1, { ...idle, waiting: true })
  expect(waiting.spin).toBe(0)
  expect(after(1, { ...idle, ...midSpin }, waiting)).toMatchObject({ spin: 0, atRest: false })
  expect(after(1, idle, waiting).spin).toBe(1)
})
