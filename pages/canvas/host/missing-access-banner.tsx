/*
 * Tells the member which providers they lack a connection for and lets them request access to
 * those that can be requested. The list is worked out from the details at each drawing, so
 * providers leave it only when onRefresh has brought new details. Each row runs its own request,
 * but all rows share one flag in the banner, which keeps a second request from being started while
 * one is under way.
 */
import { Check, Plug, RefreshCw, Send } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { errorStatus } from '@/core/api/errors'
import type { CanvasDetail, CanvasProvider } from '@/core/endpoints/canvases'
import { integrationsApi } from '@/core/endpoints/integrations'
import { ROUTES } from '@/core/paths'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { FailureLine } from '@/ui/states'
import { providerLabel, providersWithoutConnection } from './canvas-actions'

interface MissingAccessBannerProps {
  /** A strip over the running canvas, or a box among others. */
  variant: 'banner' | 'card'
  detail: CanvasDetail
  /**
   * The consent card passes a function that returns a promise; the type lets it, and nothing here
   * waits for it by name.
   */
  onRefresh: () => void
}

/** Names the services that the member has no connection of, and has a colleague asked for one. */
export function MissingAccessBanner({ variant, detail, onRefresh }: MissingAccessBannerProps) {
  const missing = providersWithoutConnection(detail)
  // One flag for the rows of all providers: with two connections under one and a third under
  // another, asking for the first disables the buttons of the other two.
  const [isAsking, setAsking] = useState(false)
  // Has to stay below the hook, as React needs the same hooks to run whether or not something is
  // missing.
  if (missing.length === 0) return null
  // As a banner it takes half the height at most and scrolls within itself, so a long list leaves
  // room for the canvas.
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
                connection={connection}
                canvasId={detail.artifact.id}
                isBlocked={isAsking}
                onAsking={setAsking}
                onRefresh={onRefresh}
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

interface ConnectionRowProps {
  connection: CanvasProvider['requestable'][number]
  canvasId: string
  /** Another one is being asked for. */
  isBlocked: boolean
  onAsking: (isAsking: boolean) => void
  onRefresh: () => void
}

function ConnectionRow({ connection, canvasId, isBlocked, onAsking, onRefresh }: ConnectionRowProps) {
  const { id, label, owner_name: owner, access_request_status: status } = connection
  // A row counts as requested by its own success or by the status in the details. The first covers
  // the time until the details are read anew, the second a row that is drawn afresh later.
  const { isSuccess, isPending, failure, mutate } = useCachedMutation({
    onMutate: () => onAsking(true),
    // A 409 is swallowed and so ends as a success: the row says "Requested" and the details are
    // read anew. Other errors are thrown on and end up in the failure line.
    mutationFn: () =>
      integrationsApi.requestAccess(id, canvasId).catch((thrown: unknown) => {
        // Somebody has asked already, which serves as well.
        if (errorStatus(thrown) !== 409) throw thrown
      }),
    onSuccess: onRefresh,
    // Runs after a failure too; if the flag were lowered on success alone, one failed request
    // would leave the other rows disabled.
    onSettled: () => onAsking(false),
    unexplained: "Couldn't send the request",
  })
  // The shared flag is up for the asking row as well, so its button is kept out of the disabled
  // ones and shows as busy instead.
  return (
    <div className="py-0.5">
      <div className="flex items-center gap-3">
        <span className="min-w-0 flex-1 truncate text-muted-foreground">
          {label}
          {owner && ` · owned by ${owner}`}
        </span>
        {isSuccess || status === 'pending' ? (
          <span className="flex items-center gap-1 text-muted-foreground">
            <Check className="size-3.5" />
            Requested
          </span>
        ) : (
          <Button
            size="sm"
            icon={<Send className="size-3" />}
            busy={isPending}
            disabled={isBlocked && !isPending}
            onClick={() => mutate()}
          >
            Request access
          </Button>
        )}
      </div>
      <FailureLine>{failure}</FailureLine>
    </div>
  )
}
