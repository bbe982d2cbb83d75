import { type SecretValue, secretsApi } from '../endpoints/secrets'
import { outdate } from '../query/other-windows'
import { queryKeys } from '../query/query-keys'
import { useWorkspaceQuery } from './workspace-query'

/** The names of the workspace's secrets. A value passes through on its way to the backend and is never kept. */
export function useSecrets(enabled: boolean) {
  const { queryKey, ...query } = useWorkspaceQuery({
    queryKey: queryKeys.secrets.list,
    queryFn: async () => (await secretsApi.list()).map(({ name }) => name),
    enabled,
  })
  const refresh = () => outdate(queryKey)

  const create = async (input: SecretValue) => {
    try {
      return await secretsApi.create(input)
    } finally {
      // Also after a failure: it may be there though the answer got lost, or be somebody else's.
      await refresh()
    }
  }
  const replace = async ({ name, value }: SecretValue) => {
    const secret = (await secretsApi.list()).find((known) => known.name === name)
    if (!secret) throw new Error(`The secret ${name} no longer exists.`)
    await secretsApi.update(secret.id, { value })
  }
  const remove = async (id: string) => {
    await secretsApi.delete(id)
    await refresh()
  }
  return { ...query, create, replace, remove }
}
