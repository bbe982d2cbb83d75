/** With whom somebody shares the account that they signed in to a tool server with. */
import { useMcpOAuthShares } from '@/core/data/mcp'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { ShareRecipientsPicker } from '../share-recipients-picker'
import { FailureLine } from '@/ui/states'

/**
 * Connects the shares of one server to the recipients picker: the list and its query state go in,
 * and sharing or revoking comes back as a mutation.
 */
export function McpShareSettings({ serverId }: { serverId: string }) {
  const { data, share, revoke, ...query } = useMcpOAuthShares(serverId)
  // The variable of the mutation is the change itself, so sharing and revoking use one mutation
  // and one failure line.
  const { failure, mutate } = useCachedMutation({
    mutationFn: (change: () => Promise<void>) => change(),
    unexplained: 'Could not update sharing.',
  })
  return (
    <>
      <ShareRecipientsPicker
        query={query}
        shares={data}
        onShare={(type, id) => mutate(() => share(type, id))}
        onRevoke={(id) => mutate(() => revoke(id))}
      />
      <FailureLine className="mt-2">{failure}</FailureLine>
    </>
  )
}
