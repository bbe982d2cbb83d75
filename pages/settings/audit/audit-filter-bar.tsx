/*
 * Draws the filters of the activity log and reports what the user does with them. The bar keeps no
 * state: the values come in from outside, and a change goes out as a whole new set of filters,
 * which the parent must hand back for it to show. An empty string stands for a filter that isn't
 * set, from the date inputs through to the lists of choices.
 */
import { X } from 'lucide-react'
import { Button } from '@/ui/button'
import { Input } from '@/ui/input'
import { SearchInput } from '@/ui/search-input'
import { Select, SelectItem, SelectItems } from '@/ui/select'
import { ACTOR_TYPE_OPTIONS, auditEventTypeOptions } from './audit-events'

export interface AuditFilters {
  /** Whole days, as "2026-05-01". */
  dateFrom: string
  dateTo: string
  /**
   * A key of the event table, such as 'auth.login', not its label.
   */
  eventType: string
  actorType: string
  userQuery: string
}

/**
 * Whether a search is on is decided by comparing with this, so a new filter needs its empty value
 * here too.
 */
export const EMPTY_AUDIT_FILTERS: AuditFilters = {
  dateFrom: '',
  dateTo: '',
  eventType: '',
  actorType: '',
  userQuery: '',
}

/** A list of choices can hold no empty value. */
const ALL = 'all'

interface AuditFilterBarProps {
  value: AuditFilters
  onChange: (filters: AuditFilters) => void
  /**
   * Called on Enter in the user search, but not while an input method is composing, when Enter
   * confirms characters.
   */
  onApply: () => void
  onClear: () => void
}

/**
 * Built and sorted once, when the module loads, as the event table doesn't change.
 */
const EVENT_TYPES = auditEventTypeOptions()

export function AuditFilterBar({ value, onChange, onApply, onClear }: AuditFilterBarProps) {
  // Takes the field first and the text later, so one function serves the five inputs. The other
  // fields are copied along.
  const set = (field: keyof AuditFilters) => (text: string) => onChange({ ...value, [field]: text })
  // Spaces alone don't count, so they bring up no Clear button.
  const isSet = Object.values(value).some((text) => text.trim())
  return (
    <div className="flex flex-wrap items-center gap-2">
      <DayInput label="From date" value={value.dateFrom} onChange={set('dateFrom')} />
      <DayInput label="To date" value={value.dateTo} onChange={set('dateTo')} />
      <Choice
        label="Event type"
        all="All events"
        value={value.eventType}
        options={EVENT_TYPES}
        onChange={set('eventType')}
      />
      <Choice
        label="Actor"
        all="All actors"
        value={value.actorType}
        options={ACTOR_TYPE_OPTIONS}
        onChange={set('actorType')}
      />
      <SearchInput
        className="min-w-32 flex-1"
        label="Search users"
        value={value.userQuery}
        onValueChange={set('userQuery')}
        onKeyDown={({ key, nativeEvent }) => key === 'Enter' && !nativeEvent.isComposing && onApply()}
      />
      {isSet && (
        <Button variant="ghost" icon={<X />} onClick={onClear}>
          Clear
        </Button>
      )}
    </div>
  )
}

interface DayInputProps {
  label: string
  value: string
  onChange: (day: string) => void
}

/**
 * A date input gives its day as '2026-05-01', whatever way the browser displays it, and an empty
 * string once it is cleared.
 */
const DayInput = ({ label, value, onChange }: DayInputProps) => (
  <div className="w-36">
    <Input
      type="date"
      aria-label={label}
      title={label}
      placeholder={label}
      value={value}
      onChange={({ target }) => onChange(target.value)}
    />
  </div>
)

interface ChoiceProps {
  label: string
  all: string
  value: string
  options: readonly { value: string; label: string }[]
  onChange: (value: string) => void
}

/**
 * Swaps the empty value for ALL on the way in and back again on the way out, so the filters don't
 * get to hold 'all'. An option must not use 'all' as its own value, or choosing it would unset the
 * filter.
 */
const Choice = ({ label, all, value, options, onChange }: ChoiceProps) => (
  <Select
    label={label}
    value={value || ALL}
    onValueChange={(chosen) => onChange(chosen === ALL ? '' : chosen)}
    className="w-32"
  >
    <SelectItem value={ALL}>{all}</SelectItem>
    <SelectItems of={options.map((option) => [option.value, option.label])} />
  </Select>
)
