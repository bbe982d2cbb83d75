import { type SecretValue, secretsApi } from '../endpoints/secrets'
import { outdateAfter } from '../query/other-windows'
import { queryKeys } from '../query/query-keys'
import { useWorkspaceQuery } from './workspace-query'

/** The names of the workspace's secrets. A value passes through on its way to the backend and is never kept. */
export function useSecrets(enabled: boolean) {
  const { queryKey, ...query } = useWorkspaceQuery({
    queryKey: queryKeys.secrets.list,
    queryFn: async () => (await secretsApi.list()).map(({ name }) => name),
    enabled,
  })

  const create = (input: SecretValue) => outdateAfter(secretsApi.create(input), queryKey)
  const replace = async ({ name, value }: SecretValue) => {
    const secret = (await secretsApi.list()).find((known) => known.name === name)
    if (!secret) throw new Error(`The secret ${name} no longer exists.`)
    await secretsApi.update(secret.id, { value })
  }
  const remove = (id: string) => outdateAfter(secretsApi.delete(id), queryKey)
  return { ...query, create, replace, remove }
}
