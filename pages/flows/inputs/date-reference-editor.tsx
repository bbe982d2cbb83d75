/*
 * Edits one variable reference as text: the expression is split into a path and a chain of date
 * calls, the controls change one or the other, and the whole is written back through onChange. The
 * expression itself stays with the owner, so each edit comes back as a new prop and is parsed
 * again. Local state holds just what the text can't: whether the date controls are open, a pattern
 * that is being typed, and a unit without an amount. A chain that can't be parsed is shown but not
 * offered for date editing.
 */
import { CalendarDays, Trash2 } from 'lucide-react'
import { useId, useRef, useState } from 'react'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { useKeptFocus } from '@/ui/kept-focus'
import { NumberInput } from '@/ui/number-input'
import { Select, SelectItem, SelectItems } from '@/ui/select'
import { useFlowBuilderStore } from '../builder/flow-store'
import {
  DATE_OUTPUT_FORMATS,
  type DateOutputFormat,
  type DateTransform,
  DEFAULT_DATE_PATTERN,
  describeDateTransform,
  flowTimeZoneOptions,
  isEmptyDateTransform,
  looksLikeDateField,
  parseDateChain,
  previewDateChain,
  serializeDateChain,
  SHIFT_UNITS,
  type ShiftUnit,
  splitVariableExpression,
} from '../variables/date-transform'
import {
  fillIndexLabels,
  indexSegments,
  setIndexSegment,
  variableDisplayLabel,
} from '../variables/variable-path'
import { VariableSourceIcon } from '../variables/variable-source'

interface DateReferenceEditorProps {
  /** All that stands between the braces. */
  expression: string
  /** What kind of value it is, where that is known. */
  kind?: string | undefined
  /**
   * Gets the whole new expression, path and chain together, not just the part that was edited.
   */
  onChange: (expression: string) => void
  onRemove: () => void
}

/** Says which item of a list is meant, and what becomes of a date before it is written. */
export function DateReferenceEditor({ expression, kind, onChange, onRemove }: DateReferenceEditorProps) {
  const graph = useFlowBuilderStore((state) => state.graph)
  // The path says where the value comes from; the chain is what is done to it afterwards. The
  // index fields change the path and the date controls rewrite the chain.
  const { path, chain } = splitVariableExpression(expression)
  const dateChain = parseDateChain(chain)
  const transform = dateChain ?? {}
  // There is a chain, but the parser made nothing of it. The date controls must stay away then,
  // because their first change would replace the chain with one of their own.
  const isHandWritten = chain.length > 0 && !dateChain
  // Read at the first render only. A path that looks like a date opens the controls before there
  // is any chain, and later edits neither open nor close them.
  const [hasControls, setHasControls] = useState(Boolean(dateChain) || looksLikeDateField(path, kind))
  const label = fillIndexLabels(variableDisplayLabel(path, { graph }), path)
  const editor = useRef<HTMLDivElement>(null)
  // The button with the focus may vanish when the controls open or close. The wrapper can take the
  // focus in its place: its tabIndex of -1 allows this without making it a tab stop.
  const keptFocus = useKeptFocus(() => editor.current?.focus())
  return (
    <div {...keptFocus} ref={editor} tabIndex={-1} className="flex flex-col gap-3 outline-none">
      <div className="flex items-center gap-2">
        <VariableSourceIcon path={path} graph={graph} />
        <div className="min-w-0">
          <p title={label} className="truncate font-medium">
            {label}
          </p>
          <p title={expression} className="truncate font-mono text-xs text-muted-foreground">
            {expression}
          </p>
        </div>
      </div>
      {indexSegments(path).map(({ position, value, label }) => (
        <Field key={position} label={`Index in ${label}`}>
          <NumberInput
            min={0}
            value={value}
            onValueChange={(index) =>
              // Whatever follows the path stays, also what was written by hand.
              onChange(setIndexSegment(path, position, index) + expression.trim().slice(path.length))
            }
          />
        </Field>
      ))}
      {isHandWritten ? (
        <p className="text-sm text-muted-foreground">
          This reference uses a hand-written expression, so it can't be edited here. Remove it and insert a
          new one to use the date controls.
        </p>
      ) : (
        hasControls && (
          <DateControls
            transform={transform}
            onChange={(changes) => onChange(serializeDateChain(path, { ...transform, ...changes }))}
            onClear={() => {
              // Both steps are needed: writing the bare path drops the chain, but the controls
              // would stay open, since their state isn't derived from the expression after the
              // first render.
              setHasControls(false)
              onChange(path)
            }}
          />
        )
      )}
      <div className="-mx-3 -mb-1 flex flex-col border-t border-border px-2 pt-1">
        {!hasControls && !isHandWritten && (
          <Button
            variant="ghost"
            icon={<CalendarDays />}
            onClick={() => setHasControls(true)}
            className="justify-start px-2"
          >
            Format as date
          </Button>
        )}
        <Button
          variant="ghost"
          icon={<Trash2 />}
          onClick={onRemove}
          className="justify-start px-2 text-danger hover:text-danger"
        >
          Remove variable
        </Button>
      </div>
    </div>
  )
}

interface DateControlsProps {
  transform: DateTransform
  /**
   * Takes only the parts that change. The owner spreads them over the current transform, so a key
   * that is present with undefined clears its part, while an absent key leaves it alone.
   */
  onChange: (changes: DateTransform) => void
  onClear: () => void
}

/**
 * Stands in the list for a missing format, and is turned back into undefined before it is handed
 * on.
 */
const UNCHANGED = 'unchanged'

function DateControls({ transform, onChange, onClear }: DateControlsProps) {
  const titleId = useId()
  // Kept apart from the transform so that the field can be emptied while typing: an empty pattern
  // is shown but not handed on, and the last one that wasn't empty stays in the expression.
  const [pattern, setPattern] = useState(transform.pattern || DEFAULT_DATE_PATTERN)
  // Worked out once per mount, with UTC first and not listed twice.
  const [timeZones] = useState(() => ['UTC', ...flowTimeZoneOptions().filter((zone) => zone !== 'UTC')])
  // A shift of 0 isn't stored, and its unit would be lost with it. The state remembers a unit that
  // is picked before the amount.
  const [unit, setUnit] = useState<ShiftUnit>(transform.shift?.unit ?? 'd')
  const { shift: { amount } = { amount: 0 }, timezone = 'UTC', format } = transform
  // An amount of 0 removes the shift: 3 with 'd' gives { amount: 3, unit: 'd' }, 0 with 'd' gives
  // undefined.
  const shiftBy = (next: number, unit: ShiftUnit) =>
    onChange({ shift: next ? { amount: next, unit } : undefined })
  return (
    <fieldset aria-labelledby={titleId} className="flex min-w-0 flex-col gap-3 border-t border-border pt-2">
      <div className="flex items-center justify-between">
        <span id={titleId} className="font-medium">
          Date format
        </span>
        <Button variant="ghost" size="sm" onClick={onClear}>
          Clear
        </Button>
      </div>
      <Field label="Output">
        <Select
          value={format ?? UNCHANGED}
          onValueChange={(choice: DateOutputFormat | typeof UNCHANGED) =>
            onChange({
              format: choice === UNCHANGED ? undefined : choice,
              pattern: choice === 'custom' ? pattern : undefined,
            })
          }
        >
          <SelectItem value={UNCHANGED}>Unchanged</SelectItem>
          <SelectItems of={Object.entries(DATE_OUTPUT_FORMATS).map(([value, { label }]) => [value, label])} />
        </Select>
      </Field>
      {format === 'custom' && (
        <Field label="Pattern" hint="YYYY MM DD · HH mm ss · SSS · Z">
          <Input
            value={pattern}
            placeholder={DEFAULT_DATE_PATTERN}
            spellCheck={false}
            onChange={({ target }) => {
              setPattern(target.value)
              if (target.value) onChange({ pattern: target.value })
            }}
            className="font-mono"
          />
        </Field>
      )}
      <div className="flex items-end gap-2">
        <Field label="Shift by" className="flex-1">
          <NumberInput step="any" value={amount} onValueChange={(next) => shiftBy(next, unit)} />
        </Field>
        <Select
          label="Unit"
          value={unit}
          onValueChange={(next: ShiftUnit) => {
            // With an amount of 0 the call below stores no shift, so this state is then the only
            // place that knows the new unit.
            setUnit(next)
            shiftBy(amount, next)
          }}
          className="w-28"
        >
          <SelectItems of={Object.entries(SHIFT_UNITS)} />
        </Select>
      </div>
      <p className="-mt-1.5 text-sm text-muted-foreground">Negative values shift backwards.</p>
      <Field label="Timezone">
        <Select value={timezone} onValueChange={(zone) => onChange({ timezone: zone })}>
          <SelectItems of={timeZones.includes(timezone) ? timeZones : [timezone, ...timeZones]} />
        </Select>
      </Field>
      {!isEmptyDateTransform(transform) && (
        <div className="rounded-md bg-surface-sunken px-2.5 py-2 text-sm">
          <p className="text-xs text-muted-foreground">Preview · if the value were now</p>
          <p className="mt-0.5 font-mono wrap-anywhere">
            {previewDateChain(transform) ?? "This time can't be shown here."}
          </p>
          <p className="mt-0.5 text-xs text-muted-foreground">{describeDateTransform(transform)}</p>
        </div>
      )}
    </fieldset>
  )
}
