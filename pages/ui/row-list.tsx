import {
  type ComponentProps,
  createContext,
  type FocusEvent,
  type KeyboardEvent,
  useContext,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'

const IsInRowList = createContext(false)

/** For each button of a row: in a `RowList` the Tab key passes it by. */
export const useRowButton = (): { tabIndex?: -1 } => (useContext(IsInRowList) ? { tabIndex: -1 } : {})

/** Marks an element whose buttons are one row of a `RowList`. */
export const rowMark = { 'data-list-row': '' }

/** For a search above its results: the arrow down leads to the first row of them. */
export function enterFirstRow(event: KeyboardEvent<HTMLElement>, results: Element | null | undefined): void {
  const first = results?.querySelector<HTMLElement>('[data-list-row] button')
  // An input method has the key for its own list of words.
  if (event.key !== 'ArrowDown' || event.nativeEvent.isComposing || !first) return
  event.preventDefault()
  first.focus()
}

const STEPS: Readonly<Record<string, (at: number, last: number) => number>> = {
  ArrowUp: (at) => at - 1,
  ArrowDown: (at) => at + 1,
  Home: () => 0,
  End: (_, last) => last,
}

/** One stop of the Tab key for all rows: arrows up and down go from row to row, left and right through a row's buttons. */
export function RowList({ children, ...props }: ComponentProps<'div'>) {
  const list = useRef<HTMLDivElement>(null)
  const lastFocus = useRef<{ element: Element; row: number }>(undefined)
  const [isLeftBackwards, setLeftBackwards] = useState(false)

  const findRows = () => [...list.current!.querySelectorAll('[data-list-row]')]
  const buttonsOf = (row?: Element) => [...(row?.querySelectorAll('button') ?? [])]

  // A row that goes away with the focus leaves it to its neighbour.
  useLayoutEffect(() => {
    const last = lastFocus.current
    if (!last || last.element.isConnected || document.activeElement !== document.body) return
    lastFocus.current = undefined
    buttonsOf(
      findRows()
        .slice(0, last.row + 1)
        .at(-1),
    )[0]?.focus()
  })

  const enter = ({ target }: FocusEvent) => {
    const rows = findRows()
    const row = rows.findIndex((row) => row.contains(target))
    // A row's menu, which stands elsewhere in the document, gives the focus back.
    if (row >= 0) lastFocus.current = { element: target, row }
    else if (target === list.current && target.matches(':focus-visible')) {
      const current = rows.find((row) => row.querySelector('[aria-current]'))
      buttonsOf(current ?? rows[lastFocus.current?.row ?? 0] ?? rows[0])[0]?.focus()
    }
  }

  const leave = ({ target, relatedTarget }: FocusEvent) => {
    setLeftBackwards(false)
    const isGivenUp = relatedTarget === null && document.hasFocus() && !target.matches(':disabled')
    if (isGivenUp) lastFocus.current = undefined
  }

  const press = (event: KeyboardEvent) => {
    const { target, key, defaultPrevented, altKey, ctrlKey, metaKey, shiftKey } = event
    if (key === 'Tab') setLeftBackwards(shiftKey)
    const rows = findRows()
    const at = rows.findIndex((row) => target instanceof HTMLButtonElement && row.contains(target))
    const isOnList = target === list.current
    if ((at < 0 && !isOnList) || defaultPrevented || altKey || ctrlKey || metaKey) return
    const buttons = buttonsOf(rows[at])
    const side = { ArrowLeft: -1, ArrowRight: 1 }[key]
    // A toolbar is one row, whose end is its last button.
    const place = props.role === 'toolbar' && key === 'End' ? -1 : 0
    const next = side
      ? buttons[buttons.indexOf(target as HTMLButtonElement) + side]
      : STEPS[key] && buttonsOf(rows[STEPS[key](at, rows.length - 1)]).at(place)
    if (!next) return
    event.preventDefault()
    next.focus()
  }

  return (
    <IsInRowList value>
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- the buttons in it take the keys */}
      <div
        // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- a fieldset has a layout of its own
        role="group"
        {...props}
        ref={list}
        // Otherwise the way back out of the rows would lead into them again.
        tabIndex={isLeftBackwards ? -1 : 0}
        onFocus={enter}
        onBlur={leave}
        onKeyDown={press}
      >
        {children}
      </div>
    </IsInRowList>
  )
}
