import {
  CalendarClock,
  FileText,
  GitMerge,
  GitPullRequest,
  LayoutDashboard,
  ScrollText,
  Waypoints,
  X,
} from 'lucide-react'
import { type ReactNode, useEffect } from 'react'
import { useArtifactPanel } from '@/chat/messages/artifact-panel'
import { type Artifact, ARTIFACT_TYPES } from '@/core/artifacts'
import { lookUp } from '@/core/look-up'
import { Badge } from '@/ui/badge'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { PanelResizeRail } from '@/ui/panel-resize-rail'
import { headerTitleClass } from '@/ui/text-styles'
import { SidePanelPortal } from '@/workspace/layout-slots'
import { usePanelPlace } from '@/workspace/panel-place'
import { ArtifactBody } from './artifact-body'
import { artifactTypeBadge, effectiveArtifactType } from './artifact-kinds'
import { ARTIFACT_PANEL_MIN_WIDTH, useArtifactPanelWidth } from './artifact-panel-width'

const ICONS: Readonly<Record<string, ReactNode>> = {
  [ARTIFACT_TYPES.CONFLICT]: <GitMerge className="text-warning" />,
  [ARTIFACT_TYPES.SCHEDULE]: <CalendarClock />,
  [ARTIFACT_TYPES.FLOW]: <Waypoints />,
  [ARTIFACT_TYPES.PR]: <GitPullRequest />,
  [ARTIFACT_TYPES.APP]: <LayoutDashboard />,
  [ARTIFACT_TYPES.INSTRUCTIONS]: <ScrollText />,
}

/** What agents and people have put beside a conversation. */
export function ArtifactsPanel({ projectId }: { projectId?: string | undefined }) {
  const { artifacts, currentArtifactId, closePanel } = useArtifactPanel()
  const { width: widthBeside, max, isResizing, onPointerDown, onKeyDown } = useArtifactPanelWidth()
  const { width, className, coversPage } = usePanelPlace(widthBeside, ARTIFACT_PANEL_MIN_WIDTH)
  const shown = artifacts.get(currentArtifactId ?? '') ?? artifacts.values().next().value
  return (
    <aside
      aria-label="Artifacts"
      style={{ width }}
      className={cn('flex border-l bg-surface-main', className)}
    >
      {!coversPage && (
        <PanelResizeRail
          side="left"
          name="artifacts panel"
          title="Drag to resize artifacts panel"
          offset={0}
          width={width}
          min={ARTIFACT_PANEL_MIN_WIDTH}
          max={max}
          isResizing={isResizing}
          onPointerDown={onPointerDown}
          onKeyDown={onKeyDown}
        />
      )}
      <SidePanelPortal width={width}>
        <div className="flex min-w-0 flex-1 items-center gap-1 px-2">
          {shown ? (
            <ArtifactTabs artifacts={[...artifacts.values()]} shownId={shown.id} />
          ) : (
            <h2 className={`${headerTitleClass} flex-1 px-2`}>Artifacts</h2>
          )}
          <IconButton label="Close artifacts panel" onClick={closePanel}>
            <X />
          </IconButton>
        </div>
      </SidePanelPortal>
      <div
        {...(shown && { role: 'tabpanel', 'aria-labelledby': `artifact-tab-${shown.id}` })}
        className="flex min-w-0 flex-1 flex-col overflow-hidden"
      >
        {shown ? (
          <ArtifactBody key={shown.id} artifact={shown} projectId={projectId} />
        ) : (
          <p className="m-auto text-muted-foreground">No artifact selected.</p>
        )}
      </div>
    </aside>
  )
}

interface ArtifactTabsProps {
  artifacts: readonly Artifact[]
  shownId: string
}

function ArtifactTabs({ artifacts, shownId }: ArtifactTabsProps) {
  const { openArtifact, closeTab } = useArtifactPanel()
  const step = (from: number, by: number) => {
    const next = artifacts[(from + by + artifacts.length) % artifacts.length]!
    openArtifact(next.id)
    document.getElementById(`artifact-tab-${next.id}`)?.focus()
  }
  // The tab may have been opened from the conversation, and lie where the list must be scrolled to.
  useEffect(() => {
    document.getElementById(`artifact-tab-${shownId}`)?.parentElement?.scrollIntoView({ inline: 'nearest' })
  }, [shownId])
  return (
    <div
      role="tablist"
      aria-label="Open artifacts"
      className="flex min-w-0 flex-1 items-center gap-0.5 overflow-x-auto [scrollbar-width:none]"
    >
      {artifacts.map((artifact, index) => {
        const { id, title } = artifact
        const isShown = id === shownId
        const type = effectiveArtifactType(artifact)
        const badge = artifactTypeBadge(type)
        return (
          <div
            key={id}
            className={cn(
              'group/tab flex h-7 max-w-64 shrink-0 items-center rounded-lg pr-0.5 text-sm',
              isShown ? 'bg-selected' : 'text-muted-foreground hover:bg-hover hover:text-foreground',
            )}
          >
            <button
              type="button"
              role="tab"
              id={`artifact-tab-${id}`}
              aria-selected={isShown}
              tabIndex={isShown ? 0 : -1}
              title={title}
              onClick={() => openArtifact(id)}
              onKeyDown={({ key }) => {
                if (key === 'ArrowRight') step(index, 1)
                if (key === 'ArrowLeft') step(index, -1)
              }}
              className="flex h-full min-w-0 flex-1 items-center gap-1.5 rounded-lg pr-1 pl-2 focus-visible:-outline-offset-2"
            >
              <span className="contents [&>svg]:shrink-0">{lookUp(ICONS, type) ?? <FileText />}</span>
              <span className="min-w-0 truncate font-medium">{title}</span>
              {badge && <Badge className="shrink-0">{badge}</Badge>}
            </button>
            <IconButton
              size="sm"
              label={`Close ${title}`}
              onClick={() => closeTab(id)}
              className={cn(
                !isShown &&
                  'opacity-0 group-focus-within/tab:opacity-100 group-hover/tab:opacity-100 focus-visible:opacity-100',
              )}
            >
              <X />
            </IconButton>
          </div>
        )
      })}
    </div>
  )
}
