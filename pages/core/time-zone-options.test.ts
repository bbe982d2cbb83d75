/*
 * Checks that blank, listed and unlisted zones are labelled, and that a trimmed zone of the user's
 * own comes after the 20 common ones.
 */
import { expect, it } from 'vitest'
import { COMMON_TIME_ZONES, timeZoneLabel, timeZoneOptions } from './time-zone-options'

it('names time zones', () => {
  const names = [' ', 'Asia/Tokyo', ' America/Argentina/Buenos_Aires '].map(timeZoneLabel)
  expect(names).toEqual(['UTC', 'Tokyo (JST)', 'America/Argentina/Buenos Aires'])
  expect(timeZoneOptions('UTC')).toEqual(COMMON_TIME_ZONES.map(({ zone }) => zone))
  expect(timeZoneOptions(' Asia/Kathmandu ').slice(20)).toEqual(['Asia/Kathmandu'])
})
