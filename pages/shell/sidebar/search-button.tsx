/*
 * A button with two roles: a click opens the search, and a browser tab dropped on it is handed to
 * the composer. The drag handlers share one flag, which switches colours and text while a suitable
 * tab hovers. Drags that carry no browser tab are left alone.
 */
import { Search } from 'lucide-react'
import { type DragEvent, useState } from 'react'
import { pushBrowserTabToComposer } from '@/chat/composer/waiting-browser-tabs'
import { hasBrowserTabDrag, readBrowserTabDrag } from '@/core/markup/browser-tabs'
import { cn } from '@/ui/cn'
import { Kbd } from '@/ui/kbd'
import { Tooltip } from '@/ui/tooltip'
import { SEARCH_SHORTCUT_LABEL } from '@/workspace/layout-constants'
import { useOrgName } from '../org-name'

/** Opens the search. A tab of the in-app browser that is dropped on it goes into the next message. */
export function SidebarSearchButton({ onOpen }: { onOpen: () => void }) {
  const [isDropTarget, setDropTarget] = useState(false)

  const dragOver = (event: DragEvent) => {
    if (!hasBrowserTabDrag(event.dataTransfer)) return
    // Browsers refuse drops by default; without this call on dragover the drop event would never
    // fire.
    event.preventDefault()
    event.dataTransfer.dropEffect = 'copy'
    setDropTarget(true)
  }
  const dragLeave = ({ currentTarget, relatedTarget }: DragEvent) => {
    // A dragleave also fires when the pointer moves onto the icon or text inside the button. Then
    // relatedTarget lies within it and the highlight stays; if it is null, contains gives false
    // and the highlight goes.
    if (!currentTarget.contains(relatedTarget as Node | null)) setDropTarget(false)
  }
  const drop = (event: DragEvent) => {
    if (!hasBrowserTabDrag(event.dataTransfer)) return
    event.preventDefault()
    // No dragleave follows a drop, so the highlight has to be cleared here.
    setDropTarget(false)
    const tab = readBrowserTabDrag(event.dataTransfer)
    // The drag may announce a tab that can't be read after all; then nothing is added to the
    // message.
    if (tab) pushBrowserTabToComposer(tab)
  }

  const text = `Search ${useOrgName()}`
  return (
    <Tooltip
      label={`${text} (${SEARCH_SHORTCUT_LABEL}) · Drop a browser tab here to ask Orvel about the page`}
    >
      <button
        type="button"
        onClick={onOpen}
        onDragOver={dragOver}
        onDragLeave={dragLeave}
        onDrop={drop}
        className={cn(
          'm-2 mb-1 flex h-8 shrink-0 items-center gap-2 rounded-lg border px-2 text-left text-muted-foreground transition-colors',
          isDropTarget
            ? 'border-primary bg-primary-soft text-primary'
            : 'bg-surface-main hover:border-border-strong hover:text-foreground',
        )}
      >
        <Search />
        <span className="min-w-0 flex-1 truncate">
          {isDropTarget ? 'Drop tab to ask Orvel about this page…' : text}
        </span>
        {!isDropTarget && (
          <span className="max-md:hidden">
            <Kbd>{SEARCH_SHORTCUT_LABEL}</Kbd>
          </span>
        )}
      </button>
    </Tooltip>
  )
}
