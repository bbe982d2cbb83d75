/*
 * Pins down which times nextFiring finds, by walking from one firing to the next and comparing
 * short UTC stamps. The cases cover names, ranges, steps and both spellings of Sunday, then the
 * two changes of the clocks in Berlin, and last an unknown zone.
 */
import { expect, it } from 'vitest'
import { nextFiring } from './cron'

/**
 * The stamp drops the year: both firings of the first of February read 02-01T09:00, though they
 * are a year apart.
 */
const firings = (expression: string, zone: string, from: string, count: number): string[] => {
  const times: string[] = []
  let time: number | null = Date.parse(from)
  while (times.length < count && (time = nextFiring(expression, zone, time)) !== null)
    times.push(new Date(time).toISOString().slice(5, 16))
  return times
}

// The first of January 2027 is a Friday, so MON-FRI jumps from there to Monday the fourth.
it.each([
  ['0 9 * * MON-FRI', ['01-01T09:00', '01-04T09:00']],
  ['0 9 * * SAT-SUN', ['01-02T09:00', '01-03T09:00']],
  ['0 9 * * 6-7', ['01-02T09:00', '01-03T09:00']],
  ['0 9 * * 1-7', ['01-01T09:00', '01-02T09:00']],
  ['0 9 * * 0-0', ['01-03T09:00', '01-10T09:00']],
  ['0 9 * * 7', ['01-03T09:00', '01-10T09:00']],
  ['0 9 1 feb *', ['02-01T09:00', '02-01T09:00']],
  ['*/20 8-9 * * *', ['01-01T08:00', '01-01T08:20']],
])('%s runs at %j', (expression, times) =>
  expect(firings(expression, 'UTC', '2027-01-01T07:00Z', 2)).toEqual(times),
)

it.each([
  ['an hour that is left out', '30 2 * * *', '2027-03-27T12:00Z', ['03-28T01:00', '03-29T00:30']],
  ['an hour that comes twice', '30 2 * * *', '2027-10-30T12:00Z', ['10-31T00:30', '11-01T01:30']],
  ['each hour of a longer day', '0 * * * *', '2027-10-30T23:30Z', ['10-31T00:00', '10-31T01:00']],
])('a change of the clocks runs a job once: %s', (_what, expression, from, times) =>
  expect(firings(expression, 'Europe/Berlin', from, 2)).toEqual(times),
)

it('never fires in a zone that there is not: flows may name one', () =>
  expect(firings('* * * * *', 'Mars/Base', '2027-01-01T07:00Z', 1)).toEqual([]))
