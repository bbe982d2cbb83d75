import { ChevronRight, MousePointerClick } from 'lucide-react'
import type { CanvasSelection } from '@/core/markup/canvas-selection'
import { useCanvas } from '@/core/data/canvases'
import { Badge } from '@/ui/badge'
import { ForeignPicture } from '@/ui/foreign-picture'
import { openCanvasArtifact } from '../place/artifact-panel'
import { isUuid } from '@/core/uuid'
import { useStoredImage } from '../media/use-stored-image'

interface CanvasSelectionCardProps {
  selection: CanvasSelection
  imageKey?: string | undefined
}

/** The element that a message asks to change. */
export function CanvasSelectionCard({ selection, imageKey }: CanvasSelectionCardProps) {
  const { canvasId, version, text } = selection
  // Guards two places: useCanvas gets null in place of an id that isn't a UUID, and the button is
  // disabled, so a click can't open such an id.
  const isUsable = isUuid(canvasId)
  const { data } = useCanvas(isUsable ? canvasId : null)
  const name = data?.artifact.name ?? 'Canvas'
  // A hook can't be called conditionally, so without a key it still runs, with an empty key and
  // false.
  const { url: picture, error } = useStoredImage(imageKey ?? '', Boolean(imageKey))
  // Without a key, or after an error, this is false and the pointer icon shows; testing only for a
  // missing picture would leave the placeholder pulsing forever.
  const isLoading = Boolean(imageKey) && !picture && error === null
  // The selected text stands in for the picture: "Buy now" is shown while the picture loads or
  // when there is none, and gives way to "Selected element" once it arrives.
  return (
    <button
      type="button"
      disabled={!isUsable}
      aria-label={`Open ${name}, selected element from version ${version}`}
      onClick={() => openCanvasArtifact(canvasId, { title: name })}
      className="flex w-full max-w-96 items-center gap-3 rounded-lg border border-border bg-surface-raised p-2 text-left enabled:hover:border-border-strong"
    >
      <span className="grid h-12 w-16 shrink-0 place-items-center overflow-hidden rounded-md bg-muted text-muted-foreground">
        {picture && (
          <ForeignPicture src={picture} alt="The selected element" className="size-full object-cover" />
        )}
        {!picture && !isLoading && <MousePointerClick />}
        {isLoading && <span className="size-full animate-pulse bg-selected" />}
      </span>
      <span className="min-w-0 flex-1">
        <span className="flex items-center gap-1.5">
          <span className="truncate font-medium">{name}</span>
          <Badge>v{version}</Badge>
        </span>
        <span className="block truncate text-sm text-muted-foreground">
          {(!picture && text) || 'Selected element'}
        </span>
      </span>
      <ChevronRight className="text-faint-foreground" />
    </button>
  )
}
