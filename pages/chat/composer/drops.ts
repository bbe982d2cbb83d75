/** What may be dropped on a composer or pasted into it, and what becomes of it. */
import { hasBrowserTabDrag } from '@/core/markup/browser-tabs'
import { parseJsonRecord } from '@/core/json-record'
import {
  CHAT_MEDIA_DRAG_TYPE,
  hasCanvasDrag,
  hasComposerDropData,
  PROJECT_FILE_DRAG_TYPE,
  PROJECT_FILE_META_DRAG_TYPE,
} from '../media/drag-data'

type Dragged = Pick<DataTransfer, 'types' | 'files'>

export const isComposerDrag = (transfer: Dragged): boolean =>
  hasComposerDropData(transfer) || hasBrowserTabDrag(transfer) || hasCanvasDrag(transfer)

type ComposerDrop =
  | { kind: 'none' }
  /** The path has no slash at its ends. */
  | { kind: 'project-file'; path: string; isFolder: boolean }
  | { kind: 'os-files' }

export function classifyComposerDrop(transfer: Dragged & Pick<DataTransfer, 'getData'>): ComposerDrop {
  // It is in the chat already.
  if (transfer.types.includes(CHAT_MEDIA_DRAG_TYPE)) return { kind: 'none' }
  if (transfer.types.includes(PROJECT_FILE_DRAG_TYPE)) {
    const given = transfer.getData(PROJECT_FILE_DRAG_TYPE).trim()
    const path = given.replaceAll(/^\/+|\/+$/g, '')
    const meta = parseJsonRecord(transfer.getData(PROJECT_FILE_META_DRAG_TYPE))
    if (path) return { kind: 'project-file', path, isFolder: meta?.isFolder === true || given.endsWith('/') }
    return { kind: 'none' }
  }
  return transfer.files.length > 0 || transfer.types.includes('Files')
    ? { kind: 'os-files' }
    : { kind: 'none' }
}

/** What can be attached. A folder comes as a file that nobody can read. */
export function attachableFiles(transfer: DataTransfer): { files: File[]; hasFolders: boolean } {
  const items = [...transfer.items].filter(({ kind }) => kind === 'file')
  const hasFolders = items.some((item) => item.webkitGetAsEntry()?.isDirectory)
  if (!hasFolders) return { files: [...transfer.files], hasFolders }
  const files = items.filter((item) => !item.webkitGetAsEntry()?.isDirectory).map((item) => item.getAsFile())
  return { files: files.filter((file) => file !== null), hasFolders }
}

/**
 * Spreadsheets and word processors copy a picture of the words along with them. The markup of a picture that is meant
 * as one holds no words, though some browsers copy its address as text.
 */
export function holdsWords(transfer: DataTransfer): boolean {
  const page = new DOMParser().parseFromString(transfer.getData('text/html'), 'text/html')
  return transfer.getData('text/plain') !== '' && page.body.textContent.trim() !== ''
}
