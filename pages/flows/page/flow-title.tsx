/*
 * Shows the way back to the flows, the flow's name, and a badge for how it stands with saving and
 * running. The name lives in the builder store alone: the field writes each keystroke there, and
 * both field and heading read it back, so there is no draft to commit or drop when editing ends.
 * FlowTitle itself holds only whether the field is open.
 */
import { Check, Pencil, Workflow } from 'lucide-react'
import { useLayoutEffect, useRef, useState } from 'react'
import { Link } from 'react-router'
import { ROUTES } from '@/core/paths'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { headerTitleClass } from '@/ui/text-styles'
import { useFlowBuilderStore } from '../builder/flow-store'

function FlowNameField({ onDone }: { onDone: () => void }) {
  const name = useFlowBuilderStore((state) => state.displayName)
  const rename = useFlowBuilderStore((state) => state.setDisplayName)
  const field = useRef<HTMLInputElement>(null)
  // The last text typed here. It is undefined until the first keystroke, so the name that the
  // field opens with differs from it and gets selected.
  const typed = useRef<string>(undefined)
  // A name that comes from elsewhere is there to be typed over, as the first one was.
  useLayoutEffect(() => {
    // After typing 'D' both are 'D' and the caret stays where it is. Selecting then would make the
    // next letter replace the one before.
    if (name !== typed.current) field.current!.select()
  }, [name])
  return (
    <>
      <input
        // oxlint-disable-next-line jsx-a11y/no-autofocus -- it takes the place of the button that was pressed
        autoFocus
        ref={field}
        aria-label="Flow name"
        placeholder="Untitled flow"
        value={name}
        onChange={({ target }) => {
          // Noted before the store changes, so that the effect after the rename finds both alike.
          typed.current = target.value
          rename(target.value)
        }}
        onBlur={onDone}
        onKeyDown={({ key, nativeEvent }) => {
          // Both keys merely close the field: the name is in the store already, and Escape doesn't
          // bring the old one back. While an input method is composing, the keys belong to it.
          if ((key === 'Enter' || key === 'Escape') && !nativeEvent.isComposing) onDone()
        }}
        className={cn(
          'h-7 max-w-80 min-w-24 flex-1 rounded-md border border-border-control bg-surface-main px-2',
          headerTitleClass,
        )}
      />
      <IconButton
        label="Done editing name"
        tooltip="Done"
        onMouseDown={(event) => event.preventDefault()}
        onClick={onDone}
      >
        <Check />
      </IconButton>
    </>
  )
}

/** Where the flow belongs, and what it is called. */
export function FlowTitle() {
  const name = useFlowBuilderStore((state) => state.displayName)
  // A name that is given while an agent works would be neither saved nor kept.
  const isReadOnly = useFlowBuilderStore((state) => state.readOnly)
  const [isRenaming, setRenaming] = useState(false)
  // Set while rendering, so React renders again before the field is seen under the lock. Merely
  // hiding the field would let it come back when the lock ends.
  if (isRenaming && isReadOnly) setRenaming(false)
  return (
    <>
      <Link
        to={ROUTES.FLOWS}
        className="flex shrink-0 items-center gap-1.5 rounded-md text-muted-foreground hover:text-foreground @max-sm:hidden"
      >
        <Workflow />
        <span className="@max-lg:sr-only">Flows</span>
      </Link>
      <span aria-hidden className="text-faint-foreground @max-sm:hidden">
        /
      </span>
      {isRenaming ? (
        <FlowNameField onDone={() => setRenaming(false)} />
      ) : (
        <>
          <h1 title={name} className={cn('min-w-0 truncate', headerTitleClass)}>
            {name.trim() || 'Untitled flow'}
          </h1>
          <IconButton
            label="Rename flow"
            disabled={isReadOnly}
            onClick={() => setRenaming(true)}
            // Where there is no room for all, the name stays beside the switch that turns it on.
            className="@max-3xs:[&:has(~_*_[role=switch])]:hidden"
          >
            <Pencil />
          </IconButton>
        </>
      )}
    </>
  )
}

/**
 * The keys are also the words that the badge shows, and the selector below may return nothing
 * else.
 */
const STATES = {
  Unsaved: 'bg-warning',
  Running: 'bg-primary',
  Failed: 'bg-danger',
  Saved: 'bg-success',
}

/**
 * The first match wins: with unsaved changes a failed run still reads 'Unsaved'. No run at all, or
 * one with another status, counts as 'Saved'.
 */
export function FlowSaveStateBadge() {
  const state = useFlowBuilderStore(({ hasDraftChanges, lastRunResult }): keyof typeof STATES => {
    if (hasDraftChanges) return 'Unsaved'
    if (lastRunResult?.status === 'RUNNING') return 'Running'
    return lastRunResult?.status === 'FAILED' ? 'Failed' : 'Saved'
  })
  return (
    <output title={state} className="flex shrink-0 items-center gap-1.5 text-xs text-muted-foreground">
      <span aria-hidden className={cn('size-1.5 rounded-full', STATES[state])} />
      <span className="@max-md:sr-only">{state}</span>
    </output>
  )
}
