/*
 * Draws a combobox that keeps the focus in its input while the list of people and groups is worked
 * by arrow keys, Enter or pointer. The choice itself lives with the parent: each option carries
 * its own selected flag and toggle, and the state here is only the search, the highlighted row and
 * whether the field is in use. Typing filters the options, choosing calls toggle, and the parent's
 * next render brings the changed chips and ticks. A floating list is open only while the field is
 * in use; otherwise the list is always drawn.
 */
import { Check } from 'lucide-react'
import { Popover } from 'radix-ui'
import { type KeyboardEvent, type ReactNode, useId, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { ReadState } from '@/core/query/read-state'
import { type AccessOption, filterAccessCandidates } from './access-options'
import { UserAvatar } from './avatar'
import { ChosenChip } from './chosen-chip'
import { cn } from './cn'
import { controlClass } from './input'
import { LoadedList } from './loaded-list'
import { useGrowingList } from './use-growing-list'

interface AccessFieldProps {
  /** So that a label can point to it. */
  inputId?: string
  label: string
  /** Stands before the chips of those who are chosen, and stays. */
  fixedToken?: ReactNode
  /** The read that gives the people and groups. */
  query: ReadState
  people: readonly AccessOption[]
  groups?: readonly AccessOption[]
  /** The list shows over what stands below, and only while the field is in use. */
  isFloating?: boolean
  /**
   * Focuses the input on mount. A floating list still waits for a click, typing or an arrow key,
   * because focus alone doesn't mark the field as in use.
   */
  startsFocused?: boolean
  placeholder?: string
  emptyTitle: string
  /** What helps where there is nobody, as long as nothing is searched for. */
  emptyHint?: string
}

const NONE: readonly AccessOption[] = []

/**
 * A group has no userId, so its key seeds the colour and its corners are rounded rather than
 * circular.
 */
const OptionAvatar = ({
  option,
  ...look
}: {
  option: AccessOption
  size: '2xs' | 'md'
  className?: string
}) => (
  <UserAvatar
    {...look}
    label={option.name}
    userId={option.userId ?? option.key}
    imageUrl={option.imageUrl}
    shape={option.userId ? 'circle' : 'rounded'}
  />
)

/** Chooses people and groups: a search with the chosen ones before it and the matches below. */
export function AccessField({
  inputId,
  label,
  fixedToken,
  query,
  people,
  groups = NONE,
  isFloating = false,
  startsFocused = false,
  placeholder,
  emptyTitle,
  emptyHint,
}: AccessFieldProps) {
  const listId = useId()
  const input = useRef<HTMLInputElement>(null)
  const [search, setSearch] = useState('')
  const [isInUse, setIsInUse] = useState(false)
  // Chips show people before groups, while the rows below put groups first. Chosen options stay
  // among the rows with a tick, so choosing one again takes it out.
  const tokens = [...people, ...groups].filter(({ selected }) => selected)
  const options = filterAccessCandidates(search, [...groups, ...people])
  // An index into the filtered options, not into all of them; -1 means that no row is highlighted.
  // If the options shrink below it, the active option is undefined and Enter chooses nothing.
  const [activeIndex, setActiveIndex] = useState(-1)
  // Only the first rows are drawn, and scrolling draws more. The same is done for the chips, each
  // list with its own count.
  const { drawn, drawUpTo, onScroll } = useGrowingList(options.length)
  const chips = useGrowingList(tokens.length)
  const isShown = isInUse || !isFloating
  const active = options[activeIndex]
  // The prefix keeps ids apart when two fields on a page offer the same person. Rows,
  // aria-activedescendant and the lookup in move must all use this form.
  const idOf = ({ key }: AccessOption) => `${listId}-${key}`

  useLayoutEffect(() => {
    if (startsFocused) input.current?.focus()
  }, [startsFocused])

  const choose = (option: AccessOption) => {
    if (option.disabled) return
    option.toggle()
    // Without a search the rows stay as they are, so the highlight is kept and the arrows go on
    // from there. Clearing a search brings back other rows, where the old index would point to
    // somebody else.
    if (!search) return
    setSearch('')
    setActiveIndex(-1)
  }
  const move = (step: 1 | -1) => {
    setIsInUse(true)
    const { length } = options
    if (length === 0) return
    // With five rows and none highlighted, down gives (-1 + 1 + 5) % 5 = 0, the first. Up starts
    // from 0 instead of -1, giving (0 - 1 + 5) % 5 = 4, the last; from -1 it would land on 3. The
    // same sum wraps around at both ends.
    const from = activeIndex < 0 && step < 0 ? 0 : activeIndex
    const next = (from + step + length) % length
    // The target row may lie beyond those drawn so far, or the list may only now be opening.
    // Rendering at once puts the row in the document before it is looked up for scrolling.
    flushSync(() => {
      setActiveIndex(next)
      drawUpTo(next)
    })
    document.getElementById(idOf(options[next]!))?.scrollIntoView({ block: 'nearest' })
  }
  const press = (event: KeyboardEvent<HTMLInputElement>) => {
    // While an input method is composing text, Enter and the arrows belong to it and must not
    // choose or move.
    if (event.nativeEvent.isComposing) return
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      event.preventDefault()
      move(event.key === 'ArrowDown' ? 1 : -1)
    } else if (event.key === 'Enter') {
      // Cancelled even with no row highlighted, so that Enter here never submits a surrounding
      // form.
      event.preventDefault()
      if (isShown && active) choose(active)
    } else if (event.key === 'Backspace' && search === '') tokens.at(-1)?.toggle()
  }

  const list = isShown && (
    <div
      id={listId}
      // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- a select holds no pictures
      role="listbox"
      tabIndex={-1}
      aria-multiselectable
      aria-label="People and groups"
      onMouseDown={(event) => event.preventDefault()}
      onScroll={onScroll}
      className={cn(
        'overflow-y-auto',
        // Narrow, so that it covers no buttons at the end of a dialog while several are chosen.
        isFloating
          ? 'floating max-h-[min(15rem,var(--radix-popover-content-available-height))] w-64 max-w-(--radix-popover-trigger-width) rounded-lg bg-surface-raised p-1 shadow-overlay outline-none'
          : 'h-64 max-h-[40dvh]',
      )}
    >
      <LoadedList
        inline
        query={query}
        name="people"
        items={options}
        empty={
          <div className="px-3 py-8 text-center">
            <p className="font-medium">{emptyTitle}</p>
            {emptyHint && (
              <p className="mt-0.5 text-sm text-muted-foreground">
                {search.trim() ? 'Try a different name or email.' : emptyHint}
              </p>
            )}
          </div>
        }
      />
      {options.slice(0, drawn).map((option, index) => (
        <div
          key={option.key}
          id={idOf(option)}
          // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- an option element holds no pictures
          role="option"
          tabIndex={-1}
          aria-selected={option.selected}
          aria-disabled={option.disabled || undefined}
          title={option.description}
          onPointerMove={() => setActiveIndex(index)}
          onClick={() => choose(option)}
          onKeyDown={undefined}
          className={cn(
            'flex items-center gap-2.5 rounded-md px-2 py-1.5',
            option.disabled && 'opacity-50',
            index === activeIndex && !option.disabled && 'bg-hover',
          )}
        >
          <OptionAvatar option={option} size="md" className="size-7" />
          <span className="min-w-0 flex-1">
            <span className="block truncate">{option.name}</span>
            <span className="block truncate text-sm text-muted-foreground">{option.note ?? option.meta}</span>
          </span>
          {option.selected && <Check className="text-primary" />}
        </div>
      ))}
    </div>
  )

  return (
    <div
      className="flex flex-col gap-2"
      onBlur={({ currentTarget, relatedTarget }) => {
        // Focus that moves within the field, such as to a chip's button, leaves it in use. When
        // focus goes nowhere, relatedTarget is null, contains gives false and a floating list
        // closes.
        if (!currentTarget.contains(relatedTarget)) setIsInUse(false)
      }}
    >
      <Popover.Root open={isFloating && isInUse} onOpenChange={setIsInUse}>
        <Popover.Anchor asChild>
          {/* oxlint-disable-next-line jsx-a11y/no-static-element-interactions, jsx-a11y/click-events-have-key-events -- the input in it takes the keys */}
          <div
            onClick={() => {
              input.current?.focus()
              setIsInUse(true)
            }}
            onScroll={chips.onScroll}
            className={cn(
              controlClass,
              'flex max-h-28 min-h-8 cursor-text flex-wrap items-center gap-1 overflow-y-auto p-1',
              'focus-within:border-ring',
            )}
          >
            {fixedToken}
            {tokens.slice(0, chips.drawn).map((token) => (
              <ChosenChip
                key={token.key}
                lead={<OptionAvatar option={token} size="2xs" />}
                name={token.name}
                onRemove={() => {
                  // The chip goes away together with the button that was pressed, so the focus is
                  // handed to the input rather than lost.
                  token.toggle()
                  input.current?.focus()
                }}
              />
            ))}
            <input
              ref={input}
              id={inputId}
              role="combobox"
              aria-label={label}
              aria-expanded={isShown}
              aria-controls={listId}
              aria-autocomplete="list"
              aria-activedescendant={isShown && active ? idOf(active) : undefined}
              autoComplete="off"
              value={search}
              placeholder={tokens.length === 0 ? placeholder : undefined}
              onChange={({ target }) => {
                setSearch(target.value)
                setIsInUse(true)
                // A search highlights its first match, so that Enter takes it at once. A blank one
                // highlights nothing, and Enter then changes nothing.
                setActiveIndex(target.value.trim() ? 0 : -1)
              }}
              onKeyDown={press}
              className="h-6 min-w-24 flex-1 bg-transparent px-1.5 outline-none"
            />
          </div>
        </Popover.Anchor>
        {list && isFloating ? (
          <Popover.Content
            asChild
            align="start"
            sideOffset={4}
            collisionPadding={8}
            // The focus stays in the input, and the list closes with it.
            onOpenAutoFocus={(event) => event.preventDefault()}
            onCloseAutoFocus={(event) => event.preventDefault()}
            onInteractOutside={(event) => event.preventDefault()}
          >
            {list}
          </Popover.Content>
        ) : (
          list
        )}
      </Popover.Root>
    </div>
  )
}
