/*
 * Shows a template in an editable element and offers values of earlier steps while something is
 * typed to find them. The text itself lives in the DOM under a TemplateEditor: a new value goes in
 * through load, and each edit comes back through onChange. React state holds only what floats
 * around it, namely the query at the caret, the highlighted row, the picker and the chip being
 * changed. Input, key and mouse events reread the caret, the query found there ranks the
 * suggestions, and a picked one is inserted as a chip.
 */
import { Braces } from 'lucide-react'
import { Popover as Primitive } from 'radix-ui'
import {
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  useId,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { shortcutLetter } from '@/core/shortcut-letter'
import { useLatest } from '@/core/use-latest'
import { cn } from '@/ui/cn'
import { useFieldControl } from '@/ui/field'
import { IconButton } from '@/ui/icon-button'
import { controlClass } from '@/ui/input'
import { Popover } from '@/ui/popover'
import { useFlowBuilderStore } from '../builder/flow-store'
import { splitVariableExpression } from '../variables/date-transform'
import { useTemplateVariables } from './use-variables'
import { rankVariableSuggestions } from '../variables/variable-catalog'
import { VariablePicker } from '../variables/variable-picker'
import { DateReferenceEditor } from './date-reference-editor'
import { chipOfEvent, TemplateEditor } from './template-editor'
import './template-input.css'
import { VariableSuggestions } from './variable-suggestions'

interface TemplateInputProps {
  /** The step whose settings it belongs to, and which says what may be referred to. */
  nodeId: string
  /**
   * The template as text, with its references written out. A value other than the last one
   * reported is rendered anew, which drops the caret and the undo history.
   */
  value: string
  onChange: (template: string) => void
  placeholder?: string | undefined
  multiline?: boolean
  /** Lines that a field of several lines has at least. */
  rows?: number
  compact?: boolean
  /** For one outside a field. */
  label?: string
  /** Goes on with what was begun in another field. */
  startsFocused?: boolean
}

/** A text in which values of earlier steps stand as chips. */
export function TemplateInput({
  nodeId,
  value,
  onChange,
  placeholder,
  multiline = false,
  rows = 3,
  compact = false,
  label,
  startsFocused = false,
}: TemplateInputProps) {
  const isReadOnly = useFlowBuilderStore((state) => state.readOnly)
  const listId = useId()
  const element = useRef<HTMLDivElement>(null)
  // Filled by the first layout effect, so it may be read in effects and handlers but not while
  // rendering.
  const editor = useRef<TemplateEditor>(null)
  // Undefined when nothing is being looked for; an empty string still opens the list, then
  // grouped.
  const [query, setQuery] = useState<string>()
  // The query at which Escape was pressed. After Escape at "cu" the list stays shut while the
  // query is "cu"; typing on to "cus" clears this and opens it again.
  const [dismissed, setDismissed] = useState<string>()
  const [activeRow, setActiveRow] = useState(0)
  const [isPickerOpen, setPickerOpen] = useState(false)
  // The element itself, since the popover is anchored to it. Each change replaces the element, so
  // this has to follow.
  const [chip, setChip] = useState<HTMLElement>()

  const isSearching = query !== undefined && query !== dismissed
  // While nothing shows the variables the hook answers an empty list and leaves the graph alone,
  // so that edits elsewhere in the flow don't redraw this field.
  const variables = useTemplateVariables(nodeId, isSearching || isPickerOpen || chip !== undefined)
  const suggestions = useMemo(
    () => (isSearching ? rankVariableSuggestions(variables, query) : []),
    [isSearching, variables, query],
  )
  const isListOpen = suggestions.length > 0

  const getContext = useLatest({
    isMultiline: multiline,
    isReadOnly,
    getGraph: () => useFlowBuilderStore.getState().graph,
    onEdit: onChange,
  })
  // Has to stand above the effects that load and focus: layout effects run in the order they are
  // written, and both need the editor.
  useLayoutEffect(() => {
    const made = new TemplateEditor(element.current!, getContext)
    editor.current = made
    return () => made.dispose()
  }, [getContext])
  useLayoutEffect(() => {
    // What was typed here comes back as the same value, and load answers false. When it answers
    // true all nodes have been replaced, and the chip held in state is no longer in the field.
    if (editor.current!.load(value)) setChip(undefined)
  }, [value])

  const closeList = () => setQuery(undefined)

  /** Looks whether a value is being looked for at the caret. */
  const lookForQuery = () => {
    // Comes first because it also moves the selection out of a chip, and findTrigger reads that
    // selection.
    editor.current!.saveCaret()
    const next = editor.current!.findTrigger()?.query
    if (next !== dismissed) setDismissed(undefined)
    // Releasing an arrow key leads here too. Without this return the row just chosen would jump
    // back to the first.
    if (next === query) return
    setQuery(next)
    setActiveRow(0)
  }

  const getLookForQuery = useLatest(lookForQuery)
  useLayoutEffect(() => {
    if (!startsFocused) return
    editor.current!.focus()
    // The first call gets the latest function, the second runs it, so that a query already in the
    // text opens the list at once.
    getLookForQuery()()
  }, [startsFocused, getLookForQuery])

  const insert = (path: string) => {
    // Changes made by script fire no input event, so the query has to be cleared here by hand.
    editor.current!.insertVariable(path)
    setDismissed(undefined)
    closeList()
    setPickerOpen(false)
  }

  const pressInList = (event: KeyboardEvent): boolean => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    // Wraps at both ends. With 5 suggestions, up from row 0 gives (0 - 1 + 5) % 5 = 4, and down
    // from row 4 gives 10 % 5 = 0. Without the added length the first would be -1.
    if (step) setActiveRow((activeRow + step + suggestions.length) % suggestions.length)
    else if (event.key === 'Enter' || event.key === 'Tab') insert(suggestions[activeRow]!.variable.path)
    else if (event.key === 'Escape') setDismissed(query)
    else return false
    return true
  }

  const press = (event: KeyboardEvent<HTMLElement>) => {
    // While an input method is composing, Enter and the arrows belong to it.
    if (event.nativeEvent.isComposing || isReadOnly) return
    const letter = (event.ctrlKey || event.metaKey) && shortcutLetter(event)
    const focusedChip = chipOfEvent(event)
    if (focusedChip) {
      if (event.key === 'Enter' || event.key === ' ') {
        // Puts the saved caret behind the chip, so that writing goes on there once the popover is
        // closed.
        editor.current!.leaveChip(focusedChip)
        setChip(focusedChip)
      } else if (event.key === 'Backspace' || event.key === 'Delete') editor.current!.removeChip(focusedChip)
      else return
    } else if (isListOpen && pressInList(event)) {
      // Keeps a key the list has used, such as Escape, from handlers further out.
      event.stopPropagation()
    } else if (letter === 'z' || letter === 'y') {
      // Ctrl+Z takes back; Ctrl+Shift+Z and Ctrl+Y make again.
      editor.current!.travel(event.shiftKey || letter === 'y')
    } else if (event.key !== 'Enter' || multiline) return
    // Reached by the keys handled above and by Enter in a field of one line. In a field of several
    // lines Enter has returned already, and the editor writes the break.
    event.preventDefault()
  }

  const openChip = (event: MouseEvent) => {
    const clicked = chipOfEvent(event)
    if (!clicked || isReadOnly) return
    closeList()
    editor.current!.leaveChip(clicked)
    setChip(clicked)
  }

  /** Unless something else has been pressed meanwhile. */
  const goOnWriting = () => {
    // The focus falls to the body when a popover closes and nothing else has taken it.
    if (document.activeElement === document.body) editor.current?.focus()
  }

  const leave = ({ currentTarget, relatedTarget }: FocusEvent) => {
    // Blur bubbles up from chips as well, and moving between the text and a chip isn't leaving.
    // Without a next target, contains(null) is false and the list closes.
    if (!currentTarget.contains(relatedTarget)) closeList()
  }

  // The editable element gets no children here: its nodes are the editor's, and React must not
  // render into it.
  return (
    <>
      <Primitive.Root open={isListOpen} onOpenChange={(isOpen) => !isOpen && closeList()}>
        <Primitive.Anchor asChild>
          <div
            className={cn(
              controlClass,
              'relative flex items-start focus-within:border-ring has-aria-invalid:border-danger',
              isReadOnly && 'bg-surface-sunken text-muted-foreground',
            )}
          >
            <div
              ref={element}
              // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- no text field holds chips
              role="textbox"
              tabIndex={0}
              contentEditable={isReadOnly ? 'false' : 'plaintext-only'}
              suppressContentEditableWarning
              spellCheck={false}
              aria-label={label}
              {...useFieldControl()}
              aria-multiline={multiline}
              aria-readonly={isReadOnly}
              aria-placeholder={placeholder}
              aria-autocomplete="list"
              aria-controls={isListOpen ? listId : undefined}
              aria-activedescendant={isListOpen ? `${listId}-${activeRow}` : undefined}
              onInput={lookForQuery}
              onKeyUp={({ key }) => key !== 'Escape' && lookForQuery()}
              onMouseUp={lookForQuery}
              onKeyDown={press}
              onClick={openChip}
              onBlur={leave}
              style={multiline ? { minHeight: `${rows * 1.25 + 0.75}rem` } : undefined}
              className={cn('template-field', compact && 'template-field-compact')}
            />
            {value === '' && placeholder && (
              <span
                aria-hidden
                className={cn(
                  'template-placeholder',
                  !multiline && 'truncate',
                  compact && 'template-field-compact',
                )}
              >
                {placeholder}
              </span>
            )}
            <Popover
              label="Variables"
              open={isPickerOpen}
              onOpenChange={setPickerOpen}
              align="end"
              returnFocus={goOnWriting}
              className="w-auto max-w-[calc(100vw-1rem)] overflow-hidden p-0"
              trigger={
                <IconButton
                  label="Insert variable at cursor"
                  size="sm"
                  disabled={isReadOnly}
                  className={cn('mr-0.75 border border-border', compact ? 'mt-0.5' : 'mt-0.75')}
                >
                  <Braces />
                </IconButton>
              }
            >
              <VariablePicker options={variables} onSelect={({ path }) => insert(path)} />
            </Popover>
          </div>
        </Primitive.Anchor>
        {isListOpen && (
          <VariableSuggestions
            id={listId}
            suggestions={suggestions}
            isGrouped={query === ''}
            activeRow={activeRow}
            onActivate={setActiveRow}
            onPick={insert}
          />
        )}
      </Primitive.Root>
      {chip && (
        <Popover
          label="Variable"
          open
          onOpenChange={() => setChip(undefined)}
          trigger={chip}
          sideOffset={6}
          returnFocus={goOnWriting}
          className="w-64"
        >
          <DateReferenceEditor
            expression={chip.dataset.expression!}
            kind={variables.find(({ path }) => path === pathOf(chip))?.kind}
            onChange={(expression) => setChip(editor.current!.replaceChip(chip, expression))}
            onRemove={() => {
              editor.current!.removeChip(chip)
              // The chip has left the document by now and can't anchor the popover any longer.
              setChip(undefined)
            }}
          />
        </Popover>
      )}
    </>
  )
}

/**
 * Drops the chain of transforms, so that a chip with a formatted date still finds its variable,
 * and with it the kind.
 */
const pathOf = (chip: HTMLElement): string => splitVariableExpression(chip.dataset.expression!).path
