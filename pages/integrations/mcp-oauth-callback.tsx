/** Where the sign-in to a tool server comes back to: it ends the connection, and then its own window. */
import { useSearchParams } from 'react-router'
import { useMcpOAuthCompletion } from '@/core/data/mcp'
import { messageOf } from '@/core/message-of'
import { pagePaddingClass } from '@/ui/page-layout'
import { Spinner } from '@/ui/spinner'

/**
 * Hands what the sign-in put into the address to the completion hook and shows how that goes.
 * Nothing here has to be clicked.
 */
export function McpOAuthCallback() {
  const [parameters] = useSearchParams()
  // A missing parameter reads as an empty string, which `progress` then treats like an empty one.
  const of = (name: string) => parameters.get(name) ?? ''
  const hasFailed = parameters.has('error')
  // A reported error wins even if a code came along: the hook gets an empty code.
  const code = hasFailed ? '' : of('code')
  const state = of('state')
  const { isError, error, isSuccess } = useMcpOAuthCompletion(code, state, of('iss'))

  // The order matters: a refusal and an incomplete address are told from the parameters alone,
  // before the state of the request is looked at.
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
    <div className={pagePaddingClass}>
      <section className="mx-auto max-w-130 rounded-xl border border-border bg-surface-raised p-5 shadow-raised">
        <h1 className="text-md font-semibold">Connecting MCP</h1>
        <output className="mt-1 flex items-center gap-2 text-muted-foreground">{progress()}</output>
      </section>
    </div>
  )
}
