import { expect, it } from 'vitest'
import { describeCron } from './schedule-timing'

it.each([
  ['*/15 * * * *', 'Every 15 minutes (UTC)'],
  ['*/1 * * * *', 'Every 1 minute (UTC)'],
  ['*/60 * * * *', 'Cron */60 * * * * (UTC)'],
  ['30 */1 * * *', 'Every 1 hour at minute 30 (UTC)'],
  ['0 * * * *', 'Cron 0 * * * * (UTC)'],
  ['0 9 * * *', 'every day at 09:00 (UTC)'],
  ['0 9 * * 1-5', 'weekdays at 09:00 (UTC)'],
  ['30 18 * * 0,6', 'weekends at 18:30 (UTC)'],
  ['0 9 * * 5,1', 'Mon, Fri at 09:00 (UTC)'],
  ['0 9 * * 0-7', 'every day at 09:00 (UTC)'],
  ['0 9 * * 5-1', 'Cron 0 9 * * 5-1 (UTC)'],
  ['0 9 15 * *', 'Day 15 of each month at 09:00 (UTC)'],
  ['0 9 1,15 * *', 'Cron 0 9 1,15 * * (UTC)'],
  ['0 9 1 * 1', 'Cron 0 9 1 * 1 (UTC)'],
  ['0 9 * 6 *', 'Cron 0 9 * 6 * (UTC)'],
  ['', 'Cron 0 9 * * 1-5 (UTC)'],
])('describes %j', (cron, words) => {
  expect(describeCron(cron)).toBe(words)
})

it('names the time zone', () => {
  expect(describeCron('0 9 * * *', 'America/Sao_Paulo')).toBe('every day at 09:00 (America/Sao Paulo)')
})
