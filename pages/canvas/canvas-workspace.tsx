import { PanelToCome } from '@/ui/page-to-come'

interface CanvasWorkspaceProps {
  canvasId: string
  /** A new one means that the canvas has changed. */
  revision: number
  onTitle: (title: string) => void
}

/** A canvas app as it shows beside a conversation. */
export const CanvasWorkspace = (_canvas: CanvasWorkspaceProps) => <PanelToCome name="Canvas" />
