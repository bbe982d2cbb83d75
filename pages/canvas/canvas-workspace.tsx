/*
 * Puts a canvas to work under a header with its title and actions. CanvasHost reports the canvas's
 * detail, which is kept here and from then on decides the title, the version, the buttons a viewer
 * gets and whether the dialogs exist. Changes to icon and visibility go out through
 * useCanvasUpdate, and reloading passes a new key down to the host. Element picking takes the same
 * detail and key, and its editing props are spread into the host.
 */
import { ExternalLink, History, Maximize2, MousePointerClick, RotateCw, Share2, Unplug } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { deployment } from '@/core/config'
import { useInvalidateCanvases } from '@/core/data/canvases'
import { openInSystemBrowser } from '@/core/desktop/system-browser'
import { type CanvasDetail, canvasesApi } from '@/core/endpoints/canvases'
import { canvasPath, canvasViewPath } from '@/core/paths'
import type { Canvas } from '@/core/records'
import { CanvasIcon } from '@/ui/canvas-icon'
import { tellFailure } from '@/ui/tell-failure'
import { IconButton, IconLink } from '@/ui/icon-button'
import { Kbd } from '@/ui/kbd'
import { ActionsMenu, MenuItem, MenuSeparator } from '@/ui/menu'
import { CanvasActivityDialog } from './canvas-activity-dialog'
import { CanvasIconPicker } from './canvas-icon-picker'
import { CanvasVisibilityMenu } from './canvas-visibility-menu'
import { CanvasHost } from './host/canvas-host'
import { CanvasShareDialog } from './sharing/canvas-share-dialog'
import { useCanvasUpdate } from './use-canvas-update'
import { useElementPicking } from './use-element-picking'

interface CanvasWorkspaceProps {
  canvasId: string
  /** It has a page to itself. */
  fullPage?: boolean
  /** It has the whole window, and its header no buttons. */
  standalone?: boolean
  /** A new one means that the canvas has changed. */
  revision?: unknown
  /** Stands first in the header. */
  leading?: ReactNode
  /**
   * Called with the name each time the host reports a detail, so it may get the same title again.
   */
  onTitle?: (title: string) => void
}

/** One canvas at work, under a line with all that can be done with it. */
export function CanvasWorkspace({
  canvasId,
  fullPage = false,
  standalone = false,
  revision,
  leading,
  onTitle,
}: CanvasWorkspaceProps) {
  // Null until the host first reports; the header then shows “Canvas” and the buttons that need
  // rights stay away.
  const [detail, setDetail] = useState<CanvasDetail | null>(null)
  // Only a change of this number matters, not its value.
  const [reloadKey, setReloadKey] = useState(0)
  // One state for both dialogs, so they can't be open together.
  const [openDialog, setOpenDialog] = useState<'share' | 'activity' | null>(null)
  const invalidate = useInvalidateCanvases()
  const { hasSelection, toggle, editing } = useElementPicking({ canvasId, detail, reloadKey, fullPage })
  const artifact = detail?.artifact
  // False while the detail is missing, so the share button and the visibility menu appear only
  // once the right is known.
  const canManage = artifact?.can_manage ?? false

  // Left undefined, a revision triggers nothing. A defined one invalidates the canvas on mount as
  // well as at each later change.
  useEffect(() => {
    if (revision !== undefined) void invalidate(canvasId)
  }, [revision, canvasId, invalidate])

  // The new key goes to the host in any case. While no detail has been reported, the canvas's data
  // is invalidated too.
  const reload = () => {
    setReloadKey((key) => key + 1)
    if (!detail) void invalidate(canvasId)
  }
  // Makes the handler for one dialog: opening names that dialog, and closing clears the state
  // whichever it was.
  const showDialog = (dialog: typeof openDialog) => (isOpen: boolean) => setOpenDialog(isOpen ? dialog : null)
  return (
    <section aria-label={artifact?.name ?? 'Canvas'} className="flex min-h-0 flex-1 flex-col">
      <header className="flex h-10 shrink-0 items-center gap-1 border-b px-2">
        {leading}
        <CanvasTitle canvasId={canvasId} detail={detail} standalone={standalone} />
        {!standalone && (
          <>
            {artifact?.can_edit && (
              <IconButton
                label="Edit mode"
                tooltip={editing.editMode ? 'Exit edit mode' : 'Edit mode'}
                pressed={editing.editMode}
                onClick={toggle}
              >
                <MousePointerClick />
              </IconButton>
            )}
            {artifact && canManage && <CanvasVisibility canvas={artifact} />}
            {canManage && (
              <IconButton label="Share a snapshot link" onClick={() => setOpenDialog('share')}>
                <Share2 />
              </IconButton>
            )}
            <IconButton label="Reload canvas" onClick={reload}>
              <RotateCw />
            </IconButton>
            <OpenInBrowser canvasId={canvasId} />
            {!fullPage && (
              <IconLink label="Open full page" to={canvasPath(canvasId)}>
                <Maximize2 />
              </IconLink>
            )}
            <MoreMenu detail={detail} onActivity={() => setOpenDialog('activity')} />
          </>
        )}
      </header>
      <CanvasHost
        {...editing}
        canvasId={canvasId}
        reloadKey={reloadKey}
        onDetail={(next) => {
          // The header and both dialogs draw from this state, so they follow each detail the host
          // reports, a new version included.
          setDetail(next)
          onTitle?.(next.artifact.name)
        }}
        editOverlay={hasSelection ? null : <CanvasEditOverlay />}
      />
      {detail && canManage && (
        <CanvasShareDialog
          canvasId={canvasId}
          canvasName={detail.artifact.name}
          version={detail.version.version}
          capabilities={detail.capabilities}
          open={openDialog === 'share'}
          onOpenChange={showDialog('share')}
        />
      )}
      {detail && (
        <CanvasActivityDialog
          canvasId={canvasId}
          canManage={canManage}
          open={openDialog === 'activity'}
          onOpenChange={showDialog('activity')}
        />
      )}
    </section>
  )
}

interface CanvasTitleProps {
  canvasId: string
  detail: CanvasDetail | null
  standalone: boolean
}

/**
 * Only those who manage the canvas can change its icon, and not in a standalone window; others see
 * it without a button. The version shows from 1 on, so a canvas at version 0 has none beside its
 * name.
 */
function CanvasTitle({ canvasId, detail, standalone }: CanvasTitleProps) {
  const { mutate } = useCanvasUpdate(canvasId)
  // An empty text is the picker's word for the default icon, and also stands in until the detail
  // is there.
  const icon = detail?.artifact.metadata?.icon ?? ''
  return (
    <>
      {detail?.artifact.can_manage && !standalone ? (
        <CanvasIconPicker icon={icon} onChange={(icon) => mutate({ metadata: { icon } })} />
      ) : (
        <CanvasIcon icon={icon} className="mx-1.5 size-4" />
      )}
      <h2 className="truncate font-medium" title={detail?.version.change_summary || undefined}>
        {detail?.artifact.name ?? 'Canvas'}
      </h2>
      {detail && detail.version.version > 0 && !standalone && (
        <span className="ml-1 text-xs text-muted-foreground tabular-nums">v{detail.version.version}</span>
      )}
      <span className="flex-1" />
    </>
  )
}

/**
 * The menu is disabled while an update is pending, so a second choice can't overtake the first.
 */
function CanvasVisibility({ canvas: { id, visibility, project_id: projectId } }: { canvas: Canvas }) {
  const { isPending, mutate } = useCanvasUpdate(id)
  return (
    <CanvasVisibilityMenu
      value={visibility}
      hasProject={Boolean(projectId)}
      disabled={isPending}
      onChange={(visibility) => mutate({ visibility })}
    />
  )
}

function OpenInBrowser({ canvasId }: { canvasId: string }) {
  const { activeWorkspaceId: companyId } = useAuth()
  const open = () => {
    // The address needs the workspace as well as the canvas, so without an active workspace a
    // click does nothing.
    if (companyId) void openInSystemBrowser(deployment.webOrigin + canvasViewPath(canvasId, companyId))
  }
  return (
    <IconButton label="Open in browser" onClick={open}>
      <ExternalLink />
    </IconButton>
  )
}

/**
 * Revoking is enabled only when the viewer has a grant. With no detail the check is undefined and
 * the item is disabled, which is what lets its handler use detail! without a test of its own.
 */
function MoreMenu({ detail, onActivity }: { detail: CanvasDetail | null; onActivity: () => void }) {
  const invalidate = useInvalidateCanvases()
  // Invalidates only after the revocation has gone through, so data fetched again reflects it. A
  // failure of either step is told to the user rather than thrown, as the caller doesn't await the
  // promise.
  const revoke = async (canvasId: string) => {
    try {
      await canvasesApi.revoke(canvasId)
      await invalidate(canvasId)
    } catch (failure) {
      tellFailure("Couldn't revoke your access", failure)
    }
  }
  return (
    <ActionsMenu label="More" tooltip="More">
      <MenuItem icon={<History />} onSelect={onActivity}>
        Activity
      </MenuItem>
      <MenuSeparator />
      <MenuItem
        icon={<Unplug />}
        disabled={!detail?.viewer.grant}
        onSelect={() => void revoke(detail!.artifact.id)}
      >
        Revoke my access
      </MenuItem>
    </ActionsMenu>
  )
}

/** Clicks go through it to the canvas. */
const CanvasEditOverlay = () => (
  <p className="pointer-events-none absolute bottom-4 left-1/2 flex -translate-x-1/2 items-center gap-1.5 rounded-full border bg-surface-raised px-3 py-1.5 text-sm whitespace-nowrap shadow-raised">
    Click anything to select it <span aria-hidden>·</span>
    <span>
      <Kbd>Esc</Kbd> to exit
    </span>
  </p>
)
