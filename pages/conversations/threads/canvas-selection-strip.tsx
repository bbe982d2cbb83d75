/*
 * Renders one row for the element picked in a canvas: a preview when there is an image, a line
 * with its tag, origin and version, and a button that leaves the removal to the caller's `clear`.
 */
import { X } from 'lucide-react'
import { type CanvasSelection, selectionSourceLabel } from '@/core/markup/canvas-selection'
import { IconButton } from '@/ui/icon-button'

interface CanvasSelectionStripProps {
  selection: CanvasSelection
  image: string | null
  clear: () => void
}

export function CanvasSelectionStrip({ selection, image, clear }: CanvasSelectionStripProps) {
  // `text` and `path` stand in when no source label is found: the text comes first, and an empty
  // text gives way to the path.
  const { tag, text, path, version } = selection
  return (
    <div className="flex items-center gap-2 text-sm text-muted-foreground">
      {image && (
        <img
          src={image}
          alt="Preview of the selected element"
          className="h-8 max-w-16 rounded-md border border-border object-contain"
        />
      )}
      <span className="min-w-0 flex-1 truncate">
        Selected {tag} · {selectionSourceLabel(selection) ?? (text || path)} · v{version}
      </span>
      <IconButton size="sm" label="Remove selected app element" tooltip="Remove" onClick={clear}>
        <X />
      </IconButton>
    </div>
  )
}
