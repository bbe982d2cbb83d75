import { useLocation, useNavigate } from 'react-router'
import { setCanvasDragData } from '@/chat/media/drag-data'
import { ArtifactPanelStore, openCanvasArtifact } from '@/chat/place/artifact-panel'
import { CanvasIcon } from '@/ui/canvas-icon'
import { preloadCanvasRuntime } from '@/core/canvas-scripts'
import { useProjectCanvases } from '@/core/data/canvases'
import { artifactThreadKey } from '@/core/artifacts'
import { messageOf } from '@/core/message-of'
import { canvasPath, projectThreadPath } from '@/core/paths'
import type { Canvas } from '@/core/records'
import { ListRow } from '@/ui/list-row'
import { RowList } from '@/ui/row-list'
import { SidebarNote } from '@/ui/sidebar-list'
import { FailureState } from '@/ui/states'
import { activeThreads } from '@/workspace/lists/project-threads'

/** The apps that agents have built in a project. */
export function ProjectCanvasList({ projectId }: { projectId: string }) {
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const { data, error, refetch } = useProjectCanvases(projectId)

  /** Beside the thread in which it was made, where that is known. */
  function open({ id, name, created_session_id }: Canvas): void {
    const thread = activeThreads
      .of(projectId)
      .find(({ session_id }) => created_session_id && session_id === created_session_id)
    if (thread) {
      ArtifactPanelStore.getState().switchThread(artifactThreadKey(projectId, thread.id))
      openCanvasArtifact(id, { title: name })
      void navigate(projectThreadPath(projectId, thread.id))
    } else if (pathname.startsWith('/p/')) openCanvasArtifact(id, { title: name })
    else void navigate(canvasPath(id))
  }

  if (!data && error)
    return (
      <FailureState
        title="Couldn't load the canvases"
        description={messageOf(error, 'Try again in a moment.')}
        onRetry={() => void refetch()}
      />
    )
  if (!data) return <SidebarNote className="p-4">Loading canvases…</SidebarNote>
  if (data.artifacts.length === 0)
    return <SidebarNote className="p-4">Canvases that agents build in this project show up here.</SidebarNote>
  return (
    <RowList aria-label="Canvases" className="flex min-h-0 flex-1 flex-col scroll-list py-2 pl-2">
      {data.artifacts.map((canvas) => {
        const { id, name, description, metadata } = canvas
        const icon = metadata?.icon ?? undefined
        return (
          <ListRow
            key={id}
            roomy
            draggable
            onDragStart={({ dataTransfer }) =>
              setCanvasDragData(dataTransfer, { id, name, ...(icon && { icon }) })
            }
            title={description || name}
            icon={<CanvasIcon icon={icon} className="size-4" />}
            onPointerOver={preloadCanvasRuntime}
            onClick={() => open(canvas)}
          >
            {name}
          </ListRow>
        )
      })}
    </RowList>
  )
}
