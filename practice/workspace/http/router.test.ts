/*
 * Checks that the router picks the right call out of overlapping patterns and decodes parameters
 * only after splitting the path. One table of calls serves both tests; their handlers are never
 * run, since just the chosen pattern and its parameters are compared.
 */
import { expect, test } from 'vitest'

import { get, put } from './call'
import { createRouter } from './router'

/**
 * `/topics/:id` stands before the fixed path on purpose: matching in the order written would pick
 * it first.
 */
const calls = [
  get('/topics/:id', () => null),
  get('/topics/notification-prefs', () => null),
  put('/topics/:id', () => null),
  get('/projects/:id/files/*path', () => null),
  get('/projects/:id/files/meta', () => null),
  get('/workspace-skills/:slug/content', () => null),
]

test.each([
  ['GET', '/topics/notification-prefs', '/topics/notification-prefs', {}],
  ['PUT', '/topics/notification-prefs', '/topics/:id', { id: 'notification-prefs' }],
  ['GET', '/projects/p1/files/meta', '/projects/:id/files/meta', { id: 'p1' }],
  ['GET', '/projects/p1/files/src/a%20b.ts', '/projects/:id/files/*path', { id: 'p1', path: 'src/a b.ts' }],
  [
    'GET',
    '/workspace-skills/writing%2Fnotes/content',
    '/workspace-skills/:slug/content',
    { slug: 'writing/notes' },
  ],
])('%s %s', (method, path, pattern, params) => {
  const found = createRouter(calls)(method, path)
  expect(found?.call.path).toBe(pattern)
  expect(found?.params).toEqual(params)
})

test('knows no call for an empty segment, another method or a longer path', () => {
  const route = createRouter(calls)
  // The trailing slash leaves an empty last segment, which no parameter accepts.
  expect(route('GET', '/topics/')).toBeNull()
  expect(route('DELETE', '/topics/t1')).toBeNull()
  expect(route('GET', '/topics/t1/more')).toBeNull()
})
