/*
 * Shows one form dialog for renaming, moving or deleting an entry, with the type of the request
 * choosing the title, the field and what submitting does. Rename and move both end in `onMove`
 * with an old and a new path, while delete passes its path to `onDelete`. Nothing here closes the
 * dialog after a submit: the owner reports progress and failure through `isSubmitting` and
 * `error`, and decides when to take it away.
 */
import { useState } from 'react'
import { Field } from '@/ui/field'
import { FormDialog } from '@/ui/form-dialog'
import { Input } from '@/ui/input'
import { Select, SelectItems } from '@/ui/select'
import { listFolderPaths, type ProjectTreeNode } from '../file-tree'
import {
  baseNameOf,
  folderLabel,
  isPathWithin,
  moveIntoTarget,
  parentFolderOf,
  renameTarget,
} from '@/files/project-paths'
import type { FileDialogRequest } from './file-menu-items'

/**
 * Keeps the one member of the union that has `isFolder`, so requests for a new folder or for the
 * history do not type-check here.
 */
type Operation = Extract<FileDialogRequest, { isFolder: boolean }>

interface FileOperationDialogProps extends Operation {
  fileTree: readonly ProjectTreeNode[]
  isSubmitting: boolean
  /** Why the last try failed. */
  error?: string | undefined
  onClose: () => void
  /** Of a new name, too. */
  onMove: (from: string, to: string) => void
  onDelete: (path: string) => void
}

const VERBS = { rename: 'Rename', move: 'Move', delete: 'Delete' }

/** The select takes no empty value, which is the root's path. */
const ROOT = '/'

function describe({ type, path, isFolder }: Operation): string {
  if (type === 'move') return `Choose a destination folder for "${path}".`
  if (type === 'rename') return `Enter a new name for "${path}".`
  return isFolder
    ? `Delete "${path}" and everything inside it? This cannot be undone.`
    : `Delete "${path}"? This cannot be undone.`
}

/** Renames, moves or deletes an entry. It stays open until that has worked. */
export function FileOperationDialog({
  type,
  path,
  isFolder,
  fileTree,
  isSubmitting,
  error,
  onClose,
  onMove,
  onDelete,
}: FileOperationDialogProps) {
  // The path is read for the first render alone. A dialog that stayed mounted for another path
  // would keep the old name and folder.
  const [name, setName] = useState(baseNameOf(path))
  // Empty stands for the root here. The select shows that as `/`, and a choice of `/` is turned
  // back into an empty string before it is stored.
  const [folder, setFolder] = useState(parentFolderOf(path))

  const submit = () => {
    if (type === 'delete') {
      onDelete(path)
      return
    }
    const { from, to } = type === 'move' ? moveIntoTarget(path, folder) : renameTarget(path, name.trim())
    onMove(from, to)
  }
  // A folder cannot go into its own subtree, so those destinations are dropped. For a file the
  // whole list stays.
  const folders = listFolderPaths(fileTree).filter((one) => !isFolder || !isPathWithin(path, one))
  return (
    <FormDialog
      title={`${VERBS[type]} ${isFolder ? 'folder' : 'file'}`}
      description={<span className="wrap-anywhere">{describe({ type, path, isFolder })}</span>}
      size="sm"
      submitLabel={VERBS[type]}
      danger={type === 'delete'}
      isBusy={isSubmitting}
      canSubmit={type !== 'rename' || name.trim() !== ''}
      error={error}
      onSubmit={submit}
      onClose={onClose}
    >
      {type === 'rename' && (
        <Field label="New name">
          <Input value={name} onChange={(event) => setName(event.target.value)} placeholder="Name" />
        </Field>
      )}
      {type === 'move' && (
        <Field label="Destination folder">
          <Select value={folder || ROOT} onValueChange={(chosen) => setFolder(chosen === ROOT ? '' : chosen)}>
            <SelectItems of={['', ...folders].map((one) => [one || ROOT, folderLabel(one)])} />
          </Select>
        </Field>
      )}
    </FormDialog>
  )
}
