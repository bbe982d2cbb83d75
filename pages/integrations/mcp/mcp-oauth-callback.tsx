/** Where the sign-in to a tool server comes back to: it ends the connection, and then its own window. */
import { useSearchParams } from 'react-router'
import { useMcpOAuthCompletion } from '@/core/data/mcp'
import { messageOf } from '@/core/message-of'
import { Spinner } from '@/ui/spinner'
import { NoticeCard } from '../notice-card'

/**
 * Passes `code`, `state` and `iss` from the address to the completion hook, with an empty string
 * for one that is missing, and turns the outcome into one line of text. `progress` tests the
 * address before the request, so an address that can't work gets its message and not an endless
 * spinner.
 */
export function McpOAuthCallback() {
  const [parameters] = useSearchParams()
  const of = (name: string) => parameters.get(name) ?? ''
  const hasFailed = parameters.has('error')
  // An error outranks a code: `?error=access_denied&code=c` gives an empty code, and no request
  // goes out.
  const code = hasFailed ? '' : of('code')
  const state = of('state')
  const { isError, error, isSuccess } = useMcpOAuthCompletion(code, state, of('iss'))

  const progress = () => {
    if (hasFailed) return "The MCP connection didn't finish. Start again from the Integrations page."
    if (!code || !state)
      return 'This page needs the code the MCP service sends back. Start again from the Integrations page.'
    if (isError)
      return messageOf(error, "The MCP connection didn't finish. Start again from the Integrations page.")
    if (isSuccess) return 'Connected. You can close this window.'
    return (
      <>
        <Spinner /> Finishing the connection…
      </>
    )
  }
  return (
    <NoticeCard title="Connecting MCP">
      <output className="flex items-center gap-2 text-muted-foreground">{progress()}</output>
    </NoticeCard>
  )
}
