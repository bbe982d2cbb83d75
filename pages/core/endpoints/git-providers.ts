/*
 * Lists git providers, then one provider's connections, then one connection's repositories, each
 * path extending the one before. Provider and connection id go through free, so a slash in them is
 * percent-encoded instead of refused.
 */
import { at, free, get } from './operation'

export interface GitRepository {
  id: number | string
  name: string
  full_name: string
  owner: { login: string }
  default_branch: string
  clone_url: string
}

export const gitProvidersApi = {
  list: () => get<{ providers: { key: string }[] }>(at`/git-providers`),
  listConnections: (provider: string) =>
    get<{ connections: { integration_connection_id: string }[] }>(
      at`/git-providers/${free(provider)}/connections`,
    ),
  listRepositories: (provider: string, connectionId: string) =>
    get<{ repositories: GitRepository[] }>(
      at`/git-providers/${free(provider)}/connections/${free(connectionId)}/repositories`,
    ),
}
