/*
 * Lets an element take drops for one folder: project entries are moved, files uploaded and chat
 * media promoted. The handlers share `isTarget`, which tells the caller that an accepted drag is
 * over the element. Dragging over and dropping both ask `acceptedKind` first, and leave an event
 * that isn't taken alone, so that an element further out can still have it.
 */
import { type DragEvent, useState } from 'react'
import { attachableFiles } from '@/chat/composer/drops'
import {
  CHAT_MEDIA_DRAG_TYPE,
  type ChatMediaDragPayload,
  dropKindOf,
  parseChatMediaDragData,
  PROJECT_FILE_DRAG_TYPE,
} from '@/chat/media/drag-data'
import { isPathWithin, moveIntoTarget } from '@/files/project-paths'
import { tellFailure } from '@/ui/tell-failure'

export interface FileDropActions {
  /** Each is absent where that can't be done. */
  onMoveEntry?: ((from: string, to: string) => void) | undefined
  onUploadFiles?: ((files: File[], folder: string) => void) | undefined
  onPromoteChatMedia?: ((media: ChatMediaDragPayload, folder: string) => void) | undefined
}

/** Handlers of something that files can be dropped on to put them into the folder. */
export function useFileDrop(
  folder: string,
  { onMoveEntry, onUploadFiles, onPromoteChatMedia }: FileDropActions,
  isEnabled = true,
) {
  const [isTarget, setTarget] = useState(false)

  const acceptedKind = ({ dataTransfer }: DragEvent) => {
    const kind = dropKindOf(dataTransfer)
    // A kind is taken only if its action was given: without `onUploadFiles`, dragged files are
    // ignored.
    const isTaken = { none: false, move: onMoveEntry, upload: onUploadFiles, promote: onPromoteChatMedia }[
      kind
    ]
    return isEnabled && isTaken ? kind : undefined
  }
  const onDragOver = (event: DragEvent) => {
    const kind = acceptedKind(event)
    if (!kind) return
    // Without this the browser doesn't allow a drop here.
    event.preventDefault()
    // Keeps an enclosing drop target from reacting as well.
    event.stopPropagation()
    event.dataTransfer.dropEffect = kind === 'move' ? 'move' : 'copy'
    setTarget(true)
  }
  const onDrop = (event: DragEvent) => {
    const kind = acceptedKind(event)
    if (!kind) return
    event.preventDefault()
    event.stopPropagation()
    setTarget(false)
    const { dataTransfer } = event
    if (kind === 'move') {
      // Browsers give out the data only on the drop and just its types before, so the path can't
      // be checked in `onDragOver`.
      const path = dataTransfer.getData(PROJECT_FILE_DRAG_TYPE)
      if (!path || isPathWithin(path, folder)) return
      const { from, to } = moveIntoTarget(path, folder)
      // Equal paths mean that the entry would stay where it is.
      if (from !== to) onMoveEntry?.(from, to)
    } else if (kind === 'promote') {
      const media = parseChatMediaDragData(dataTransfer.getData(CHAT_MEDIA_DRAG_TYPE))
      if (media) onPromoteChatMedia?.(media, folder)
    } else {
      const { files, hasFolders } = attachableFiles(dataTransfer)
      // Says that folders stay behind, but doesn't stop the files dropped with them from being
      // uploaded.
      if (hasFolders) tellFailure("A folder can't be uploaded", new Error('Add the files in it instead.'))
      if (files.length > 0) onUploadFiles?.(files, folder)
    }
  }
  const onDragLeave = ({ currentTarget, relatedTarget }: DragEvent) => {
    // `dragleave` also fires on the way into a child, which must not end the marking. A null
    // `relatedTarget` counts as having left.
    if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) setTarget(false)
  }
  return { isTarget, handlers: { onDragOver, onDragLeave, onDrop } }
}
