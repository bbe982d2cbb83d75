import { Check, Plug, RefreshCw, Send } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { errorStatus } from '@/core/api/errors'
import type { CanvasDetail, CanvasProvider } from '@/core/endpoints/canvases'
import { integrationsApi } from '@/core/endpoints/integrations'
import { messageOf } from '@/core/message-of'
import { ROUTES } from '@/core/paths'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { FailureLine } from '@/ui/states'
import { providerLabel, providersWithoutConnection } from './canvas-actions'

interface MissingAccessBannerProps {
  /** A strip over the running canvas, or a box among others. */
  variant: 'banner' | 'card'
  detail: CanvasDetail
  onRefresh: () => void
}

/** Names the services that the member has no connection of, and has a colleague asked for one. */
export function MissingAccessBanner({ variant, detail, onRefresh }: MissingAccessBannerProps) {
  const missing = providersWithoutConnection(detail)
  const { requested, requesting, failures, request } = useAccessRequests(detail.artifact.id, onRefresh)
  if (missing.length === 0) return null
  return (
    <section
      aria-label="Missing integration access"
      className={cn(
        'flex gap-3 bg-warning/10 px-4 py-3 text-sm',
        variant === 'banner' ? 'max-h-1/2 shrink-0 overflow-y-auto border-b' : 'rounded-lg',
      )}
    >
      <Plug className="mt-0.5 text-warning" />
      <div className="flex min-w-0 flex-1 flex-col gap-2">
        <div className="flex flex-wrap items-start justify-between gap-2">
          <p className="min-w-60 flex-1">
            You don't have access to {missing.map(providerLabel).join(', ')}. This canvas runs as you, so
            parts of it won't load until you do.
          </p>
          <Button size="sm" icon={<RefreshCw className="size-3" />} onClick={onRefresh}>
            Check again
          </Button>
        </div>
        {missing.map((provider) => (
          <div key={provider.provider}>
            <p className="font-medium">{providerLabel(provider)}</p>
            {provider.requestable.map((connection) => (
              <ConnectionRow
                key={connection.id}
                {...connection}
                isRequested={requested.has(connection.id) || connection.access_request_status === 'pending'}
                isRequesting={requesting === connection.id}
                isBlocked={requesting !== null}
                failure={failures[connection.id]}
                onRequest={() => void request(connection.id)}
              />
            ))}
            {provider.requestable.length === 0 && !provider.provider.startsWith('mcp-') && (
              <p className="text-muted-foreground">
                No one in your workspace has shared a {providerLabel(provider)} connection yet.
              </p>
            )}
          </div>
        ))}
        <Link to={ROUTES.INTEGRATIONS} className="self-start font-medium text-primary hover:underline">
          Connect your own in Integrations
        </Link>
      </div>
    </section>
  )
}

function useAccessRequests(canvasId: string, onRefresh: () => void) {
  const [requested, setRequested] = useState<ReadonlySet<string>>(new Set())
  const [requesting, setRequesting] = useState<string | null>(null)
  const [failures, setFailures] = useState<Readonly<Record<string, string>>>({})
  const setFailure = (id: string, failure: string) => setFailures((known) => ({ ...known, [id]: failure }))

  const request = async (id: string) => {
    setFailure(id, '')
    setRequesting(id)
    try {
      await integrationsApi.requestAccess(id, canvasId).catch((thrown: unknown) => {
        // Somebody has asked already, which serves as well.
        if (errorStatus(thrown) !== 409) throw thrown
      })
      setRequested((known) => new Set(known).add(id))
      onRefresh()
    } catch (thrown) {
      setFailure(id, messageOf(thrown, "Couldn't send the request"))
    }
    setRequesting(null)
  }
  return { requested, requesting, failures, request }
}

type RequestableConnection = CanvasProvider['requestable'][number]

interface ConnectionRowProps extends RequestableConnection {
  isRequested: boolean
  isRequesting: boolean
  isBlocked: boolean
  failure: string | undefined
  onRequest: () => void
}

function ConnectionRow({ label, owner_name: owner, failure, onRequest, ...state }: ConnectionRowProps) {
  return (
    <div className="py-0.5">
      <div className="flex items-center gap-3">
        <span className="min-w-0 flex-1 truncate text-muted-foreground">
          {label}
          {owner && ` · owned by ${owner}`}
        </span>
        {state.isRequested ? (
          <span className="flex items-center gap-1 text-muted-foreground">
            <Check className="size-3.5" />
            Requested
          </span>
        ) : (
          <Button
            size="sm"
            icon={<Send className="size-3" />}
            busy={state.isRequesting}
            disabled={state.isBlocked && !state.isRequesting}
            onClick={onRequest}
          >
            Request access
          </Button>
        )}
      </div>
      <FailureLine>{failure}</FailureLine>
    </div>
  )
}
