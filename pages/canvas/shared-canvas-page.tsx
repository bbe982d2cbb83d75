/*
 * Shows a shared snapshot to whoever opens its link. The token in the route fetches the shared
 * record, and until that is there the page shows a spinner or the reason for the failure.
 * SharedSnapshotView then fetches the bundle with the same token and gives it to CanvasRunner,
 * along with handlers that answer from the snapshot.
 */
import { Camera, CircleAlert, Clock } from 'lucide-react'
import { useState } from 'react'
import { createPortal } from 'react-dom'
import { useParams } from 'react-router'
import { useSharedCanvas, useSharedCanvasBundle } from '@/core/data/canvases'
import type { SharedCanvasSnapshot } from '@/core/endpoints/canvases'
import { useDocumentTitle } from '@/core/page-meta'
import { Badge } from '@/ui/badge'
import { Spinner } from '@/ui/spinner'
import { CanvasRunner } from './runner/canvas-runner'
import { CanvasStatusMessage } from './runner/canvas-status-message'
import {
  captureTime,
  createSnapshotHandlers,
  sharedLinkErrorText,
  snapshotCapabilities,
} from './shared-snapshot'
import { shareTimeNote } from './sharing/share-expiry'

/** What anybody with a link sees, signed in or not: a copy of a canvas as it was when the link was made. */
export function SharedCanvasPage() {
  const { token = '' } = useParams()
  const { data: shared, error, isLoading } = useSharedCanvas(token)
  useDocumentTitle(shared ? `${shared.artifact.name} · Shared snapshot` : 'Shared snapshot')
  // The address holds the token, so the tags put into the document's head ask crawlers not to
  // index it and keep it out of referrers. They go when the page unmounts.
  return (
    <main className="flex h-dvh flex-col bg-surface-main">
      {createPortal(
        <>
          <meta name="robots" content="noindex,nofollow,noarchive" />
          <meta name="referrer" content="no-referrer" />
        </>,
        document.head,
      )}
      {shared ? (
        <SharedSnapshotView key={token} token={token} shared={shared} />
      ) : isLoading ? (
        <CanvasStatusMessage icon={<Spinner />}>Loading shared app…</CanvasStatusMessage>
      ) : (
        <CanvasStatusMessage icon={<CircleAlert className="text-danger" />}>
          {sharedLinkErrorText(error)}
        </CanvasStatusMessage>
      )}
    </main>
  )
}

/**
 * The canvas is told of no user, even when the viewer is signed in.
 */
const NOBODY = { id: '', name: '' }

function SharedSnapshotView({ token, shared }: { token: string; shared: SharedCanvasSnapshot }) {
  const { artifact, version, share, snapshot, storage } = shared
  const expiry = shareTimeNote('Link expires', share?.expires_at)
  // Undefined while it loads, which the runner takes as not read yet; null means that there is
  // nothing to run.
  const bundle = useSharedCanvasBundle(token)
  // Made once per mount, so the handlers remember what they have already told the viewer. The key
  // on the token gives another link a new set, made from its own snapshot.
  const [handlers] = useState(() => createSnapshotHandlers(shared))
  return (
    <>
      <header className="flex min-h-11 shrink-0 flex-wrap items-center gap-x-3 gap-y-1 border-b px-4 py-2 text-sm text-muted-foreground">
        <h1 className="min-w-0 truncate text-base font-semibold text-foreground">{artifact.name}</h1>
        <Badge icon={<Camera />}>Snapshot · read-only</Badge>
        <span className="flex-1" />
        <span>Captured {captureTime(snapshot)}</span>
        {expiry && (
          <span className="flex items-center gap-1.5">
            <Clock className="size-3.5" />
            {expiry}
          </span>
        )}
      </header>
      <CanvasRunner
        canvasId={artifact.id}
        name={artifact.name}
        version={version.version}
        user={NOBODY}
        capabilities={snapshotCapabilities(shared)}
        storage={storage}
        stamp={false}
        bundle={bundle.data}
        bundleError={bundle.isError}
        handlers={handlers}
      />
    </>
  )
}
