import { expect, it } from 'vitest'
import { loginUrlWithNext, safeNextPath } from './sign-in-links'

it.each([
  ['/flows?x=1#y', true],
  ['/login-help', true],
  ['', false],
  ['flows', false],
  ['//evil.example', false],
  ['/\\evil.example', false],
  ['/\t/evil.example', false],
  ['/\n\\evil.example', false],
  ['/login', false],
  ['/login?next=/flows', false],
  ['/logout', false],
])('%j may follow a sign-in: %s', (path, safe) => {
  expect(safeNextPath(path)).toBe(safe ? path : null)
})

it('carries the path to return to', () => {
  expect(loginUrlWithNext('/select-workspace?invite=abc')).toBe(
    '/login?next=%2Fselect-workspace%3Finvite%3Dabc',
  )
  expect(loginUrlWithNext('/')).toBe('/login')
  expect(loginUrlWithNext('/logout')).toBe('/login')
})
