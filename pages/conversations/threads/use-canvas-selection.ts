import { useEffect } from 'react'
import { useLocation } from 'react-router'
import { canvasEditDraftKey, canvasEditDrafts } from '@/canvas/canvas-edit-drafts'
import {
  type CanvasSelection,
  embedCanvasSelection,
  SELECTION_IMAGE_BASENAME,
} from '@/core/markup/canvas-selection'
import { useAuth } from '@/core/accounts/auth-provider'
import { fileFromDataUrl } from '@/chat/media/attachments'
import { openCanvasArtifact } from '@/chat/place/artifact-panel'

/** The element of a canvas that the next message of this page asks to change. */
export function useCanvasSelection() {
  const { dbUser, activeWorkspaceId: companyId } = useAuth()
  const { pathname } = useLocation()
  const keyAt = (path: string) => canvasEditDraftKey(dbUser?.id ?? '', companyId ?? '', path)
  const key = keyAt(pathname)
  const selection = canvasEditDrafts(({ drafts }) => drafts[key] ?? null)
  const image = canvasEditDrafts(({ images }) => images[key] ?? null)
  const canvasId = selection?.canvasId
  useEffect(() => {
    if (canvasId) openCanvasArtifact(canvasId)
  }, [canvasId])

  return {
    selection,
    image,
    clear: () => canvasEditDrafts.getState().set(key, null),
    /** What the message says and brings along. */
    embed: (text: string): { text: string; files: File[] } => {
      const screenshot = selection && image ? fileFromDataUrl(image, SELECTION_IMAGE_BASENAME) : null
      return {
        text: embedCanvasSelection(text, selection, { screenshot: screenshot !== null }),
        files: screenshot ? [screenshot] : [],
      }
    },
    /** After its message has gone out. */
    forget: (sent: CanvasSelection | null) => {
      if (sent) canvasEditDrafts.getState().clearIf(key, sent)
    },
    /** Its message goes out on the page at that path. */
    moveTo: (path: string, sent: CanvasSelection | null) =>
      canvasEditDrafts.getState().set(keyAt(path), sent),
  }
}
