/** What the workspace's own drags carry between its lists, its messages and the composer. */
import { parseJsonRecord, textOf, textValue } from '@/core/json-record'
import { canvasMentionToken } from '@/core/markup/mentions'
import { isUuid } from '@/core/uuid'

export const PROJECT_FILE_DRAG_TYPE = 'application/x-orvel-project-file'
export const PROJECT_FILE_META_DRAG_TYPE = 'application/x-orvel-project-file-meta'
export const CHAT_MEDIA_DRAG_TYPE = 'application/x-orvel-chat-media'
export const CANVAS_DRAG_TYPE = 'application/x-orvel-canvas'

type Carrying = Pick<DataTransfer, 'types'>
type Readable = Pick<DataTransfer, 'getData'>

export function setProjectFileDragData(transfer: DataTransfer, path: string, isFolder: boolean): void {
  transfer.setData(PROJECT_FILE_DRAG_TYPE, path)
  transfer.setData(PROJECT_FILE_META_DRAG_TYPE, JSON.stringify({ isFolder }))
  transfer.effectAllowed = 'copyMove'
}

export interface ChatMediaDragPayload {
  s3Key: string
  filename: string
}

/** With the file, other applications take it too. */
export function setChatMediaDragData(
  transfer: DataTransfer,
  { s3Key, filename }: ChatMediaDragPayload,
  file?: File | null,
): void {
  transfer.setData(CHAT_MEDIA_DRAG_TYPE, JSON.stringify({ s3Key, filename }))
  transfer.effectAllowed = 'copy'
  if (file) transfer.items.add(file)
}

export function parseChatMediaDragData(text: string): ChatMediaDragPayload | null {
  const payload = parseJsonRecord(text)
  const s3Key = textValue(payload?.s3Key)
  return s3Key ? { s3Key, filename: textValue(payload?.filename) ?? 'file' } : null
}

interface CanvasDragPayload {
  id: string
  name: string
  icon?: string
}

/** Dropped into any text field, a canvas is its mention. */
export function setCanvasDragData(transfer: DataTransfer, payload: CanvasDragPayload): void {
  transfer.setData(CANVAS_DRAG_TYPE, JSON.stringify(payload))
  transfer.setData('text/plain', canvasMentionToken(payload.id))
  transfer.effectAllowed = 'copy'
}

export const hasCanvasDrag = ({ types }: Carrying): boolean => types.includes(CANVAS_DRAG_TYPE)

export function readCanvasDrag(transfer: Readable): CanvasDragPayload | null {
  const payload = parseJsonRecord(transfer.getData(CANVAS_DRAG_TYPE))
  const { id, name, icon } = payload ?? {}
  if (typeof id !== 'string' || !isUuid(id)) return null
  return { id, name: textOf(name) ?? '', icon: textOf(icon) }
}

type Dropped = Pick<DataTransfer, 'types' | 'files'>

const holdsFiles = ({ types, files }: Dropped): boolean => types.includes('Files') || files.length > 0

/** Whether a composer takes what is dragged. */
export const hasComposerDropData = (transfer: Dropped): boolean =>
  transfer.types.includes(PROJECT_FILE_DRAG_TYPE) || holdsFiles(transfer)

/** In a project's files: what is there already moves, an attachment of a chat is kept, other files are uploaded. */
type ComposerDropKind = 'move' | 'promote' | 'upload' | 'none'

export function dropKindOf(transfer: Dropped): ComposerDropKind {
  if (transfer.types.includes(PROJECT_FILE_DRAG_TYPE)) return 'move'
  if (transfer.types.includes(CHAT_MEDIA_DRAG_TYPE)) return 'promote'
  return holdsFiles(transfer) ? 'upload' : 'none'
}
