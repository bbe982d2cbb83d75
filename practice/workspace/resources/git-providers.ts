/** Where repositories come from: the hosting services that the workspace has connected. */
import type { GitRepository } from '@/core/endpoints/git-providers'

import { get, Refusal } from '../http/call'
import type { CallContext } from '../http/call'
import { usableConnections } from '../integrations/integrations'

const HOSTS = ['github']
/**
 * The place in this list makes the repository id, so storefront is 1, newsletter 2 and
 * warehouse-labels 3. Inserting a name before the end shifts the ids after it.
 */
const REPOSITORIES = ['storefront', 'newsletter', 'warehouse-labels']

/**
 * An unknown host is refused with 404, while a known host without a usable connection gives an
 * empty list. Both routes below rely on this difference.
 */
function connectionsOf(context: CallContext) {
  const { provider = '' } = context.params
  if (!HOSTS.includes(provider)) throw new Refusal(404, 'There is no such hosting service.')
  return usableConnections(context).filter((one) => one.provider === provider)
}

export const gitProviders = [
  get<{ providers: { key: string }[] }>('/git-providers', () => ({
    providers: HOSTS.map((key) => ({ key })),
  })),
  get<{ connections: { integration_connection_id: string }[] }>(
    '/git-providers/:provider/connections',
    (context) => ({
      connections: connectionsOf(context).map(({ id, label }) => ({ integration_connection_id: id, label })),
    }),
  ),
  get<{ repositories: GitRepository[] }>(
    '/git-providers/:provider/connections/:id/repositories',
    (context) => {
      // The id has to be among the connections that the caller may use for this very host. Beyond
      // that check the connection has no influence: each one gives the same repositories.
      if (!connectionsOf(context).some((one) => one.id === context.params.id))
        throw new Refusal(404, 'There is no such connection.')
      const repositories = REPOSITORIES.map((name, place) => ({
        id: place + 1,
        name,
        full_name: `northwind/${name}`,
        owner: { login: 'northwind' },
        default_branch: 'main',
        clone_url: `https://git.example/northwind/${name}.git`,
      }))
      return { repositories }
    },
  ),
]
