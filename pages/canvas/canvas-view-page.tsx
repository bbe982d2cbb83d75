/*
 * Fills the window with the canvas from the route and names the document after it, once the
 * workspace reports the title.
 */
import { useState } from 'react'
import { useParams } from 'react-router'
import { useDocumentTitle } from '@/core/page-meta'
import { CanvasWorkspace } from './canvas-workspace'

/** A canvas by itself, as it opens in a browser. */
export function CanvasViewPage() {
  const { canvasId = '' } = useParams()
  // Kept by canvas id, so after a change of route the former title isn't shown for the new canvas.
  const [titles, setTitles] = useState<Readonly<Record<string, string>>>({})
  useDocumentTitle(titles[canvasId] ?? 'Canvas')
  return (
    <div className="flex h-dvh flex-col bg-surface-main">
      <CanvasWorkspace
        key={canvasId}
        canvasId={canvasId}
        fullPage
        standalone
        onTitle={(title) => setTitles({ [canvasId]: title })}
      />
    </div>
  )
}
