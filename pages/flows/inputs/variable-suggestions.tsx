/*
 * Draws the popup list of variables offered below a text field while the keyboard focus stays in
 * that field. It keeps no state of its own: the parent passes the suggestions and the index of the
 * active row, and hears through onActivate and onPick what the pointer does. VariableSuggestions
 * gives each row its id and works out where a group begins, SuggestionRow draws the row with its
 * heading, and MatchHighlight marks the matched part of the label. The content takes its width
 * from the trigger of the popover around it.
 */
import { Popover as Primitive } from 'radix-ui'
import { useLayoutEffect, useRef } from 'react'
import { cn } from '@/ui/cn'
import type { VariableSuggestion } from '../variables/variable-catalog'
import { VariableSourceIcon, variableSourceStyle } from '../variables/variable-source'

interface VariableSuggestionsProps {
  /**
   * Also the stem of the row ids: with the id "v" the third row is "v-2". A field can use these to
   * name its active row to assistive technology.
   */
  id: string
  /**
   * Suggestions of one group must stand next to each other. A row counts as the first of its group
   * when the row before has another group, so the order A, A, B, A would give A two headings.
   * Paths must be unique, since they are the React keys.
   */
  suggestions: readonly VariableSuggestion[]
  /** Nothing has been typed yet: what there is stands below its source. */
  isGrouped: boolean
  /**
   * An index from 0; one outside the list leaves every row unmarked.
   */
  activeRow: number
  onActivate: (row: number) => void
  onPick: (path: string) => void
}

/** The list below a field whose caret stays in the text. To be shown in a popover. */
export function VariableSuggestions({
  id,
  suggestions,
  isGrouped,
  activeRow,
  onActivate,
  onPick,
}: VariableSuggestionsProps) {
  // Three handlers keep the focus in the field: the two auto-focus ones stop the popover from
  // moving it on opening and closing, and the one for mouse down stops a press in the list from
  // taking it. The click that picks a row still fires.
  return (
    <Primitive.Portal>
      <Primitive.Content
        align="start"
        sideOffset={4}
        collisionPadding={8}
        onOpenAutoFocus={(event) => event.preventDefault()}
        onCloseAutoFocus={(event) => event.preventDefault()}
        // The field has this key for itself.
        onEscapeKeyDown={(event) => event.preventDefault()}
        className="floating w-(--radix-popover-trigger-width) max-w-104 min-w-72 overflow-hidden rounded-lg bg-popover text-popover-foreground shadow-overlay outline-none"
      >
        <div
          id={id}
          // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- a select holds no icons
          role="listbox"
          aria-label="Variables"
          tabIndex={-1}
          onMouseDown={(event) => event.preventDefault()}
          className="max-h-72 scroll-py-8 overflow-y-auto p-1"
        >
          {suggestions.map((suggestion, row) => (
            <SuggestionRow
              key={suggestion.variable.path}
              id={`${id}-${row}`}
              suggestion={suggestion}
              isGrouped={isGrouped}
              isFirst={suggestion.variable.group !== suggestions[row - 1]?.variable.group}
              isActive={row === activeRow}
              onActivate={() => onActivate(row)}
              onPick={() => onPick(suggestion.variable.path)}
            />
          ))}
        </div>
      </Primitive.Content>
    </Primitive.Portal>
  )
}

interface SuggestionRowProps {
  id: string
  suggestion: VariableSuggestion
  isGrouped: boolean
  /** Of its source. */
  isFirst: boolean
  isActive: boolean
  /**
   * Runs on each pointer move over the row, so also when the row is active already.
   */
  onActivate: () => void
  onPick: () => void
}

function SuggestionRow({
  id,
  suggestion: { variable, match },
  isGrouped,
  isFirst,
  isActive,
  onActivate,
  onPick,
}: SuggestionRowProps) {
  const row = useRef<HTMLDivElement>(null)
  // Keeps the active row in view when the keyboard moves it, before the browser paints. With
  // "nearest" a row that is fully visible causes no scrolling, and the scroll padding of the list
  // leaves space for the sticky heading.
  useLayoutEffect(() => {
    if (isActive) row.current!.scrollIntoView({ block: 'nearest' })
  }, [isActive])
  const { label, group, kind } = variable
  const { label: sourceLabel } = variableSourceStyle(variable)
  return (
    <>
      {isGrouped && isFirst && (
        <div
          aria-hidden
          className="sticky -top-1 z-1 flex items-center gap-2 bg-popover px-2 py-1.5 text-xs text-muted-foreground"
        >
          <VariableSourceIcon {...variable} />
          <span className="truncate font-medium text-foreground">{group}</span>
          {sourceLabel !== group && <span className="shrink-0">{sourceLabel}</span>}
        </div>
      )}
      <div
        ref={row}
        id={id}
        // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- an option element holds no icons
        role="option"
        tabIndex={-1}
        aria-selected={isActive}
        onPointerMove={onActivate}
        onClick={onPick}
        onKeyDown={undefined}
        className={cn(
          'flex min-h-7 items-center gap-2 rounded-md px-2 py-1 text-sm select-none',
          isActive && 'bg-selected',
        )}
      >
        <VariableSourceIcon {...variable} />
        <span className="min-w-0 flex-1 truncate">
          {!isGrouped && <span className="text-muted-foreground">{group} › </span>}
          <MatchHighlight text={label} match={match} />
        </span>
        {kind && <span className="shrink-0 text-2xs text-muted-foreground uppercase">{kind}</span>}
      </div>
    </>
  )
}

/** Shows where a text holds what was looked for. */
function MatchHighlight({ text, match }: { text: string; match: VariableSuggestion['match'] }) {
  if (!match) return text
  // The end is exclusive: [2, 5] splits "customer" into "cu", "sto" and "mer".
  const [start, end] = match
  return (
    <>
      {text.slice(0, start)}
      <span className="font-semibold text-primary">{text.slice(start, end)}</span>
      {text.slice(end)}
    </>
  )
}
