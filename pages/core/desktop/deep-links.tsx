import { useEffect } from 'react'
import { useNavigate } from 'react-router'
import { pendingDesktopSignIn } from '../accounts/desktop-sign-in'
import { getCustomAuthSessions } from '../accounts/sessions'
import { completeMcpOAuth } from '../data/mcp'
import { ROUTES } from '../paths'
import { useLatest } from '../use-latest'
import { mainWindowBridge } from './bridge'

export type DeepLinkAction =
  | { kind: 'route'; path: string }
  | { kind: 'mcp'; code: string; state: string; iss: string }

const MCP_FAILED_PATH = `${ROUTES.MCP_OAUTH_CALLBACK}?error=1`

/** What a link of the application's own scheme asks for. Links come from anywhere, so only known ones count. */
export function parseDeepLink(text: string): DeepLinkAction | undefined {
  if (!URL.canParse(text)) return undefined
  const { host, pathname, search, searchParams } = new URL(text)
  const code = searchParams.get('code')
  const state = searchParams.get('state')
  if (host === 'auth') {
    if (!code || !state) return undefined
    const query = new URLSearchParams({ desktop_code: code, state })
    return { kind: 'route', path: `${ROUTES.AUTH_CALLBACK}?${query}` }
  }
  if (host !== 'oauth') return undefined
  if (pathname === ROUTES.SLACK_CALLBACK) return { kind: 'route', path: pathname + search }
  if (pathname !== ROUTES.MCP_OAUTH_CALLBACK) return undefined
  if (!code || !state || searchParams.has('error')) return { kind: 'route', path: MCP_FAILED_PATH }
  return { kind: 'mcp', code, state, iss: searchParams.get('iss') ?? '' }
}

/** Any website can open a sign-in link. Somebody who is signed in follows it only if they began that sign-in. */
function isUninvitedSignIn(path: string): boolean {
  const [page, query] = path.split('?')
  if (page !== ROUTES.AUTH_CALLBACK || getCustomAuthSessions().length === 0) return false
  return !pendingDesktopSignIn(new URLSearchParams(query).get('state') ?? '')
}

/** Takes up the links that bring the user back from the system browser. */
export function DeepLinkListener() {
  const navigate = useLatest(useNavigate())
  useEffect(() => {
    const { takeDeepLink, onDeepLink } = mainWindowBridge() ?? {}
    if (!takeDeepLink) return undefined
    const take = async () => {
      const link = await takeDeepLink()
      const action = link ? parseDeepLink(link) : undefined
      if (action?.kind === 'route' && isUninvitedSignIn(action.path)) return
      if (action?.kind === 'route') {
        await navigate()(action.path)
      } else if (action) {
        await completeMcpOAuth(action.state, action.code, action.iss).catch(() => navigate()(MCP_FAILED_PATH))
      }
    }
    void take()
    return onDeepLink?.(() => void take())
  }, [navigate])
  return null
}
