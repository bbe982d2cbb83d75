import { useVirtualizer } from '@tanstack/react-virtual'
import {
  ChevronRight,
  Ellipsis,
  File as FileIcon,
  Folder,
  FolderOpen,
  FolderRoot,
  FolderPlus,
} from 'lucide-react'
import {
  type KeyboardEvent,
  type ReactNode,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { setProjectFileDragData } from '@/chat/media/drag-data'
import { useLatest } from '@/core/use-latest'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { useKeptFocus } from '@/ui/kept-focus'
import { ContextMenu, Menu } from '@/ui/menu'
import { usePanelFocus } from '@/workspace/panel-focus'
import { remToPx } from '@/ui/editor/editor-theme'
import type { ProjectTreeNode } from '../file-tree'
import { gitChangeLabel, gitChangeLetter, gitChangeTextClass } from '../git-changes'
import { InlineNameInput } from '../inline-name-input'
import { ancestorFolderPaths, isPathWithin, joinProjectPath } from '@/files/project-paths'
import { type FileDropActions, useFileDrop } from './file-drops'
import { FileEntryMenuItems, type FileMenuActions, FileRootMenuItems } from './file-menu-items'
import { type TreeRow, visibleRows } from './visible-rows'

export interface NewFolderField {
  /** Empty for the root. */
  parentPath: string
  isSubmitting: boolean
  onSubmit: (path: string) => void
  onCancel: () => void
}

interface FileTreeProps extends FileDropActions, Omit<FileMenuActions, 'disabled'> {
  /** Whose files these are: each tree comes back as it was left. Another one needs a tree of its own. */
  place: string
  items: readonly ProjectTreeNode[]
  onFileSelect: (path: string) => void
  onFolderSelect: (path: string) => void
  /** Fetches what an open folder holds, and answers whether that is there. */
  onFolderExpand: (path: string) => Promise<boolean>
  selectedFilePath: string | null
  selectedFolderPath: string
  canModify?: boolean
  newFolder?: NewFolderField | null
  /** Of all menus here. */
  onMenuCloseAutoFocus?: (event: Event) => void
}

const ROW_REM = 1.75
const indent = (depth: number): number => 8 + 14 * depth

const withPaths = (known: ReadonlySet<string>, paths: readonly string[]): ReadonlySet<string> =>
  paths.every((path) => known.has(path)) ? known : new Set([...known, ...paths])

/** The key of the first row. */
const ROOT = '/'

interface LeftTree {
  open: ReadonlySet<string>
  scrollTop: number
  focused: string | undefined
}

/** How each tree was left. */
const leftTrees = new Map<string, LeftTree>()

/** Which folders are open. What is selected or being named opens the folders above it. */
function useOpenFolders(place: string, selectedFilePath: string | null, newFolderParent: string | undefined) {
  const [open, setOpen] = useState<ReadonlySet<string>>(() => leftTrees.get(place)?.open ?? new Set())
  const [revealed, setRevealed] = useState<{ file?: string | null; folder?: string | undefined }>({})
  if (revealed.file !== selectedFilePath || revealed.folder !== newFolderParent) {
    const forFile =
      selectedFilePath && revealed.file !== selectedFilePath ? ancestorFolderPaths(selectedFilePath) : []
    const forFolder =
      newFolderParent && revealed.folder !== newFolderParent
        ? [...ancestorFolderPaths(newFolderParent), newFolderParent]
        : []
    setRevealed({ file: selectedFilePath, folder: newFolderParent })
    setOpen(withPaths(open, [...forFile, ...forFolder]))
  }
  const toggle = useCallback(
    (path: string, isOpen: boolean) =>
      setOpen((known) => {
        const paths = new Set(known)
        if (isOpen) paths.add(path)
        else paths.delete(path)
        return paths
      }),
    [],
  )
  return { open, toggle }
}

/** A project's files. It draws only the rows in sight, however many there are. */
export function FileTree({ place, items, newFolder, onFolderExpand, ...tree }: FileTreeProps) {
  const { selectedFilePath } = tree
  const { open, toggle } = useOpenFolders(place, selectedFilePath, newFolder?.parentPath)
  const { rows, unloaded } = useMemo(
    () => visibleRows(items, open, newFolder?.parentPath),
    [items, open, newFolder?.parentPath],
  )

  const latestExpand = useLatest(onFolderExpand)
  const asked = useRef<ReadonlySet<string>>(new Set())
  useEffect(() => {
    const expand = async (path: string) => {
      if (!(await latestExpand()(path))) toggle(path, false)
    }
    for (const path of unloaded) if (!asked.current.has(path)) void expand(path)
    asked.current = new Set(unloaded)
  }, [unloaded, latestExpand, toggle])

  const scroller = useRef<HTMLDivElement>(null)
  // The one row that the Tab key stops at; the arrow keys move it.
  const [focused, setFocused] = useState(() => leftTrees.get(place)?.focused)
  const latestState = useLatest({ open, focused })
  useLayoutEffect(() => {
    const { current: element } = scroller
    return () => void leftTrees.set(place, { ...latestState(), scrollTop: element?.scrollTop ?? 0 })
  }, [place, latestState])
  const [rowHeight] = useState(() => remToPx(ROW_REM))
  // oxlint-disable-next-line react/incompatible-library -- what it answers is used in this render alone
  const virtualizer = useVirtualizer({
    count: rows.length + 1,
    getScrollElement: () => scroller.current,
    initialOffset: () => leftTrees.get(place)?.scrollTop ?? 0,
    estimateSize: () => rowHeight,
    getItemKey: (index) => rows[index - 1]?.key ?? ROOT,
    overscan: 12,
  })

  const selectedIndex = rows.findIndex((row) => row.kind === 'entry' && row.path === selectedFilePath) + 1
  const latestIndex = useLatest(selectedIndex)
  const isSelectedListed = selectedIndex > 0
  useEffect(() => {
    if (selectedFilePath && isSelectedListed) virtualizer.scrollToIndex(latestIndex(), { align: 'auto' })
  }, [selectedFilePath, isSelectedListed, virtualizer, latestIndex])

  const focusedIndex = rows.findIndex(({ key }) => key === focused) + 1
  const isFocusedListed = focusedIndex > 0 || focused === ROOT
  const stop = isFocusedListed ? focusedIndex : selectedIndex
  const focusRow = (index: number) => {
    const next = Math.min(Math.max(index, 0), rows.length)
    setFocused(rows[next - 1]?.key ?? ROOT)
    virtualizer.scrollToIndex(next, { align: 'auto' })
    const take = () => {
      const item = scroller.current?.querySelector<HTMLElement>(`[data-index="${next}"] [role="treeitem"]`)
      item?.focus()
      return item
    }
    // One that was out of sight is drawn first.
    if (!take()) requestAnimationFrame(take)
  }
  usePanelFocus(() => focusRow(stop))
  const focusedAt = useRef(0)
  useEffect(() => {
    if (isFocusedListed) focusedAt.current = focusedIndex
  }, [isFocusedListed, focusedIndex])
  // One that is listed has only been scrolled out of sight.
  const keptFocus = useKeptFocus(() => !isFocusedListed && focusRow(focusedAt.current))

  const press = (event: KeyboardEvent) => {
    if (!(event.target instanceof HTMLElement) || event.target.role !== 'treeitem') return
    const row = rows[stop - 1]
    const entry = row?.kind === 'entry' ? row : undefined
    const isFolder = entry?.node.type === 'folder'
    const act = {
      ArrowDown: () => focusRow(stop + 1),
      ArrowUp: () => focusRow(stop - 1),
      Home: () => focusRow(0),
      End: () => focusRow(rows.length),
      ArrowRight: () => {
        if (entry && isFolder && !entry.isOpen) toggle(entry.path, true)
        else if (isFolder) focusRow(stop + 1)
      },
      ArrowLeft: () => {
        if (entry?.isOpen) toggle(entry.path, false)
        else if (entry) focusRow(parentIndex(rows, stop))
      },
      Enter: () => event.target instanceof HTMLElement && event.target.click(),
      ' ': () => event.target instanceof HTMLElement && event.target.click(),
    }[event.key]
    if (!act) return
    event.preventDefault()
    act()
  }

  return (
    <div
      {...keptFocus}
      ref={scroller}
      role="tree"
      aria-label="Files"
      tabIndex={-1}
      onKeyDown={press}
      className="min-h-0 flex-1 scroll-list pb-2 pl-1.5"
    >
      <div role="presentation" style={{ height: virtualizer.getTotalSize() }} className="relative">
        {virtualizer.getVirtualItems().map(({ index, key, start }) => {
          const row = rows[index - 1]
          return (
            <div
              key={key}
              role="presentation"
              // All others have the height of a row.
              ref={row?.kind === 'new-folder' ? virtualizer.measureElement : undefined}
              data-index={index}
              style={{ transform: `translateY(${start}px)` }}
              className="absolute inset-x-0 top-0"
              onFocus={() => setFocused(String(key))}
            >
              {row ? (
                <Row row={row} isStop={index === stop} onToggle={toggle} newFolder={newFolder} {...tree} />
              ) : (
                <FileTreeRootRow isStop={stop === 0} {...tree} />
              )}
            </div>
          )
        })}
      </div>
    </div>
  )
}

/** Of the folder around the row. */
function parentIndex(rows: readonly TreeRow[], index: number): number {
  const depth = rows[index - 1]?.depth ?? 0
  const above = rows.slice(0, index - 1).findLastIndex((row) => row.depth < depth)
  return above + 1
}

type TreeActions = Omit<FileTreeProps, 'place' | 'items' | 'newFolder' | 'onFolderExpand'>

interface RowProps extends TreeActions {
  row: TreeRow
  isStop: boolean
  onToggle: (path: string, isOpen: boolean) => void
  newFolder?: NewFolderField | null | undefined
}

function Row({ row, newFolder, ...props }: RowProps) {
  if (row.kind === 'entry') return <FileTreeNode {...row} {...props} />
  if (row.kind === 'loading')
    return (
      <p style={{ paddingInlineStart: 22 + 14 * row.depth }} className="py-1 text-muted-foreground">
        Loading…
      </p>
    )
  return (
    newFolder && (
      <div style={{ paddingInlineStart: indent(row.depth) - 8 }}>
        <InlineNameInput
          leading={<FolderPlus className="ml-4 text-muted-foreground" />}
          label="New folder name"
          placeholder="New folder"
          isSubmitting={newFolder.isSubmitting}
          validate={(name) =>
            row.siblings.includes(name.trim()) ? 'A file or folder with this name already exists' : undefined
          }
          onSubmit={(name) => newFolder.onSubmit(joinProjectPath(row.parentPath, name))}
          onCancel={newFolder.onCancel}
          errorIndent={54}
        />
      </div>
    )
  )
}

interface TreeItemProps {
  depth: number
  isStop: boolean
  isSelected: boolean
  isTarget: boolean
  isFolder: boolean
  isOpen?: boolean
  icon: ReactNode
  name: string
  title?: string
  menu: ReactNode
  menuTitle?: string
  onMenuCloseAutoFocus?: ((event: Event) => void) | undefined
  /** In place of the menu's button. */
  trailing?: ReactNode
  className?: string | undefined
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
  const [isReached, setReached] = useState(false)
  const reach = () => setReached(true)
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
      onClick={onClick}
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

function FileTreeRootRow({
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

type EntryRow = Extract<TreeRow, { kind: 'entry' }>

function FileTreeNode({
  path,
  depth,
  node,
  isOpen,
  isStop,
  onToggle,
  selectedFilePath,
  selectedFolderPath,
  canModify = true,
  onFileSelect,
  onFolderSelect,
  onMenuCloseAutoFocus,
  ...actions
}: Omit<EntryRow, 'kind' | 'key'> & Omit<RowProps, 'row' | 'newFolder'>) {
  const { name, pending: isPending = false, gitStatus, hasDeletedChildren } = node
  const isFolder = node.type === 'folder'
  const { isTarget, handlers } = useFileDrop(path, actions, isFolder && !isPending)
  const isSelected = !isFolder && path === selectedFilePath
  const holdsSelection =
    isFolder &&
    ((selectedFilePath !== null && isPathWithin(path, selectedFilePath)) ||
      isPathWithin(path, selectedFolderPath))

  const click = () => {
    if (isFolder) {
      onToggle(path, !isOpen)
      if (!isPending) onFolderSelect(path)
    } else if (!isPending) onFileSelect(path)
  }
  const change = isFolder ? 'Contains changes' : gitChangeLabel(gitStatus)
  const changeTitle = gitStatus ? `${name} · ${change}` : name
  const drag = {
    draggable: !isPending,
    onDragStart: (event: React.DragEvent) => setProjectFileDragData(event.dataTransfer, path, isFolder),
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
