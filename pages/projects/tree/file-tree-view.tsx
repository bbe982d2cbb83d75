/*
 * Draws the file tree as a flat, virtualised list. The items and the set of open folders become
 * rows, and since the root is drawn above them as index 0, `rows[i]` sits at index `i + 1`
 * throughout. One row is the Tab stop; keys move it by index, which scrolls to the row and then
 * focuses its element. Opened folders that lack their contents are fetched, and close again if
 * that fails. When the tree goes, its open folders, scroll position and focused row are kept in a
 * map under `place`, from which the next one starts.
 */
import { useVirtualizer } from '@tanstack/react-virtual'
import { type KeyboardEvent, useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useLatest } from '@/core/use-latest'
import { useKeptFocus } from '@/ui/kept-focus'
import { usePanelFocus } from '@/workspace/panel-focus'
import { remToPx } from '@/ui/editor/editor-theme'
import type { ProjectTreeNode } from '../file-tree'
import { ancestorFolderPaths } from '@/files/project-paths'
import { FileTreeRootRow, FileTreeRow, type NewFolderField, type TreeActions } from './file-tree-rows'
import { type TreeRow, visibleRows } from './visible-rows'

interface FileTreeProps extends TreeActions {
  /** Whose files these are: each tree comes back as it was left. Another one needs a tree of its own. */
  place: string
  items: readonly ProjectTreeNode[]
  /** Fetches what an open folder holds, and answers whether that is there. */
  onFolderExpand: (path: string) => Promise<boolean>
  newFolder?: NewFolderField | null
}

/** Of the spacing, as rows draw themselves. */
const ROW_STEPS = 7
/**
 * A value such as `0.25rem` parses to 0.25. A missing one gives NaN, which falls back to 0.25 too,
 * so a row takes 7 × 0.25 = 1.75rem.
 */
const spacingRem = (): number =>
  Number.parseFloat(getComputedStyle(document.documentElement).getPropertyValue('--spacing')) || 0.25

/**
 * Hands back the same set if nothing is new, so that the state keeps its identity and the rows are
 * not worked out again.
 */
const withPaths = (known: ReadonlySet<string>, paths: readonly string[]): ReadonlySet<string> =>
  paths.every((path) => known.has(path)) ? known : new Set([...known, ...paths])

/** The key of the first row. */
const ROOT = '/'

interface LeftTree {
  open: ReadonlySet<string>
  scrollTop: number
  /**
   * The key of a row, not its index, as rows may have come or gone by the next time.
   */
  focused: string | undefined
}

/** How each tree was left. */
const leftTrees = new Map<string, LeftTree>()

/** Which folders are open. What is selected or being named opens the folders above it. */
function useOpenFolders(place: string, selectedFilePath: string | null, newFolderParent: string | undefined) {
  const [open, setOpen] = useState<ReadonlySet<string>>(() => leftTrees.get(place)?.open ?? new Set())
  const [revealed, setRevealed] = useState<{ file?: string | null; folder?: string | undefined }>({})
  // Sets state while rendering: React renders again at once, so the new selection's folders are
  // open before anything is painted. `setRevealed` must make this condition false, or it would
  // loop. As `revealed` starts empty, the first render always gets in here.
  if (revealed.file !== selectedFilePath || revealed.folder !== newFolderParent) {
    // Only a selection that has changed opens its folders. One that the user closed over the
    // selected file stays closed when merely the new folder's parent changes.
    const forFile =
      selectedFilePath && revealed.file !== selectedFilePath ? ancestorFolderPaths(selectedFilePath) : []
    // The parent itself is opened as well, because the field is drawn inside it. For the root,
    // whose path is empty, there is nothing to open.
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
        // Copied, since React would skip the render if the known set were changed in place and
        // returned.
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
  // The folders that were unloaded at the last run. It keeps a folder from being fetched again
  // each time the rows change while its answer is still awaited.
  const asked = useRef<ReadonlySet<string>>(new Set())
  useEffect(() => {
    const expand = async (path: string) => {
      // Closing a folder that could not be fetched takes it off the unloaded ones, so opening it
      // again makes a new try.
      if (!(await latestExpand()(path))) toggle(path, false)
    }
    for (const path of unloaded) if (!asked.current.has(path)) void expand(path)
    // Replaced rather than added to: a folder that has left the list is asked for anew when it
    // returns.
    asked.current = new Set(unloaded)
  }, [unloaded, latestExpand, toggle])

  const scroller = useRef<HTMLDivElement>(null)
  // The one row that the Tab key stops at; the arrow keys move it.
  const [focused, setFocused] = useState(() => leftTrees.get(place)?.focused)
  const latestState = useLatest({ open, focused })
  useLayoutEffect(() => {
    // Taken now, because the ref may already be null when the cleanup runs. A layout effect's
    // cleanup comes before the element is removed, while its `scrollTop` can still be read.
    const { current: element } = scroller
    return () => void leftTrees.set(place, { ...latestState(), scrollTop: element?.scrollTop ?? 0 })
  }, [place, latestState])
  const [rowHeight] = useState(() => remToPx(ROW_STEPS * spacingRem()))
  // oxlint-disable-next-line react/incompatible-library -- what it answers is used in this render alone
  const virtualizer = useVirtualizer({
    count: rows.length + 1,
    getScrollElement: () => scroller.current,
    initialOffset: () => leftTrees.get(place)?.scrollTop ?? 0,
    estimateSize: () => rowHeight,
    // For index 0 this looks up `rows[-1]`, which is undefined, and so yields the root's key.
    getItemKey: (index) => rows[index - 1]?.key ?? ROOT,
    overscan: 12,
  })

  // `findIndex` answers -1 for a missing row, so 0 means that the selected file is not listed.
  const selectedIndex = rows.findIndex((row) => row.kind === 'entry' && row.path === selectedFilePath) + 1
  const latestIndex = useLatest(selectedIndex)
  const isSelectedListed = selectedIndex > 0
  // Scrolls when another file is selected or when its row first appears, for instance once its
  // folder has loaded. The index is read through `latestIndex`, so rows that shift above it do not
  // pull the list back.
  useEffect(() => {
    if (selectedFilePath && isSelectedListed) virtualizer.scrollToIndex(latestIndex(), { align: 'auto' })
  }, [selectedFilePath, isSelectedListed, virtualizer, latestIndex])

  const focusedIndex = rows.findIndex(({ key }) => key === focused) + 1
  // An index of 0 can mean the root or a row that is gone; the key tells them apart.
  const isFocusedListed = focusedIndex > 0 || focused === ROOT
  // If the focused row is gone, Tab stops at the selected file, or at the root when that is not
  // listed either.
  const stop = isFocusedListed ? focusedIndex : selectedIndex
  const focusRow = (index: number) => {
    // Keeps the index within the list. With 5 rows, going down from the last asks for 6 and gets
    // 5; going up from the root asks for -1 and gets 0.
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
  // Remembers where the focused row last stood. Once it is deleted or its folder closed, the focus
  // can go to whichever row has taken that index.
  useEffect(() => {
    if (isFocusedListed) focusedAt.current = focusedIndex
  }, [isFocusedListed, focusedIndex])
  // One that is listed has only been scrolled out of sight.
  const keptFocus = useKeptFocus(() => !isFocusedListed && focusRow(focusedAt.current))

  /** A folder that was made here is listed a moment after its field has gone. */
  const made = useRef<string>(undefined)
  // Has no dependency list, because `made` is a ref and setting it causes no render. It looks
  // after each render until the new row's key turns up.
  useEffect(() => {
    const index = made.current === undefined ? 0 : rows.findIndex(({ key }) => key === made.current) + 1
    if (index === 0) return
    // Cleared before the focus moves, so that the render this causes does not take the focus
    // again.
    made.current = undefined
    // The focus is moved only if it is still within the tree; someone who has gone on elsewhere is
    // left alone.
    if (scroller.current?.contains(document.activeElement)) focusRow(index)
  })

  const press = (event: KeyboardEvent) => {
    // Keys from the naming field and from a row's button bubble up to here as well. They must keep
    // their own meaning.
    if (!(event.target instanceof HTMLElement) || event.target.role !== 'treeitem') return
    // A key pressed on a row shows that the user has moved on, so the folder just made no longer
    // claims the focus.
    made.current = undefined
    // With these, the arrows go through the pages that were visited.
    if (event.altKey || event.ctrlKey || event.metaKey) return
    const row = rows[stop - 1]
    const entry = row?.kind === 'entry' ? row : undefined
    const isFolder = entry?.node.type === 'folder'
    // Keys that are not listed give undefined and keep what the browser does with them.
    const act = {
      ArrowDown: () => focusRow(stop + 1),
      ArrowUp: () => focusRow(stop - 1),
      Home: () => focusRow(0),
      End: () => focusRow(rows.length),
      // Opens a closed folder; on an open one it steps to the next row. On a file it does nothing.
      ArrowRight: () => {
        if (entry && isFolder && !entry.isOpen) toggle(entry.path, true)
        else if (isFolder) focusRow(stop + 1)
      },
      // Closes an open folder; from any other entry it goes to the folder around it.
      ArrowLeft: () => {
        if (entry?.isOpen) toggle(entry.path, false)
        else if (entry) focusRow(parentIndex(rows, stop))
      },
      // A click made this way has a `detail` of 0, so it passes the row's check against double
      // clicks.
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
          // Undefined for index 0, which draws the root's row.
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
                <FileTreeRow
                  row={row}
                  isStop={index === stop}
                  onToggle={toggle}
                  newFolder={
                    newFolder && {
                      ...newFolder,
                      // Notes the path before passing it on, so that the effect above can find the
                      // new row by its key.
                      onSubmit: (path) => {
                        made.current = path
                        newFolder.onSubmit(path)
                      },
                    }
                  }
                  {...tree}
                />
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
  // For the rows `docs` (depth 0) and `docs/a.md` (depth 1), index 2 has depth 1. The nearest row
  // above with a smaller depth is `rows[0]`, so the answer is index 1. At depth 0 nothing is
  // found, and -1 + 1 gives 0, the root.
  const depth = rows[index - 1]?.depth ?? 0
  const above = rows.slice(0, index - 1).findLastIndex((row) => row.depth < depth)
  return above + 1
}
