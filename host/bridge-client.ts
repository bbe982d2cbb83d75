/** The page's half of the bridge, built from the table of members. */
import { bridgeMembers, type DesktopBridge } from './bridge'
import type { PageTransport } from './runtime/page-transport'

type Member = { kind: 'request' | 'notice' | 'push' }
type Members = { [name: string]: Member | Members }

/**
 * Looks for a string because a group may hold a member that is itself named `kind`, which would be
 * an object.
 */
const isMember = (entry: Member | Members): entry is Member => typeof entry.kind === 'string'

export function createDesktopBridge(transport: PageTransport): DesktopBridge {
  function member({ kind }: Member, name: string) {
    if (kind === 'request') return (...args: unknown[]) => transport.invoke(name, args)
    if (kind === 'notice') return (...args: unknown[]) => transport.send(name, args)
    // Returns what `transport.on` returns, which the page calls to remove its callback.
    return (callback: (...values: unknown[]) => void) => transport.on(name, callback)
  }

  // Builds the full names on the way down: `updater` passes on the prefix "updater.", so its
  // `getState` calls the transport with "updater.getState".
  const group = (members: Members, prefix = ''): Record<string, unknown> =>
    Object.fromEntries(
      Object.entries(members).map(([name, entry]) => [
        name,
        isMember(entry) ? member(entry, prefix + name) : group(entry, `${prefix}${name}.`),
      ]),
    )

  const bridge = group(bridgeMembers) as unknown as DesktopBridge
  // The spread comes first, so the members below replace the generated ones and call them through
  // `bridge`.
  return {
    ...bridge,
    platform: transport.platform,
    versions: transport.versions,
    agentPing(workspaceId, sessionId) {
      console.log(`[agent] ping workspace=${workspaceId} session=${sessionId}`)
      bridge.agentPing(workspaceId, sessionId)
    },
    agentStopSession(workspaceId, sessionId) {
      console.log(`[agent] stop workspace=${workspaceId} session=${sessionId}`)
      bridge.agentStopSession(workspaceId, sessionId)
    },
    // Reduces null, an empty string and other types to undefined, so a page has one case for a
    // missing id.
    onNotificationClick: (callback) =>
      bridge.onNotificationClick((id) => callback(typeof id === 'string' && id ? id : undefined)),
  }
}
