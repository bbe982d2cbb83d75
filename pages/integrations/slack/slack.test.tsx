// @vitest-environment happy-dom
import { cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { Route, Routes, useLocation } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { authState } from '@/core/accounts/auth-state'
import { PermissionsProvider } from '@/core/permissions'
import { queryClient } from '@/core/query/query-cache'
import { playBackend, refuse, showPage } from '@/workspace/testing'
import { SlackCallback } from './slack-callback'
import { SlackInstallCard } from './slack-install-card'
import { SlackLink } from './slack-link'
import { useSlack } from './use-slack'

// The query client is shared by all tests here, so an answer left in it could stand in for a
// request that the next test expects. A desktop bridge that stays stubbed would likewise turn
// later tests into desktop ones.
afterEach(() => {
  cleanup()
  queryClient.removeQueries()
  vi.unstubAllGlobals()
})

/**
 * Joins the text across elements, which the question about the link needs: its names stand in
 * elements of their own.
 */
const text = () => document.body.textContent
const CALLBACK = '/app/integrations/slack/callback'

// Two refusals by Slack, one with wording of its own and one told as it came, then a missing code,
// and last a code that the backend turns down.
it.each([
  ['?error=access_denied&state=s', "Slack didn't connect: the install was cancelled."],
  ['?error=invalid_team', "Slack didn't connect: invalid_team."],
  ['?state=s', 'This page needs the code Slack sends back. Start again from Integrations.'],
  ['?code=c&state=gone', 'This installation has expired.'],
])('says why the install at %s did not end', async (query, message) => {
  const { written } = playBackend({
    'POST /slack/oauth/complete': refuse(400, { message: 'This installation has expired.' }),
  })
  showPage(() => null, { path: CALLBACK + query, screen: <SlackCallback /> })
  await screen.findByText(message)
  expect(screen.getByRole('link', { name: 'Back to Integrations' })).toBeTruthy()
  // Only the last address has both a code and a state, so it alone may reach the backend.
  expect(written()).toHaveLength(query.includes('code') ? 1 : 0)
})

it('ends an install once, and then shows the integrations', async () => {
  const { written } = playBackend({ 'POST /slack/oauth/complete': { connected: true } })
  const page = showPage(() => null, { path: `${CALLBACK}?code=c&state=s`, screen: <SlackCallback /> })
  await waitFor(() => expect(page.path()).toBe('/app/integrations'))
  // Comparing the whole list also catches a second POST, which would fail in real use because a
  // state is good for one attempt.
  expect(written()).toEqual(['POST /slack/oauth/complete {"code":"c","state":"s"}'])
})

it('links a Slack user only when asked to, and again after a failure', async () => {
  // The answer to the POST is a function, so it looks at this anew for each request: the first
  // click is refused, the second goes through.
  let isOpen = false
  const { written } = playBackend({
    'GET /slack/link/t%2F1': {
      slack_user_name: 'yara.o',
      slack_team_name: '',
      user_email: 'me@x.example',
      company_name: 'W',
    },
    'POST /slack/link/t%2F1': () => (isOpen ? {} : refuse(500, { message: 'Slack is away.' })()),
  })
  // The route supplies the `token` parameter. It arrives decoded as "t/1", and the request must
  // encode the slash again to meet the backend's "t%2F1".
  const screenAt = (
    <Routes>
      <Route path="/app/slack/link/:token" element={<SlackLink />} />
    </Routes>
  )
  showPage(() => null, { path: '/app/slack/link/t%2F1', screen: screenAt })
  const connect = await screen.findByRole('button', { name: 'Connect' })
  // The Slack team is '' here, so its " in …" drops out and the user's name is followed directly
  // by "to your Orvel account".
  expect(text()).toContain('Link Slack user yara.o to your Orvel account me@x.example in W? Only continue')
  expect(written()).toEqual([])
  fireEvent.click(connect)
  await screen.findByText('Slack is away.')
  isOpen = true
  fireEvent.click(screen.getByRole('button', { name: 'Connect' }))
  await screen.findByText('Connected. You can go back to Slack.')
  expect(screen.getByRole('link', { name: 'Close' })).toBeTruthy()
})

const INSTALL_URL = 'https://slack.example/install'

// The backend may answer with an object or with the bare address, and both must open the same
// page.
it.each([{ install_url: INSTALL_URL }, INSTALL_URL])('opens %j in the system browser', async (answer) => {
  const openExternal = vi.fn(() => Promise.resolve())
  vi.stubGlobal('desktopBridge', { openExternal })
  playBackend({ 'GET /slack/install?client=desktop': answer })
  await showPage(useSlack).value().install()
  expect(openExternal).toHaveBeenCalledWith(INSTALL_URL)
})

it('is connected to the workspace in which that was begun', async () => {
  const url = `${INSTALL_URL}?state=s1`
  vi.stubGlobal('desktopBridge', { openExternal: () => Promise.resolve() })
  playBackend({ 'GET /slack/install?client=desktop': url, 'POST /slack/oauth/complete': {} })
  const { install } = showPage(useSlack).value()
  // The workspace changes before install runs, so the state `s1` is noted for W2. The callback
  // must then finish for W2.
  authState.setState({ activeWorkspaceId: 'W2' })
  await install()
  // Set up only after the install, so that the POST found below is the one from the callback page.
  const fetched = vi.spyOn(globalThis, 'fetch')
  const page = showPage(() => useLocation().search, {
    path: `${CALLBACK}?code=c&state=s1`,
    screen: <SlackCallback />,
  })
  await waitFor(() => expect(page.value()).toBe('?slack=connected&company=W2'))
  const { headers } = fetched.mock.calls.find(([, request]) => request?.method === 'POST')![1]!
  expect(new Headers(headers).get('X-Orvel-Company-Id')).toBe('W2')
})

const card = (
  <PermissionsProvider>
    <SlackInstallCard />
  </PermissionsProvider>
)

it('can be started again by whoever comes back from Slack', async () => {
  const openExternal = vi.fn(() => Promise.resolve())
  vi.stubGlobal('desktopBridge', { openExternal })
  playBackend({ 'GET /slack/status': { connected: false }, 'GET /slack/install?client=desktop': INSTALL_URL })
  showPage(() => null, { me: { role: 'admin' }, screen: card })
  const button = await screen.findByRole('button', { name: 'Add to Slack' })
  fireEvent.click(button)
  // The browser has been opened by now, yet the button stays busy: opening it is only half of the
  // work.
  await vi.waitFor(() => expect(openExternal).toHaveResolved())
  expect(button.getAttribute('aria-busy')).toBe('true')
  // In the desktop app the return is told by the window's focus, which settles the other half.
  fireEvent.focus(window)
  await vi.waitFor(() => expect(button.getAttribute('aria-busy')).toBeNull())
})

it('is offered to nobody who may not install it', async () => {
  playBackend({ 'GET /slack/status': { connected: true, team_name: 'Team' } })
  showPage(() => null, { screen: card })
  // Waits for the status first. While it loads there is no button for anybody, and its absence
  // would prove nothing.
  await screen.findByText(/Installed in Team\./)
  expect(screen.queryByRole('button')).toBeNull()
})
