/*
 * Wraps a step's card in a context menu whose items follow from the step's kind, its outgoing
 * edges and the store's clipboard. The wrapping div notes where the pointer was, and the items
 * hand that place to the pickers they open. Items that send the keyboard elsewhere only leave a
 * callback in a ref; the menu runs it on closing, at the moment it would otherwise settle the
 * focus itself. While the store is read-only, the card is returned without any menu.
 */
import { ClipboardPaste, Copy, Plus, Replace, Settings2, Trash2 } from 'lucide-react'
import { type ReactElement, type RefObject, useRef } from 'react'
import { ContextMenu, MenuItem, MenuSeparator } from '@/ui/menu'
import { useFlowBuilderStore } from '../builder/flow-store'
import { edgesFrom, findNode } from '../graph/read-graph'
import { isBranchingNodeType, isTrigger as isTriggerStep } from '../steps/step-kinds'
import { deleteStep, focusStep } from './canvas-keys'

interface NodeMenuProps {
  nodeId: string
  /** Steps are added behind it elsewhere. */
  suppressAppend?: boolean | undefined
}

/** Made when it opens: the items follow from the flow of that moment. */
function NodeMenuItems({
  nodeId,
  suppressAppend,
  at,
  onGoOn,
}: NodeMenuProps & {
  /**
   * A ref, because it is read when an item is chosen: a new place needs no new render of the
   * items.
   */
  at: RefObject<{ x: number; y: number }>
  /** Where the keyboard goes when the menu has closed, in place of the card. */
  onGoOn: (goOn: () => void) => void
}) {
  const { graph, clipboard, ...store } = useFlowBuilderStore()
  // A step that is no longer in the graph gets an empty type, so the items can still render.
  const { type = '' } = findNode(graph, nodeId) ?? {}
  const isTrigger = isTriggerStep({ type })
  const isBranching = isBranchingNodeType(type)
  // One outgoing edge is enough to hide "Add step after"; "Paste after" doesn't depend on it.
  const isLast = edgesFrom(graph, nodeId).length === 0
  return (
    <>
      <MenuItem icon={<Settings2 />} onSelect={() => onGoOn(() => store.openSettings(nodeId))}>
        Open settings
      </MenuItem>
      {!isBranching && isLast && !suppressAppend && (
        <MenuItem icon={<Plus />} onSelect={() => store.openPickerAppend(nodeId, at.current.x, at.current.y)}>
          Add step after
        </MenuItem>
      )}
      <MenuSeparator />
      {!isTrigger && (
        <MenuItem icon={<Copy />} onSelect={() => store.copyNode(nodeId)}>
          Copy
        </MenuItem>
      )}
      {clipboard && !isBranching && (
        <MenuItem
          icon={<ClipboardPaste />}
          onSelect={() => {
            // When nothing was pasted, no callback is left and the focus goes where the menu puts
            // it.
            const pasted = store.pasteAfter(nodeId)
            if (pasted) onGoOn(() => focusStep(pasted))
          }}
        >
          Paste after
        </MenuItem>
      )}
      {isTrigger ? (
        <MenuItem icon={<Replace />} onSelect={store.openTriggerPicker}>
          Replace trigger
        </MenuItem>
      ) : (
        <>
          <MenuItem
            icon={<Replace />}
            onSelect={() => store.openPickerReplace(nodeId, at.current.x, at.current.y)}
          >
            Replace
          </MenuItem>
          <MenuSeparator />
          <MenuItem danger icon={<Trash2 />} onSelect={() => deleteStep(nodeId)}>
            Delete
          </MenuItem>
        </>
      )}
    </>
  )
}

/** What can be done with a step; nothing while the flow can't be edited. */
export function NodeContextMenu({ children, ...step }: NodeMenuProps & { children: ReactElement }) {
  const readOnly = useFlowBuilderStore((state) => state.readOnly)
  const at = useRef({ x: 0, y: 0 })
  const goOn = useRef<() => void>(undefined)
  // This return stands behind the hooks, since their number must stay the same when readOnly
  // changes.
  if (readOnly) return children
  return (
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions -- notes where the menu of the card opens
    <div
      className="contents"
      onContextMenuCapture={({ clientX, clientY }) => {
        at.current = { x: clientX, y: clientY }
      }}
    >
      <ContextMenu
        items={<NodeMenuItems {...step} at={at} onGoOn={(next) => (goOn.current = next)} />}
        onCloseAutoFocus={(event) => {
          // Without a callback, the menu's own handling of the focus stands.
          if (!goOn.current) return
          event.preventDefault()
          goOn.current()
          // Cleared after use, or the next closing would run the same callback again.
          goOn.current = undefined
        }}
        onOpenChange={(isOpen) => {
          if (isOpen) useFlowBuilderStore.getState().selectNode(step.nodeId)
        }}
      >
        {children}
      </ContextMenu>
    </div>
  )
}
