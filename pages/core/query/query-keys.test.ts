/*
 * Checks two rules of the key builders: where the workspace id stands, and what a missing filter
 * means.
 */
import { expect, test } from 'vitest'
import { queryKeys } from './query-keys'

test('the workspace stands second in every key that belongs to one', () => {
  const withoutWorkspace = Object.entries(queryKeys).flatMap(([family, builders]) =>
    Object.entries(builders as Record<string, (...parts: string[]) => unknown[]>)
      .filter(([, build]) => build('W', 'x', 'y', 'z')[1] !== 'W')
      .map(([name]) => `${family}.${name}`),
  )
  // The order is that of the declarations, which `Object.entries` keeps. A builder whose second
  // element isn't its first argument turns up here.
  expect(withoutWorkspace).toEqual([
    'account.user',
    'account.security',
    'oauth.grants',
    'oauth.consent',
    'integrations.catalog',
    'integrations.slackLink',
    'jams.link',
  ])
})

test('canvases without a filter are all canvases', () => {
  expect(queryKeys.canvases.list('W')).toEqual(queryKeys.canvases.list('W', 'all'))
})
