/** With whom somebody shares the account that they signed in to a tool server with. */
import { useState } from 'react'
import { useMcpOAuthShares } from '@/core/data/mcp'
import { messageOf } from '@/core/message-of'
import { ShareRecipientsPicker } from '../share-recipients-picker'

export function McpShareSettings({ serverId }: { serverId: string }) {
  const { data, isLoading, share, revoke } = useMcpOAuthShares(serverId)
  const [error, setError] = useState<string | null>(null)
  const run = async (step: Promise<void>) => {
    setError(null)
    try {
      await step
    } catch (failure) {
      setError(messageOf(failure, 'Could not update sharing.'))
    }
  }
  return (
    <>
      <ShareRecipientsPicker
        shares={data}
        loading={isLoading}
        onShare={(type, id) => void run(share(type, id))}
        onRevoke={(id) => void run(revoke(id))}
      />
      {error && (
        <p role="alert" className="mt-2 text-sm wrap-anywhere text-danger">
          {error}
        </p>
      )}
    </>
  )
}
