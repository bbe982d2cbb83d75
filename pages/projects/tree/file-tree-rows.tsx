/** The rows of a project's file tree: its root, folders, files, and the field for a new folder. */
import {
  ChevronRight,
  Ellipsis,
  File as FileIcon,
  Folder,
  FolderOpen,
  FolderPlus,
  FolderRoot,
} from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { setProjectFileDragData } from '@/chat/media/drag-data'
import { isPathWithin, joinProjectPath } from '@/files/project-paths'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { ContextMenu, Menu } from '@/ui/menu'
import { gitChangeLabel, gitChangeLetter, gitChangeTextClass } from '../git-changes'
import { InlineNameInput } from '../inline-name-input'
import { type FileDropActions, useFileDrop } from './file-drops'
import { FileEntryMenuItems, type FileMenuActions, FileRootMenuItems } from './file-menu-items'
import { NAME_IS_TAKEN } from './list-files'
import type { TreeRow } from './visible-rows'

export interface NewFolderField {
  /** Empty for the root. */
  parentPath: string
  isSubmitting: boolean
  /**
   * Gets the whole path, with the parent already joined to the typed name.
   */
  onSubmit: (path: string) => void
  onCancel: () => void
}

/**
 * Left padding in pixels: depth 0 gives 8, depth 2 gives 36.
 */
const indent = (depth: number): number => 8 + 14 * depth

/** What all rows share. */
export interface TreeActions extends FileDropActions, Omit<FileMenuActions, 'disabled'> {
  onFileSelect: (path: string) => void
  onFolderSelect: (path: string) => void
  selectedFilePath: string | null
  /**
   * Empty means the root, which is marked as selected only while no file is selected either.
   */
  selectedFolderPath: string
  /**
   * Counts as true when left out. False disables the menu entries that would change something; the
   * rows can still be opened and selected.
   */
  canModify?: boolean
  /** Of all menus here. */
  onMenuCloseAutoFocus?: (event: Event) => void
}

interface RowProps extends TreeActions {
  row: TreeRow
  isStop: boolean
  /**
   * `isOpen` is the state that is wanted, not the present one.
   */
  onToggle: (path: string, isOpen: boolean) => void
  newFolder?: NewFolderField | null | undefined
}

/**
 * Picks the drawing by the kind of row. `newFolder` is taken out of the props first, since an
 * entry has no use for it.
 */
export function FileTreeRow({ row, newFolder, ...props }: RowProps) {
  if (row.kind === 'entry') return <FileTreeNode row={row} {...props} />
  // The padding equals `indent(depth + 1)`: at depth 1 both come to 36.
  if (row.kind === 'loading')
    return (
      <p style={{ paddingInlineStart: 22 + 14 * row.depth }} className="py-1 text-muted-foreground">
        Loading…
      </p>
    )
  // What remains is the row of the naming field, which draws nothing without `newFolder`. A name
  // that a sibling has is refused, and the check ignores blanks around it, so ` docs ` collides
  // with `docs`.
  return (
    newFolder && (
      <div style={{ paddingInlineStart: indent(row.depth) - 8 }}>
        <InlineNameInput
          leading={<FolderPlus className="ml-4 text-muted-foreground" />}
          label="New folder name"
          placeholder="New folder"
          isSubmitting={newFolder.isSubmitting}
          validate={(name) => (row.siblings.includes(name.trim()) ? NAME_IS_TAKEN : undefined)}
          onSubmit={(name) => newFolder.onSubmit(joinProjectPath(row.parentPath, name))}
          onCancel={newFolder.onCancel}
        />
      </div>
    )
  )
}

interface TreeItemProps {
  depth: number
  /**
   * The one row with `tabIndex` 0. The others get -1, which keeps them out of the Tab order but
   * lets a script focus them.
   */
  isStop: boolean
  isSelected: boolean
  isTarget: boolean
  /**
   * False for the root as well, which then shows no arrow and reports no expanded state.
   */
  isFolder: boolean
  isOpen?: boolean
  icon: ReactNode
  name: string
  /**
   * Serves as both the tooltip and the accessible name, so a git state or a running upload is read
   * out too. Falls back to the name.
   */
  title?: string
  /**
   * The same entries serve the right click and the button at the row's end. Undefined leaves out
   * both.
   */
  menu: ReactNode
  menuTitle?: string
  onMenuCloseAutoFocus?: ((event: Event) => void) | undefined
  /** In place of the menu's button. */
  trailing?: ReactNode
  className?: string | undefined
  /**
   * Runs for the first press of a mouse, and for a `click()` made by a script, whose `detail` is
   * 0.
   */
  onClick: () => void
}

/** The buttons of a row are made when it is first pointed at or focused: most rows never are. */
function TreeItem({
  depth,
  isStop,
  isSelected,
  isTarget,
  isFolder,
  isOpen = false,
  icon,
  name,
  title = name,
  menu,
  menuTitle = 'File actions',
  trailing,
  onMenuCloseAutoFocus,
  className,
  onClick,
  ...props
}: TreeItemProps) {
  // Is not set back, so the button stays once it has been made. Until then its empty span already
  // holds the room, and the name does not shift when the button comes.
  const [isReached, setReached] = useState(false)
  const reach = () => setReached(true)
  // The caller's drag and drop handlers are spread first, so they cannot replace the role, the
  // click or the focus handling that follow.
  const item = (
    // oxlint-disable-next-line jsx-a11y/click-events-have-key-events -- the tree answers its keys
    <div
      {...props}
      role="treeitem"
      // Else its name would grow by the button that shows with the focus.
      aria-label={title}
      aria-level={depth + 1}
      aria-selected={isSelected}
      aria-expanded={isFolder ? isOpen : undefined}
      tabIndex={isStop ? 0 : -1}
      title={title}
      // The second press of a double click would close the folder that the first one has opened.
      onClick={(event) => event.detail < 2 && onClick()}
      onPointerEnter={reach}
      onFocus={reach}
      style={{ paddingInlineStart: indent(depth) }}
      className={cn(
        'group/row flex h-7 items-center gap-1.5 rounded-md pr-1 select-none focus-visible:-outline-offset-2',
        isSelected
          ? 'bg-selected text-foreground'
          : 'text-muted-foreground hover:bg-hover hover:text-foreground',
        'data-[state=open]:bg-hover',
        isTarget && 'bg-primary-soft ring-1 ring-primary ring-inset',
        className,
      )}
    >
      <ChevronRight
        className={cn(
          'size-3 shrink-0 transition-transform',
          isOpen && 'rotate-90',
          !isFolder && 'invisible',
        )}
      />
      <span className="shrink-0 [&_.lucide]:size-4">{icon}</span>
      <span className="min-w-0 flex-1 truncate">{name}</span>
      {trailing}
      {menu && (
        // oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-static-element-interactions -- keeps the button's clicks from the row
        <span
          onClick={(event) => event.stopPropagation()}
          className="size-6 shrink-0 opacity-0 group-hover/row:opacity-100 focus-within:opacity-100 has-data-[state=open]:opacity-100"
        >
          {isReached && (
            <Menu
              align="end"
              onCloseAutoFocus={onMenuCloseAutoFocus}
              trigger={
                <IconButton size="sm" label="File actions" tooltip={menuTitle} tabIndex={isStop ? 0 : -1}>
                  <Ellipsis />
                </IconButton>
              }
            >
              {menu}
            </Menu>
          )}
        </span>
      )}
    </div>
  )
  return menu ? (
    <ContextMenu items={menu} onCloseAutoFocus={onMenuCloseAutoFocus}>
      {item}
    </ContextMenu>
  ) : (
    item
  )
}

/**
 * Treats the root as the folder with the empty path, for selecting, dropping and adding alike.
 * What is left after the named props goes to the drop hook as `drops`.
 */
export function FileTreeRootRow({
  isStop,
  selectedFilePath,
  selectedFolderPath,
  canModify = true,
  onFolderSelect,
  onOpenDialog,
  onRequestUpload,
  onMenuCloseAutoFocus,
  ...drops
}: TreeActions & { isStop: boolean }) {
  const { isTarget, handlers } = useFileDrop('', drops)
  return (
    <TreeItem
      {...handlers}
      depth={0}
      isStop={isStop}
      isSelected={!selectedFilePath && !selectedFolderPath}
      isTarget={isTarget}
      isFolder={false}
      icon={<FolderRoot />}
      name="Project root"
      menu={<FileRootMenuItems {...{ onOpenDialog, onRequestUpload }} disabled={!canModify} />}
      menuTitle="New folder or upload"
      onMenuCloseAutoFocus={onMenuCloseAutoFocus}
      onClick={() => onFolderSelect('')}
    />
  )
}

/**
 * Draws a file or a folder. While an entry is pending it cannot be dragged or selected and has no
 * menu, but a pending folder can still be opened and closed.
 */
function FileTreeNode({
  row: { path, depth, node, isOpen },
  isStop,
  onToggle,
  selectedFilePath,
  selectedFolderPath,
  canModify = true,
  onFileSelect,
  onFolderSelect,
  onMenuCloseAutoFocus,
  ...actions
}: Omit<RowProps, 'row' | 'newFolder'> & { row: Extract<TreeRow, { kind: 'entry' }> }) {
  const { name, pending: isPending = false, gitStatus, hasDeletedChildren } = node
  const isFolder = node.type === 'folder'
  // Called for files too, because hooks must run in the same order on each render. The last
  // argument is false for files and pending folders, and the handlers are spread onto folders
  // only.
  const { isTarget, handlers } = useFileDrop(path, actions, isFolder && !isPending)
  // Only a file gets the selected look. A folder turns bold instead when the selection lies within
  // it.
  const isSelected = !isFolder && path === selectedFilePath
  const holdsSelection =
    isFolder &&
    ((selectedFilePath !== null && isPathWithin(path, selectedFilePath)) ||
      isPathWithin(path, selectedFolderPath))

  const click = () => {
    if (isFolder) {
      // One click both toggles a folder and selects it. The row's present state is inverted here,
      // so the receiver need not know it.
      onToggle(path, !isOpen)
      if (!isPending) onFolderSelect(path)
    } else if (!isPending) onFileSelect(path)
  }
  const change = isFolder ? 'Contains changes' : gitChangeLabel(gitStatus)
  // A changed folder named `docs` reads `docs · Contains changes`. Without a status the label is
  // dropped and the name stands alone.
  const changeTitle = gitStatus ? `${name} · ${change}` : name
  // These are not props that `TreeItem` knows by name: they reach its element through the rest
  // spread.
  const drag = {
    draggable: !isPending,
    onDragStart: (event: React.DragEvent) => setProjectFileDragData(event.dataTransfer, path, isFolder),
    // A right click selects the folder without toggling it. On a file it leaves the selection as
    // it is.
    onContextMenu: () => isFolder && !isPending && onFolderSelect(path),
  }
  return (
    <TreeItem
      {...drag}
      {...(isFolder && handlers)}
      depth={depth}
      isStop={isStop}
      isSelected={isSelected}
      isTarget={isTarget}
      isFolder={isFolder}
      isOpen={isOpen}
      icon={isFolder ? isOpen ? <FolderOpen /> : <Folder /> : <FileIcon />}
      name={name}
      title={isPending ? `Uploading ${name}…` : changeTitle}
      menu={
        isPending ? undefined : (
          <FileEntryMenuItems {...actions} isFolder={isFolder} fullPath={path} disabled={!canModify} />
        )
      }
      trailing={
        isPending ? (
          <span title="Uploading…">…</span>
        ) : (
          gitStatus && (
            <span className="font-mono text-sm">{isFolder ? '•' : gitChangeLetter(gitStatus)}</span>
          )
        )
      }
      className={cn(
        holdsSelection && 'font-semibold text-foreground',
        isPending && 'animate-pulse',
        gitChangeTextClass(gitStatus, hasDeletedChildren),
      )}
      onMenuCloseAutoFocus={onMenuCloseAutoFocus}
      onClick={click}
    />
  )
}
