/*
 * Pins down where a sign-in may lead and how the links between the auth pages are written. The
 * cases cover the filter for return paths, the links that carry such a path or other details, and
 * the choice of the page that follows a sign-in.
 */
import { expect, it } from 'vitest'
import {
  authPageUrl,
  loginUrlWithNext,
  postSignInDestination,
  reauthLoginUrl,
  safeNextPath,
} from './sign-in-links'

// Browsers read a backslash as a slash and drop tabs and line breaks, so '/\t/evil.example' would
// mean another host. Dots and escapes are resolved too: '/flows/../%6cogout/' ends up at the
// logout page. '/login-help' shows that a shared beginning alone is no reason to refuse.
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
  ['/./logout', false],
  ['/flows/../%6cogout/', false],
])('%j may follow a sign-in: %s', (path, safe) => {
  expect(safeNextPath(path)).toBe(safe ? path : null)
})

it('carries the path to return to', () => {
  expect(loginUrlWithNext('/select-workspace?invite=abc')).toBe(
    '/login?next=%2Fselect-workspace%3Finvite%3Dabc',
  )
  // Home is the default anyway, and a refused path is left out, so both give the bare address.
  expect(loginUrlWithNext('/')).toBe('/login')
  expect(loginUrlWithNext('/logout')).toBe('/login')
})

it('takes along what the next page needs to know', () => {
  expect(reauthLoginUrl('a+b@x.org', 'w 1')).toBe('/login?mode=reauth&email=a%2Bb%40x.org&company=w+1')
  expect(reauthLoginUrl('a@x.org')).toBe('/login?mode=reauth&email=a%40x.org')
  // The empty email vanishes from the query instead of staying as 'email='.
  expect(authPageUrl('/register', { mode: 'add-account', invite: 'i1', email: '' })).toBe(
    '/register?mode=add-account&invite=i1',
  )
  expect(authPageUrl('/register')).toBe('/register')
})

// Most inputs also hold a value that a weaker rule would answer, which proves the precedence: the
// invitation beats the path, and the path beats the further account. In the third case the path is
// refused, so the next rule decides.
it.each<[string, Parameters<typeof postSignInDestination>[0], string]>([
  [
    'an invitation before all else',
    { inviteToken: 'a/b', next: '/flows', workspaceCount: 3 },
    '/select-workspace?invite=a%2Fb',
  ],
  ['the page that asked', { next: '/flows?x=1', isAddingAccount: true, workspaceCount: 3 }, '/flows?x=1'],
  [
    'the choice for a further account',
    { next: '//evil.example', isAddingAccount: true, connectedWorkspaceCount: 1, workspaceCount: 1 },
    '/select-workspace?from=add-account',
  ],
  [
    'home for an account that came back',
    { isAddingAccount: true, isReauth: true, connectedWorkspaceCount: 1, workspaceCount: 3 },
    '/',
  ],
  ['the choice between two workspaces', { workspaceCount: 2 }, '/select-workspace'],
  ['the choice of an invitation', { pendingInviteCount: 1, workspaceCount: 0 }, '/select-workspace'],
  ['home with a single workspace', { workspaceCount: 1 }, '/'],
])('leads to %s', (_, signIn, destination) => {
  expect(postSignInDestination(signIn)).toBe(destination)
})
