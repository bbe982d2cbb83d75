/*
 * Draws the files of a skill as a tree whose folders can be folded. The outer component keeps the
 * set of collapsed folders for the whole tree, and a folder's row renders itself again for its
 * children, one level deeper, with the same set and handlers. Selection, unsaved marks and
 * deletion belong to the caller: the rows are told about them by path and report clicks by path.
 */
import { ChevronRight, FileText, Folder, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { cn } from '@/ui/cn'
import { DrawnImage } from '@/ui/drawn-image'
import { IconButton } from '@/ui/icon-button'
import { ROOT_FILE, type SkillFileNode } from './skill-files'

interface SkillFileTreeProps {
  nodes: readonly SkillFileNode[]
  selectedPath: string | undefined
  onSelect: (path: string) => void
  /** Of the files that aren't saved as they are here. */
  dirtyPaths: readonly string[]
  /**
   * Only reports the wish; the root file has no such button.
   */
  onDelete: (path: string) => void
}

export function SkillFileTree({ nodes, ...props }: SkillFileTreeProps) {
  // Holds the closed folders and not the open ones, so a folder that turns up later starts open. A
  // path stays in the set when its parent is closed, so inner folders come back as they were.
  const [collapsed, setCollapsed] = useState<ReadonlySet<string>>(new Set())
  const toggle = (path: string) => {
    // A copy, because React skips the update when it is given the same set again.
    const next = new Set(collapsed)
    // `delete` tells whether the path was there: if so the folder is now open, if not it is added
    // and closes.
    if (!next.delete(path)) next.add(path)
    setCollapsed(next)
  }
  // Keys carry the type, since a folder and a file can share a path: the files 'a' and 'a/b' give
  // a file 'a' and a folder 'a'.
  return (
    <ul>
      {nodes.map((node) => (
        <SkillFileTreeRow
          key={`${node.type} ${node.path}`}
          {...props}
          node={node}
          depth={0}
          collapsed={collapsed}
          onToggle={toggle}
        />
      ))}
    </ul>
  )
}

interface RowProps extends Omit<SkillFileTreeProps, 'nodes'> {
  node: SkillFileNode
  depth: number
  collapsed: ReadonlySet<string>
  onToggle: (path: string) => void
}

const rowClass =
  'flex h-7 min-w-0 flex-1 items-center gap-1.5 rounded-md pr-1.5 text-left font-mono text-sm hover:bg-hover'

function SkillFileTreeRow({ node, depth, collapsed, onToggle, ...props }: RowProps) {
  // `props` stays whole, so that a folder can pass it on to its children unchanged.
  const { selectedPath, onSelect, dirtyPaths, onDelete } = props
  const { type, name, path } = node
  // In pixels: 8 at the top level and 12 more for each folder, so 32 at depth 2.
  const style = { paddingLeft: depth * 12 + 8 }
  if (type === 'dir') {
    const isOpen = !collapsed.has(path)
    return (
      <li>
        <button
          type="button"
          aria-expanded={isOpen}
          style={style}
          className={cn(rowClass, 'w-full')}
          onClick={() => onToggle(path)}
        >
          <ChevronRight className={cn('text-muted-foreground transition-transform', isOpen && 'rotate-90')} />
          <Folder className="text-muted-foreground" />
          <span className="truncate">{name}</span>
        </button>
        {isOpen && (
          <ul>
            {node.children.map((child) => (
              <SkillFileTreeRow
                key={`${child.type} ${child.path}`}
                {...props}
                node={child}
                depth={depth + 1}
                collapsed={collapsed}
                onToggle={onToggle}
              />
            ))}
          </ul>
        )}
      </li>
    )
  }
  // Compares whole paths, as files in different folders can have the same name.
  const isSelected = path === selectedPath
  return (
    <li className="group flex items-center">
      <button
        type="button"
        aria-current={isSelected || undefined}
        style={style}
        className={cn(rowClass, isSelected && 'bg-selected')}
        onClick={() => onSelect(path)}
      >
        <FileText className="text-muted-foreground" />
        <span className="truncate">{name}</span>
        {dirtyPaths.includes(path) && (
          <DrawnImage
            label="Unsaved changes"
            title="Unsaved changes"
            className="ml-auto size-1.5 shrink-0 rounded-full bg-primary"
          />
        )}
      </button>
      {path !== ROOT_FILE && (
        <IconButton
          size="sm"
          label={`Delete ${path}`}
          className="opacity-0 group-hover:opacity-100 focus-visible:opacity-100"
          onClick={() => onDelete(path)}
        >
          <Trash2 />
        </IconButton>
      )}
    </li>
  )
}
