/*
 * Shows variables grouped by source and hands the one picked to onSelect. The options are grouped,
 * then narrowed by the search text, and one of the remaining groups is chosen, whose fields fill
 * the right side. A click on a field picks it, and so does Enter in the search box, which takes
 * the first field of the chosen source. The search text and the chosen key are the only state that
 * VariablePicker keeps; the rest is derived from them on each render.
 */
import { countText } from '@/core/count-text'
import { useMemo, useRef, useState } from 'react'
import { Badge } from '@/ui/badge'
import { ListRow } from '@/ui/list-row'
import { enterFirstRow, RowList } from '@/ui/row-list'
import { SearchInput } from '@/ui/search-input'
import { useGrowingList } from '@/ui/use-growing-list'
import { type FlowVariable, groupVariables, type VariableGroup } from './variable-catalog'
import { VariableSourceIcon, variableSourceStyle } from './variable-source'

interface ChoiceProps {
  /** Whether it goes into a template or into a script. */
  mode?: 'template' | 'code'
  /**
   * Gets the whole variable in either mode, so the caller decides between path and codePath.
   */
  onSelect: (variable: FlowVariable) => void
}

interface VariablePickerProps extends ChoiceProps {
  options: readonly FlowVariable[]
}

/**
 * Expects the query in lower case already. A missing text, such as the codePath of a utility,
 * never fits.
 */
const holds = (query: string) => (text: string | undefined) => text?.toLowerCase().includes(query) ?? false

/** A source whose name fits stays whole; of any other, the fields that fit. */
function filterGroups(groups: VariableGroup[], query: string): VariableGroup[] {
  // Returns the same array, so an empty search costs nothing.
  if (!query) return groups
  const fits = holds(query)
  return groups.flatMap((group) => {
    // For "util", the title "Utilities" fits and all its fields stay; for "uuid" it doesn't, and
    // just the fields containing it remain.
    if (fits(group.title)) return group
    const options = group.options.filter(({ label, path, displayLabel, codePath }) =>
      [label, path, displayLabel, codePath].some(fits),
    )
    // Groups left without fields are dropped, so a shown group always has a first option. The copy
    // keeps the remembered group whole for the next search.
    return options.length > 0 ? { ...group, options } : []
  })
}

/** All values that a step may read: their sources at the left, the fields of one at the right. */
export function VariablePicker({ options, ...choice }: VariablePickerProps) {
  const [search, setSearch] = useState('')
  // Kept even while the search hides that source, so the choice returns once the search is
  // cleared.
  const [chosenKey, setChosenKey] = useState<string>()
  const query = search.trim().toLowerCase()
  // Two steps, so that typing filters again without grouping again. The grouping is redone when
  // options is a new array.
  const groups = useMemo(() => groupVariables(options), [options])
  const shown = useMemo(() => filterGroups(groups, query), [groups, query])
  const results = useRef<HTMLDivElement>(null)
  // Falls back to the first source shown when nothing was chosen or the choice is filtered out;
  // undefined only if no source is left.
  const chosen = shown.find(({ key }) => key === chosenKey) ?? shown[0]
  return (
    <div className="flex h-88 w-md max-w-full flex-col">
      <SearchInput
        className="border-b border-border p-2"
        value={search}
        onValueChange={setSearch}
        placeholder="Search steps or fields…"
        label="Search steps or fields"
        onKeyDown={(event) => {
          // While an input method composes a character, Enter confirms that text and must neither
          // pick a variable nor move the focus.
          if (event.nativeEvent.isComposing) return
          // Without a query, Enter picks nothing, so a stray key press right after opening inserts
          // no variable.
          if (event.key === 'Enter' && query && chosen) {
            // It would reach the text that has the focus then, and break its line.
            event.preventDefault()
            // Comes from the chosen source, which need not be the first one in the list.
            choice.onSelect(chosen.options[0]!)
          }
          enterFirstRow(event, results.current)
        }}
      />
      {chosen ? (
        <div ref={results} className="flex min-h-0 flex-1">
          <RowList
            aria-label="Sources"
            className="w-46 shrink-0 overflow-y-auto border-r border-border p-1 outline-none"
          >
            {shown.map(({ key, title, nodeType, options: { length } }) => (
              <ListRow
                key={key}
                icon={<VariableSourceIcon nodeType={nodeType} nodeId={key} />}
                trailing={length}
                title={title}
                selected={key === chosen.key}
                onClick={() => setChosenKey(key)}
                className="text-sm text-foreground has-[[aria-current]]:bg-selected"
              >
                {title}
              </ListRow>
            ))}
          </RowList>
          <GroupFields key={chosen.key + query} group={chosen} isSearched={query !== ''} {...choice} />
        </div>
      ) : (
        <output className="m-auto p-6 text-muted-foreground">No matching variables.</output>
      )}
    </div>
  )
}

interface GroupFieldsProps extends ChoiceProps {
  group: VariableGroup
  isSearched: boolean
}

function GroupFields({ group, isSearched, ...choice }: GroupFieldsProps) {
  const { key, title, nodeType, options } = group
  // VariablePicker keys this component by source and query, so a change of either mounts it anew
  // and the number of drawn rows starts over.
  const { drawn, onScroll } = useGrowingList(options.length)
  // The group's key serves as node id: one such as "__loop__" picks a look of its own, any other
  // leaves it to nodeType.
  const source = { nodeType, nodeId: key }
  return (
    <RowList
      aria-label={title}
      onScroll={onScroll}
      className="min-w-0 flex-1 overflow-y-auto p-1 outline-none"
    >
      <div className="flex items-center gap-2 px-2 py-1.5 text-xs text-muted-foreground">
        <VariableSourceIcon {...source} />
        <span className="truncate font-medium text-foreground uppercase">{title}</span>
        <span className="shrink-0">
          · {variableSourceStyle(source).label}
          {isSearched && ` · ${countText(options.length, 'match', 'matches')}`}
        </span>
      </div>
      {options.slice(0, drawn).map((variable) => (
        <VariablePickerOption key={variable.path} variable={variable} {...choice} />
      ))}
    </RowList>
  )
}

/**
 * In code mode the script path is shown below the label; a variable that has none falls back to
 * its template path in the tooltip and gets no subtitle.
 */
const VariablePickerOption = ({ variable, mode, onSelect }: ChoiceProps & { variable: FlowVariable }) => (
  <ListRow
    title={(mode === 'code' && variable.codePath) || variable.path}
    subtitle={mode === 'code' && variable.codePath && <code>{variable.codePath}</code>}
    trailing={variable.kind && <Badge className="border border-border bg-transparent">{variable.kind}</Badge>}
    onClick={() => onSelect(variable)}
    className="text-sm text-foreground"
  >
    {variable.label}
  </ListRow>
)
