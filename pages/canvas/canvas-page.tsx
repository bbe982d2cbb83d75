/*
 * Shows the canvas whose id is in the route, with a link back to the list; the key gives each id a
 * fresh workspace, so no state passes from one canvas to the next.
 */
import { ArrowLeft } from 'lucide-react'
import { useParams } from 'react-router'
import { ROUTES } from '@/core/paths'
import { IconLink } from '@/ui/icon-button'
import { CanvasWorkspace } from './canvas-workspace'

export function CanvasPage() {
  const { canvasId = '' } = useParams()
  return (
    <div className="flex h-full min-h-0 flex-col bg-surface-main">
      <CanvasWorkspace
        key={canvasId}
        canvasId={canvasId}
        fullPage
        leading={
          <IconLink label="Back to canvases" to={ROUTES.CANVASES}>
            <ArrowLeft />
          </IconLink>
        }
      />
    </div>
  )
}
