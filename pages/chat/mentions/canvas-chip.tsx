/*
 * Shows a mention of a canvas as a button that opens it in the artifact panel. Only a trimmed id
 * that is a UUID is fetched or opened; any other leaves a button that does nothing but show the
 * shortened id. The canvas query supplies the name and icon when it answers.
 */
import { useEffect } from 'react'
import { CanvasIcon } from '@/ui/canvas-icon'
import { preloadCanvasRuntime } from '@/core/canvas-scripts'
import { useCanvas } from '@/core/data/canvases'
import { shortLongId } from '@/core/markup/mention-labels'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useLatest } from '@/core/use-latest'
import { linkChipClass } from '@/ui/text-styles'
import { openCanvasArtifact } from '../place/artifact-panel'
import { isUuid } from '@/core/uuid'

/** `autoOpen` when an agent has just made the canvas: it opens by itself, once. */
export function CanvasChip({ canvasId, autoOpen = false }: { canvasId: string; autoOpen?: boolean }) {
  const id = canvasId.trim()
  const isUsable = isUuid(id)
  const { data, companyId } = useCanvas(isUsable ? id : null)
  const name = data?.artifact.name
  // The effect reads the name through this getter, so a name that arrives later does not run it
  // again and reopen a panel the reader has closed.
  const latestName = useLatest(name)

  const opensItself = autoOpen && isUsable
  useEffect(() => {
    if (!opensItself) return
    openCanvasArtifact(id, { title: latestName(), fromUser: false })
    if (companyId) void queryClient.invalidateQueries({ queryKey: queryKeys.canvases.lists(companyId) })
  }, [opensItself, id, companyId, latestName])

  return (
    <button
      type="button"
      title={name ? `${name} · Click to open` : id}
      onPointerEnter={preloadCanvasRuntime}
      onFocus={preloadCanvasRuntime}
      onClick={() => isUsable && openCanvasArtifact(id, { title: name })}
      className={linkChipClass}
    >
      <CanvasIcon icon={data?.artifact.metadata?.icon} className="size-3.5" />
      <span className="truncate">{name ?? `canvas:${shortLongId(id)}`}</span>
    </button>
  )
}
