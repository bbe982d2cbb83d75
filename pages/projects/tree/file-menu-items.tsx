/*
 * Builds the menu entries for a file or folder row and for the project's root, as fragments that
 * some menu component wraps. Choosing an entry changes nothing by itself: it either reports a
 * request, which names the dialog or field to open and the path it concerns, or hands the path to
 * the upload or download callback. A folder's menu begins with the same entries as the root's,
 * given the folder's own path, so adding things works alike in both places.
 */
import { Download, FolderInput, FolderPlus, History, Pencil, Trash2, Upload } from 'lucide-react'
import { MenuItem, MenuSeparator } from '@/ui/menu'

/** What the user wants to do with an entry; each opens its field or dialog. */
export type FileDialogRequest =
  | { type: 'create-folder'; parentPath: string }
  | { type: 'rename' | 'move' | 'delete'; path: string; isFolder: boolean }
  | { type: 'history'; path: string }

export interface FileMenuActions {
  /** Nothing can be changed now. */
  disabled: boolean
  onOpenDialog: (request: FileDialogRequest) => void
  /** Absent where nothing can be uploaded. */
  onRequestUpload?: ((folder: string) => void) | undefined
  /**
   * Without it a file's menu has no Download entry. It stays usable while `disabled` is set, since
   * a download changes nothing.
   */
  onDownload?: ((path: string) => void) | undefined
  /**
   * Counts as true when left out. Folders have no such entry either way.
   */
  showVersionHistory?: boolean
}

/** For a dropdown or a context menu. */
export function FileEntryMenuItems({
  isFolder,
  fullPath: path,
  disabled,
  onOpenDialog,
  onRequestUpload,
  onDownload,
  showVersionHistory = true,
}: FileMenuActions & { isFolder: boolean; fullPath: string }) {
  // Props shared by the three entries whose requests differ only in their type. For the folder
  // `docs`, `opens('rename')` yields a handler that sends `{ type: 'rename', path: 'docs',
  // isFolder: true }`.
  const opens = (type: 'rename' | 'move' | 'delete') => ({
    disabled,
    onSelect: () => onOpenDialog({ type, path, isFolder }),
  })
  return (
    <>
      {isFolder && (
        <>
          <FileRootMenuItems {...{ disabled, onOpenDialog, onRequestUpload }} folder={path} />
          <MenuSeparator />
        </>
      )}
      {!isFolder && onDownload && (
        <>
          <MenuItem icon={<Download />} onSelect={() => onDownload(path)}>
            Download
          </MenuItem>
          <MenuSeparator />
        </>
      )}
      <MenuItem icon={<Pencil />} {...opens('rename')}>
        Rename
      </MenuItem>
      <MenuItem icon={<FolderInput />} {...opens('move')}>
        Move
      </MenuItem>
      {!isFolder && showVersionHistory && (
        <MenuItem
          icon={<History />}
          disabled={disabled}
          onSelect={() => onOpenDialog({ type: 'history', path })}
        >
          View history
        </MenuItem>
      )}
      <MenuSeparator />
      <MenuItem icon={<Trash2 />} danger {...opens('delete')}>
        Delete
      </MenuItem>
    </>
  )
}

/** What can be added to a folder; without one, to the project's root. */
export const FileRootMenuItems = ({
  disabled,
  onOpenDialog,
  onRequestUpload,
  folder = '',
}: Pick<FileMenuActions, 'disabled' | 'onOpenDialog' | 'onRequestUpload'> & { folder?: string }) => (
  <>
    <MenuItem
      icon={<FolderPlus />}
      disabled={disabled}
      onSelect={() => onOpenDialog({ type: 'create-folder', parentPath: folder })}
    >
      New folder
    </MenuItem>
    {onRequestUpload && (
      <MenuItem icon={<Upload />} disabled={disabled} onSelect={() => onRequestUpload(folder)}>
        Upload
      </MenuItem>
    )}
  </>
)
