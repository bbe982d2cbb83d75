// @vitest-environment happy-dom
import type { DesktopBridge } from '@host/bridge'
import { act, render } from '@testing-library/react'
import { MemoryRouter, useLocation } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import { startDesktopSignIn } from '../accounts/desktop-sign-in'
import { storeAccountSession } from '../accounts/sessions'
import { mcpServersApi } from '../endpoints/mcp-servers'
import { type DeepLinkAction, DeepLinkListener, parseDeepLink } from './deep-links'

const route = (path: string): DeepLinkAction => ({ kind: 'route', path })
const MCP = '/app/integrations/mcp/callback'
const SLACK = '/app/integrations/slack/callback'

// Each row is a link and the action it must give; undefined means that the link is ignored. The
// parameters of a sign-in are written anew, so `desktop_code` comes first whatever their order in
// the link, while the query of the Slack callback is passed on as it came. In the row with
// `/../../../../settings` the URL parser resolves the dots, which leaves the path `/settings`, and
// that matches no known callback.
test.each<[string, DeepLinkAction | undefined]>([
  ['orvel://auth?code=C&state=S', route('/auth/callback?desktop_code=C&state=S')],
  ['orvel-dev://auth/?state=a%26b&code=c+d', route('/auth/callback?desktop_code=c+d&state=a%26b')],
  ['orvel://auth?code=C', undefined],
  [
    `orvel://oauth${MCP}?code=C&state=S&iss=https%3A%2F%2Fx`,
    { kind: 'mcp', code: 'C', state: 'S', iss: 'https://x' },
  ],
  [`orvel://oauth${MCP}?code=C&state=S`, { kind: 'mcp', code: 'C', state: 'S', iss: '' }],
  [`orvel://oauth${MCP}?code=C&state=S&error=denied`, route(`${MCP}?error=1`)],
  [`orvel://oauth${MCP}?state=S`, route(`${MCP}?error=1`)],
  [`orvel://oauth${SLACK}?code=a%2Fb&x=`, route(`${SLACK}?code=a%2Fb&x=`)],
  [`orvel://oauth${SLACK}/../../../../settings`, undefined],
  ['orvel://settings?code=C&state=S', undefined],
  ['no link', undefined],
])('%s', (text, action) => {
  expect(parseDeepLink(text)).toEqual(action)
})

afterEach(() => {
  globalThis.desktopBridge = undefined
  vi.restoreAllMocks()
})

test('a link that came before the pages is taken at once, later ones when they are announced', async () => {
  // The failure sends the listener to the callback page with `error=1`, so that the attempt shows
  // up among the paths.
  vi.spyOn(mcpServersApi, 'completeOAuth').mockRejectedValue(new Error('expired'))
  let pending: string | null = 'orvel://auth?code=C&state=S'
  let announce = () => {}
  const stop = vi.fn()
  globalThis.desktopBridge = {
    // A link is handed over once and then gone, so a second `take` finds null.
    takeDeepLink: () => {
      const link = pending
      pending = null
      return Promise.resolve(link)
    },
    onDeepLink: (listener: () => void) => {
      announce = listener
      return stop
    },
  } as unknown as DesktopBridge

  // Collects the location at each render of `Paths`; a link that is ignored adds nothing.
  const paths: string[] = []
  const Paths = () => {
    const { pathname, search } = useLocation()
    paths.push(pathname + search)
    return null
  }
  const { unmount } = await act(async () =>
    render(
      <MemoryRouter>
        <DeepLinkListener />
        <Paths />
      </MemoryRouter>,
    ),
  )
  pending = `orvel://oauth${MCP}?code=C&state=S`
  await act(async () => {
    announce()
    // The second announcement finds no link left, so the code is redeemed only once.
    announce()
  })
  // The sign-in link was followed although no sign-in had begun here: no account session was
  // stored yet, so `isUninvitedSignIn` let it through.
  expect(paths).toEqual(['/', '/auth/callback?desktop_code=C&state=S', `${MCP}?error=1`])
  expect(mcpServersApi.completeOAuth).toHaveBeenCalledExactlyOnceWith('S', 'C', '')

  // Any website can open such a link.
  storeAccountSession({ token: 't', expiresAt: 0, user: { sub: 'ada', email: '', name: '' } })
  // Now a session is stored and no sign-in with the state `S` is pending, so the same link leads
  // nowhere and the count stays at three.
  pending = 'orvel://auth?code=C&state=S'
  await act(async () => announce())
  expect(paths).toHaveLength(3)
  // The state in the address of a sign-in begun here is the one its link must bring back. With it
  // the link is followed even though somebody is signed in.
  const { searchParams } = new URL(await startDesktopSignIn())
  pending = `orvel://auth?code=C&state=${searchParams.get('state')}`
  await act(async () => announce())
  expect(paths).toHaveLength(4)
  unmount()
  // The effect returns what `onDeepLink` gave it, so unmounting ends the subscription.
  expect(stop).toHaveBeenCalledOnce()
})
