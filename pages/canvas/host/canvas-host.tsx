/*
 * Takes a canvas from its id to a running frame. The outer component loads the details and lets
 * them through a row of checks: loaded, not archived, not empty, allowed. Only then does the inner
 * one mount, load the bundle and join the runner to the action handlers and their dialogs.
 * Handlers put questions through the prompts, and call for a refresh when the details are out of
 * date. The new details pass the same checks again, so a canvas whose grant has lapsed gives way
 * to the consent card.
 */
import { AppWindow, Lock, TriangleAlert } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { errorStatus } from '@/core/api/errors'
import { preloadCanvasRuntime } from '@/core/canvas-scripts'
import { useCanvas, useCanvasBundle, useInvalidateCanvases } from '@/core/data/canvases'
import type { CanvasDetail } from '@/core/endpoints/canvases'
import { useLatest } from '@/core/use-latest'
import { Spinner } from '@/ui/spinner'
import { type CanvasEditing, CanvasRunner } from '../runner/canvas-runner'
import { CanvasStatusMessage } from '../runner/canvas-status-message'
import { usePrompt } from '../runner/prompt-queue'
import {
  type ConfirmationRequest,
  type ConnectionRequest,
  createActionHandlers,
  toBootCapabilities,
} from './canvas-actions'
import { ActionConfirmDialog, ConnectionBindingDialog } from './canvas-dialogs'
import { CanvasConsentCard } from './consent-card'
import { MissingAccessBanner } from './missing-access-banner'

interface CanvasHostProps extends CanvasEditing {
  canvasId: string
  /** A higher one starts the canvas anew. */
  reloadKey?: number
  /**
   * Told of the details each time they change, even when the canvas may not run.
   */
  onDetail?: (detail: CanvasDetail) => void
}

/** Runs a canvas for the signed-in member, who has to allow what it may do first. */
export function CanvasHost({ canvasId, reloadKey = 0, onDetail, ...running }: CanvasHostProps) {
  const { data: detail, error, isLoading } = useCanvas(canvasId)
  const invalidate = useInvalidateCanvases()
  // Hands back what `invalidate` returns, so the consent card can tell when the details have been
  // read anew.
  const refresh = useCallback(() => invalidate(canvasId), [invalidate, canvasId])
  // Read when it is needed, so a new callback with each render doesn't tell the same details
  // again.
  const tellDetail = useLatest(onDetail)
  // Starts while the details are still loading, so the two don't wait for each other.
  useEffect(preloadCanvasRuntime, [])
  useEffect(() => {
    if (detail) tellDetail()?.(detail)
  }, [detail, tellDetail])

  // Details that are already here win over an error: a failed refresh doesn't end a running
  // canvas.
  if (!detail) {
    if (isLoading) return <CanvasStatusMessage icon={<Spinner />}>Loading canvas…</CanvasStatusMessage>
    return (
      <CanvasStatusMessage icon={<TriangleAlert />}>
        {errorStatus(error) === 404
          ? "This canvas doesn't exist or isn't shared with you."
          : "Couldn't load this canvas."}
      </CanvasStatusMessage>
    )
  }
  if (detail.artifact.archived_at)
    return <CanvasStatusMessage icon={<Lock />}>This canvas was archived.</CanvasStatusMessage>
  // Goes before the check of the grant, as an empty canvas has nothing to allow.
  if (detail.version.version === 0)
    return (
      <CanvasStatusMessage icon={<AppWindow />}>There is nothing in this canvas yet.</CanvasStatusMessage>
    )
  if (!detail.viewer.grant?.current) return <CanvasConsentCard detail={detail} onRefresh={refresh} />
  // A new version or a higher reload key mounts everything afresh, with new handlers and no open
  // dialogs. Other changes to the details leave the canvas running.
  return <CanvasActionHost key={`${detail.version.version}:${reloadKey}`} detail={detail} {...running} />
}

interface CanvasActionHostProps extends CanvasEditing {
  detail: CanvasDetail
}

function CanvasActionHost({ detail, ...running }: CanvasActionHostProps) {
  const { artifact, version, capabilities, viewer } = detail
  const { dbUser } = useAuth()
  // Asked for only now, as this component isn't mounted before the member has allowed the canvas.
  const bundle = useCanvasBundle(artifact.id, version.version)
  const invalidate = useInvalidateCanvases()
  const refresh = useCallback(() => void invalidate(artifact.id), [invalidate, artifact.id])
  const [confirmation, confirm] = usePrompt<ConfirmationRequest, { always: boolean }>()
  const [connection, chooseConnection] = usePrompt<ConnectionRequest, string>()
  // The handlers outlive many renders. Through this they see the newest details and not those of
  // the first render.
  const getDetail = useLatest(detail)
  // Made once and kept, so the runner gets the same handlers with every render.
  const [handlers] = useState(() =>
    createActionHandlers({ getDetail, confirm, chooseConnection, refreshDetail: refresh }),
  )
  // A canvas whose manifest doesn't mention storage gets neither kind.
  const { personal = false, shared = false } = version.manifest?.storage ?? {}
  return (
    <CanvasRunner
      {...running}
      canvasId={artifact.id}
      name={artifact.name}
      version={version.version}
      user={{ id: viewer.user_id, name: dbUser?.name || dbUser?.email || '' }}
      capabilities={toBootCapabilities(capabilities)}
      storage={{ personal, shared }}
      stamp={artifact.can_edit}
      bundle={bundle.data}
      bundleError={bundle.isError}
      handlers={handlers}
      header={<MissingAccessBanner variant="banner" detail={detail} onRefresh={refresh} />}
    >
      {confirmation && (
        <ActionConfirmDialog key={confirmation.id} canvasName={artifact.name} prompt={confirmation} />
      )}
      {connection && <ConnectionBindingDialog key={connection.id} prompt={connection} />}
    </CanvasRunner>
  )
}
