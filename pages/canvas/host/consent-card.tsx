/*
 * Shows what a canvas asks for and sends the user's grant when they allow it. The details come in
 * from outside and aren't kept in state: after a grant, or after a refusal because the canvas has
 * changed, onRefresh has them read anew and the card draws from what comes back. One mutation
 * serves the Allow button, the retry button and the effect that grants by itself when there is
 * nothing to ask.
 */
import { ShieldCheck } from 'lucide-react'
import { type ReactNode, useEffect, useRef } from 'react'
import { type CanvasCapability, type CanvasDetail, canvasesApi } from '@/core/endpoints/canvases'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { Button } from '@/ui/button'
import { Spinner } from '@/ui/spinner'
import { FailureLine } from '@/ui/states'
import { CanvasStatusMessage } from '../runner/canvas-status-message'
import { errorCodeOf, providerLabel } from './canvas-actions'
import { MissingAccessBanner } from './missing-access-banner'

interface CanvasConsentCardProps {
  detail: CanvasDetail
  /** Resolves when the canvas has been read anew. */
  onRefresh: () => Promise<void>
}

/** What a canvas may do stands here before it does anything. One that asks for nothing opens by itself. */
export function CanvasConsentCard({ detail, onRefresh }: CanvasConsentCardProps) {
  const { artifact, version, capabilities, viewer } = detail
  const { personal, shared } = version.manifest?.storage ?? {}
  // A missing manifest or storage entry leaves both flags undefined, which counts as asking for no
  // storage. One capability or one flag is enough to bring up the card.
  const asksForNothing = capabilities.length === 0 && !personal && !shared
  const { isPending, error, failure, mutate } = useCachedMutation({
    // The hash goes along with the id, so the grant names the manifest that is on the screen and
    // not just the canvas.
    mutationFn: () => canvasesApi.grant(artifact.id, version.manifest_hash),
    onSuccess: onRefresh,
    // Only this code has the details read anew; after another failure they stay as they are and
    // the user can try again.
    onError: (thrown) => errorCodeOf(thrown) === 'artifact_updated' && onRefresh(),
    unexplained: "Couldn't allow this canvas.",
  })
  const reason = errorCodeOf(error) === 'artifact_updated' ? 'The canvas changed — review it again.' : failure

  // Starting the mutation draws the component again, and the effect runs after each drawing.
  // Without this mark, set before the call, a failing grant would be sent again and again; with
  // it, a retry takes a click.
  const hasBegun = useRef(false)
  useEffect(() => {
    if (!asksForNothing || hasBegun.current) return
    hasBegun.current = true
    mutate()
  })

  if (asksForNothing)
    return reason === undefined ? (
      <CanvasStatusMessage icon={<Spinner />}>Opening canvas…</CanvasStatusMessage>
    ) : (
      <div role="alert" className="m-auto flex flex-col items-center gap-3 p-6 text-center">
        <p className="text-danger">{reason}</p>
        <Button busy={isPending} onClick={() => mutate()}>
          Try again
        </Button>
      </div>
    )

  const reading = capabilities.filter(({ mode }) => mode === 'read')
  // Whatever isn't marked as read lands here, so no capability goes unlisted. With the modes read,
  // write, read, the first and third are reading and the second is changing.
  const changing = capabilities.filter((one) => !reading.includes(one))
  // An earlier grant changes the heading alone: the lists still hold all capabilities, not just
  // the new ones.
  return (
    <div className="min-h-0 flex-1 overflow-y-auto p-4">
      <section className="mx-auto my-6 flex max-w-130 flex-col gap-4 rounded-xl border bg-surface-raised p-5 shadow-raised">
        <header className="flex gap-3">
          <ShieldCheck className="mt-0.5 size-5 text-primary" />
          <div>
            <h2 className="text-md font-semibold">
              {viewer.grant
                ? `${artifact.name} needs new access`
                : `Allow ${artifact.name} to use your connections?`}
            </h2>
            <p className="mt-1 text-muted-foreground">
              It runs as you, with your own integration connections. It can only use what's listed here and
              can't send data anywhere else.
            </p>
          </div>
        </header>
        <CapabilityList title="Read" capabilities={reading} />
        <CapabilityList title="Change (asks you each time)" capabilities={changing} />
        {(personal || shared) && (
          <Section title="Storage">
            {personal && <li>Save your own settings and data in this canvas</li>}
            {shared && <li>Save data that everyone using this canvas can see</li>}
          </Section>
        )}
        <MissingAccessBanner variant="card" detail={detail} onRefresh={onRefresh} />
        <FailureLine>{reason}</FailureLine>
        <Button variant="primary" busy={isPending} className="self-end" onClick={() => mutate()}>
          Allow
        </Button>
      </section>
    </div>
  )
}

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <div>
    <h3 className="mb-1 text-sm font-medium text-muted-foreground">{title}</h3>
    <ul className="flex flex-col gap-1">{children}</ul>
  </div>
)

/**
 * Gives false for an empty list, which React draws as nothing, so no heading stands without rows.
 */
const CapabilityList = ({ title, capabilities }: { title: string; capabilities: CanvasCapability[] }) =>
  capabilities.length > 0 && (
    <Section title={title}>
      {capabilities.map((capability) => (
        <CapabilityRow key={capability.key} capability={capability} />
      ))}
    </Section>
  )

function CapabilityRow({ capability }: { capability: CanvasCapability }) {
  // The description goes into a bdi element, so right-to-left text in it can't reorder the words
  // around it.
  const { provider, provider_label: label, action, description, destructive } = capability
  return (
    <li className="wrap-anywhere">
      <span className="capitalize">{providerLabel({ label, provider })}</span> ·{' '}
      <code className="font-mono text-sm">{action}</code>
      {description && (
        <>
          {' — '}
          <bdi>{description}</bdi>
        </>
      )}
      {destructive && <span className="text-danger"> (destructive)</span>}
    </li>
  )
}
