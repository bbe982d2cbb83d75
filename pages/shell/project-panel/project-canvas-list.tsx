/*
 * Lists the canvases of a project as rows that can be dragged, and decides where a clicked one
 * opens. The list comes from `useProjectCanvases`, while the thread that made a canvas is looked
 * up in the `activeThreads` store at the moment of the click. Depending on that thread and on the
 * current path, the canvas opens in the artifact panel or on a page of its own.
 */
import { useLocation, useNavigate } from 'react-router'
import { setCanvasDragData } from '@/chat/media/drag-data'
import { ArtifactPanelStore, openCanvasArtifact } from '@/chat/place/artifact-panel'
import { CanvasIcon } from '@/ui/canvas-icon'
import { preloadCanvasRuntime } from '@/core/canvas-scripts'
import { useProjectCanvases } from '@/core/data/canvases'
import { artifactThreadKey } from '@/core/artifacts'
import { canvasPath, projectThreadPath } from '@/core/paths'
import type { Canvas } from '@/core/records'
import { LoadedList } from '@/ui/loaded-list'
import { ListRow } from '@/ui/list-row'
import { RowList } from '@/ui/row-list'
import { activeThreads } from '@/workspace/lists/project-threads'

/** The apps that agents have built in a project. */
export function ProjectCanvasList({ projectId }: { projectId: string }) {
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const query = useProjectCanvases(projectId)
  const canvases = query.data?.artifacts ?? []

  /** Beside the thread in which it was made, where that is known. */
  function open({ id, name, created_session_id }: Canvas): void {
    // The check of `created_session_id` comes first because two missing ids would be equal: a
    // canvas without a session would then match the first thread without one. If several threads
    // share the session, the first in the list is taken.
    const thread = activeThreads
      .of(projectId)
      .find(({ session_id }) => created_session_id && session_id === created_session_id)
    if (thread) {
      // `openCanvasArtifact` is told no thread, so the store is switched to the right one before
      // the call. Navigation comes last and brings up the conversation that belongs to the panel.
      ArtifactPanelStore.getState().switchThread(artifactThreadKey(projectId, thread.id))
      openCanvasArtifact(id, { title: name })
      void navigate(projectThreadPath(projectId, thread.id))
    } else if (pathname.startsWith('/p/')) openCanvasArtifact(id, { title: name })
    else void navigate(canvasPath(id))
  }

  return (
    <LoadedList
      inline
      query={query}
      name="canvases"
      items={canvases}
      empty="Canvases that agents build in this project show up here."
      className="p-4"
    >
      <RowList aria-label="Canvases" className="flex min-h-0 flex-1 flex-col scroll-list py-2 pl-2">
        {canvases.map((canvas) => {
          const { id, name, description, metadata } = canvas
          // Turns a null icon into undefined. The drag data then has no `icon` key at all, since
          // spreading undefined adds nothing.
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
    </LoadedList>
  )
}
