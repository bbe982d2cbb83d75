/*
 * Pins the wording of call lengths and name lists at the values where it changes.
 */
import { expect, it } from 'vitest'
import { jamDurationText, summarizeNames } from './jam-record-card'

it('tells how long a call took', () => {
  // 59.6 is still below a minute and is rounded, while 3599 is cut down to 59 minutes.
  const texts = [-1, 59.6, 60, 3599, 3600, 3720].map(jamDurationText)
  expect(texts).toEqual(['0 sec', '60 sec', '1 min', '59 min', '1 hr', '1 hr 2 min'])
})

it('names up to three people of a call', () => {
  const people = ['Ann', 'Ben', 'Cleo', 'Dan']
  const texts = [0, 1, 2, 3, 4].map((count) => summarizeNames(people.slice(0, count)).text)
  expect(texts).toEqual(['', 'Ann', 'Ann and Ben', 'Ann, Ben and Cleo', 'Ann, Ben and 2 others'])
})
