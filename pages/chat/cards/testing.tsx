/** A conversation that holds one card. */
import { act, render } from '@testing-library/react'
import { type ReactNode, useLayoutEffect, useState } from 'react'
import { MemoryRouter, useLocation } from 'react-router'
import { AuthContext, type AuthContextValue } from '@/core/accounts/auth-provider'
import { authState } from '@/core/accounts/auth-state'
import { AtomRegistryProvider } from '@/core/atom-registry'
import { PermissionsProvider } from '@/core/permissions'
import { queryClient } from '@/core/query/query-cache'
import { WebSocketProvider } from '@/core/realtime/web-socket-provider'
import type { CurrentUser } from '@/core/records'
import { ThemeModeProvider } from '@/core/theme/theme-mode'
import { TooltipProvider } from '@/ui/tooltip'
import { isNewerPolicy } from '../engine/message/policy'
import { PolicyCallbacksContext } from './policy-decisions'
import type { ToolCallPolicy } from '../engine/message/chat-message'

/**
 * A paused call on which the viewer may do everything. Given fields win, even when they are
 * undefined, so a test can take the revision away.
 */
export const policyWith = (fields: Partial<ToolCallPolicy> = {}): ToolCallPolicy => ({
  tool_call_id: 'call',
  status: 'paused',
  revision: 1,
  viewer_actions: ['allow', 'allow_always', 'reject', 'respond'],
  ...fields,
})

/**
 * The payload is stored as JSON text, as arguments_canonical is expected to be.
 */
export const askWith = (payload: object, fields: Partial<ToolCallPolicy> = {}): ToolCallPolicy =>
  policyWith({ kind: 'ask', arguments_canonical: JSON.stringify(payload), ...fields })

/**
 * Plays the conversation: it holds the current record, hands it to the card and takes the card's
 * updates. What a test wants to know is copied to the shared host object, outside React.
 */
function Host({ initial, children }: { initial: ToolCallPolicy; children: DrawCard }) {
  const [policy, setPolicy] = useState(initial)
  // Each update is noted, but only a newer one is drawn, so the records can hold more than the
  // screen ever showed.
  const onToolCallUpdated = (next: ToolCallPolicy) => {
    host.records.push(next)
    setPolicy((held) => (isNewerPolicy(held, next) ? next : held))
  }
  const path = useLocation().pathname
  // Without dependencies it runs after every render, so the test finds the current path and update
  // function as soon as rendering is done.
  useLayoutEffect(() => void Object.assign(host, { update: onToolCallUpdated, path }))
  return (
    <PolicyCallbacksContext value={{ onToolCallUpdated, onDecisionSubmitted: () => (host.goesOn += 1) }}>
      {children(policy)}
    </PolicyCallbacksContext>
  )
}

type DrawCard = (policy: ToolCallPolicy) => ReactNode

/**
 * Shared by the whole module, so it serves one card at a time; showCard resets it.
 */
const host = {
  /** All that the card handed over. */
  records: [] as ToolCallPolicy[],
  // Does nothing until Host has been rendered and puts its own function here.
  update: (_policy: ToolCallPolicy) => {},
  /** How often the agent was told to go on. */
  goesOn: 0,
  path: '',
}

/**
 * Holds just the members that the cards under test need, hence the cast.
 */
const account = {
  activeWorkspaceId: 'W',
  isSwitchingWorkspace: false,
  isSuperAdmin: false,
  company: { id: 'W', name: 'W' },
  dbUser: { id: 'me', role: 'member' } as CurrentUser,
} as AuthContextValue

/** Draws it in the workspace "W", as a conversation would: a record that is older than the held one changes nothing. */
export function showCard(policy: ToolCallPolicy, draw: DrawCard) {
  // All resetting comes before the render. Host writes its path and update function while
  // rendering is completed, and a later reset would wipe out the path. The emptied query cache
  // keeps answers of an earlier test from being reused.
  authState.setState({ activeWorkspaceId: 'W' })
  queryClient.removeQueries()
  Object.assign(host, { records: [], goesOn: 0, path: '' })
  render(
    <MemoryRouter>
      <AtomRegistryProvider>
        <AuthContext value={account}>
          <PermissionsProvider>
            <WebSocketProvider>
              <ThemeModeProvider>
                <TooltipProvider>
                  <Host initial={policy}>{draw}</Host>
                </TooltipProvider>
              </ThemeModeProvider>
            </WebSocketProvider>
          </PermissionsProvider>
        </AuthContext>
      </AtomRegistryProvider>
    </MemoryRouter>,
  )
  // These are functions because the members of host are replaced as the test goes on; plain values
  // would be frozen at the first render. A record reads as status and revision, such as "executing
  // 1".
  return {
    records: () => host.records.map(({ status, revision }) => `${status} ${revision}`),
    goesOn: () => host.goesOn,
    path: () => host.path,
    /** What happens elsewhere, as the conversation hears of it. */
    hear: (next: ToolCallPolicy) => act(() => host.update(next)),
  }
}
