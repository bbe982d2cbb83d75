/** The tools of an app in groups, each tool with one of two choices. */
import { Ban, Check, ChevronDown, CircleSlash2, Lock, Wrench } from 'lucide-react'
import { Collapsible } from 'radix-ui'
import { type ComponentType, useState } from 'react'
import { Button, buttonClass } from '@/ui/button'
import { cn } from '@/ui/cn'
import { LoadedList, type LoadedListProps } from '@/ui/loaded-list'
import { Menu, MenuItem, MenuLabel } from '@/ui/menu'
import { SearchInput } from '@/ui/search-input'
import { AppDetailEmptyState, ToolListSkeleton } from './app-detail'
import { groupToolsByAccess, type ToolAccess } from './connection-helpers'

export interface ToolListItem {
  /**
   * Goes back through `onChange` and serves as the key of the row, so it must be unique within a
   * list.
   */
  id: string
  name: string
  description?: string | null | undefined
  /** Absent counts as "other". */
  access?: ToolAccess | undefined
  /** The second choice. */
  value: boolean
  /** Says why nothing can be chosen. */
  locked?: string | undefined
}

interface ToolChoice {
  label: string
  icon: ComponentType<{ className?: string }>
}

/** The first stands for `false`, the second for `true`. */
export type ToolChoices = readonly [ToolChoice, ToolChoice]

/**
 * The order carries the meaning: `true` is Blocked, and swapping the two would turn every stored
 * choice around. ToolRow also compares with this very object, so an equal copy would not grey out
 * blocked tools.
 */
const ALLOWED_BLOCKED_CHOICES: ToolChoices = [
  { label: 'Allowed', icon: Check },
  { label: 'Blocked', icon: Ban },
]

/**
 * "Tools" suits a list in which nothing has a known access. Beside other groups,
 * ToolPermissionList calls the last one "Other tools" instead.
 */
const TOOL_GROUP_TITLES: Readonly<Record<ToolAccess, string>> = {
  read: 'Read-only tools',
  write: 'Write tools',
  other: 'Tools',
}

interface ToolControlProps {
  choices: ToolChoices
  disabled: boolean | undefined
  onSet: (value: boolean) => void
}

type ToolPermissionToggleProps = ToolControlProps & Pick<ToolListItem, 'name' | 'value'>

function ToolPermissionToggle({ name, choices, value, disabled, onSet }: ToolPermissionToggleProps) {
  return (
    <fieldset
      aria-label={`${name} permission`}
      className="flex shrink-0 gap-0.5 rounded-lg bg-surface-sunken p-0.5"
    >
      {choices.map(({ label, icon: Icon }, place) => {
        // The place in the pair is the value: 0 stands for `false`, 1 for `true`. With `value`
        // false the first button is therefore the pressed one, and clicking it again reports no
        // change.
        const stands = place === 1
        const isCurrent = stands === value
        return (
          <button
            key={label}
            type="button"
            title={label}
            aria-label={label}
            aria-pressed={isCurrent}
            disabled={disabled}
            onClick={() => !isCurrent && onSet(stands)}
            className={cn(
              'grid size-6 place-items-center rounded-md disabled:opacity-50',
              isCurrent
                ? 'bg-surface-raised text-foreground shadow-raised'
                : 'text-muted-foreground hover:text-foreground',
            )}
          >
            <Icon className="size-3.5" />
          </button>
        )
      })}
    </fieldset>
  )
}

interface ToolGroupSetAllMenuProps extends ToolControlProps {
  /**
   * How many of the group's tools have the second choice, out of those in `total`. Locked tools
   * count in neither.
   */
  selected: number
  total: number
}

function ToolGroupSetAllMenu({ choices, selected, total, disabled, onSet }: ToolGroupSetAllMenuProps) {
  const mixed: ToolChoice = { label: 'Mixed', icon: CircleSlash2 }
  // With a total of 5, a count of 0 shows the first choice, 5 the second, and 3 shows Mixed. Mixed
  // is only ever a label: the menu below offers just the two real choices.
  const { label, icon: Icon } = selected === 0 ? choices[0] : selected === total ? choices[1] : mixed
  return (
    <Menu
      align="end"
      trigger={
        <button type="button" disabled={disabled} className={buttonClass({ variant: 'ghost', size: 'sm' })}>
          <Icon className="size-3.5" />
          {label}
          <ChevronDown className="size-3.5" />
        </button>
      }
    >
      <MenuLabel>Set all to</MenuLabel>
      {choices.map(({ label, icon: Icon }, place) => (
        <MenuItem key={label} icon={<Icon />} onSelect={() => onSet(place === 1)}>
          {label}
        </MenuItem>
      ))}
    </Menu>
  )
}

interface ToolPermissionListProps {
  tools: readonly ToolListItem[]
  /** Without it the list can only be read. */
  onChange?: ((ids: string[], value: boolean) => void) | undefined
  /**
   * Holds the toggles and the menus for whole groups, while searching and folding go on working.
   */
  busy?: boolean
  choices?: ToolChoices
  searchable?: boolean
}

interface LoadedToolsProps
  extends
    ToolPermissionListProps,
    Pick<LoadedListProps, 'query' | 'failure'>,
    Partial<Pick<LoadedListProps, 'name' | 'empty'>> {
  /** Stands above the tools. */
  note?: string
}

const NO_TOOLS = (
  <AppDetailEmptyState icon={<Wrench />} title="No tools available">
    This app doesn't expose any tools yet.
  </AppDetailEmptyState>
)

/** The same for tools that are read from the service. */
export const LoadedTools = ({
  query,
  name = 'tools',
  failure,
  empty = NO_TOOLS,
  note,
  ...list
}: LoadedToolsProps) => (
  <LoadedList items={list.tools} loading={<ToolListSkeleton />} {...{ query, name, failure, empty }}>
    {note && <p className="mb-3 text-muted-foreground">{note}</p>}
    <ToolPermissionList {...list} />
  </LoadedList>
)

/**
 * Measured against all tools and not those found, so the field doesn't vanish while a search
 * narrows the list.
 */
const MOST_WITHOUT_SEARCH = 8
/** A server may offer thousands. */
const MOST_AT_ONCE = 200

export function ToolPermissionList({ tools, searchable = true, ...list }: ToolPermissionListProps) {
  const [search, setSearch] = useState('')
  // A search of blanks becomes '', which is contained in every text, so all tools stay.
  const query = search.trim().toLowerCase()
  // Name and description are searched as one text, so words may match across the two: "send mail"
  // finds a tool named "Send" that is described as "Mail a note".
  const found = tools.filter(({ name, description }) =>
    `${name} ${description ?? ''}`.toLowerCase().includes(query),
  )
  // Grouping comes after the search, so a group's count and its "Set all to" cover only the tools
  // that match. Blocking all during a search leaves the others as they were.
  const groups = groupToolsByAccess(found)
  return (
    <div className="flex flex-col gap-3">
      {searchable && tools.length > MOST_WITHOUT_SEARCH && (
        <SearchInput label="Search tools" value={search} onValueChange={setSearch} />
      )}
      {groups.length === 0 && <p className="text-muted-foreground">No tools match “{search}”.</p>}
      {groups.map(({ key, tools: members }) => (
        <ToolGroup
          key={key}
          title={key === 'other' && groups.length > 1 ? 'Other tools' : TOOL_GROUP_TITLES[key]}
          tools={members}
          {...list}
        />
      ))}
    </div>
  )
}

function ToolGroup({
  title,
  tools,
  onChange,
  busy,
  choices = ALLOWED_BLOCKED_CHOICES,
}: Omit<ToolPermissionListProps, 'searchable'> & { title: string }) {
  // Locked tools are drawn and counted in the badge, but can't be set. Of 5 tools with 2 locked
  // and the other 3 blocked, the badge says 5 and the menu says Blocked. If all are locked there
  // is no menu.
  const open = tools.filter(({ locked }) => !locked)
  // Limits the rows that are drawn, not what the group's menu sets. With 450 tools it shows 200,
  // then 400, then all 450, and then the button goes. The number is kept for as long as the group
  // stays on the page, also while a search changes its tools.
  const [drawn, setDrawn] = useState(MOST_AT_ONCE)
  return (
    <Collapsible.Root defaultOpen>
      <div className="flex items-center gap-2">
        <Collapsible.Trigger className="group flex min-w-0 flex-1 items-center gap-1.5 rounded-md py-1 text-sm font-medium text-muted-foreground hover:text-foreground">
          <ChevronDown className="size-3.5 transition-transform group-data-[state=closed]:-rotate-90" />
          {title}
          <span className="rounded-full bg-selected px-1.5 text-xs leading-5 tabular-nums">
            {tools.length}
          </span>
        </Collapsible.Trigger>
        {onChange && open.length > 0 && (
          <ToolGroupSetAllMenu
            choices={choices}
            selected={open.filter(({ value }) => value).length}
            total={open.length}
            disabled={busy}
            onSet={(value) =>
              onChange(
                open.map(({ id }) => id),
                value,
              )
            }
          />
        )}
      </div>
      <Collapsible.Content>
        <ul className="divide-y divide-border">
          {tools.slice(0, drawn).map((tool) => (
            <ToolRow key={tool.id} tool={tool} {...{ onChange, busy, choices }} />
          ))}
        </ul>
        {tools.length > drawn && (
          <Button variant="ghost" onClick={() => setDrawn(drawn + MOST_AT_ONCE)}>
            Show more
          </Button>
        )}
      </Collapsible.Content>
    </Collapsible.Root>
  )
}

function ToolRow({
  tool: { id, name, description, value, locked },
  onChange,
  busy,
  choices,
}: Pick<ToolPermissionListProps, 'onChange' | 'busy'> & { tool: ToolListItem; choices: ToolChoices }) {
  // Only in the usual pair does `true` mean that a tool is refused. With other choices the second
  // is no reason to grey out the name.
  const isBlocked = value && choices === ALLOWED_BLOCKED_CHOICES
  const [, chosen] = choices
  // What a row says when it has no toggle. The reason for a lock goes before the choice. An
  // unlocked tool in a list that can only be read shows its second choice, and nothing at all for
  // the first.
  const { label, icon: Icon } = locked ? { label: locked, icon: Lock } : chosen
  return (
    <li className="flex items-center gap-3 py-2 pl-5">
      <span className="min-w-0 flex-1 wrap-anywhere">
        <span className={cn((locked || isBlocked) && 'text-muted-foreground')}>{name}</span>
        {description && <span className="line-clamp-2 text-sm text-muted-foreground">{description}</span>}
      </span>
      {onChange && !locked ? (
        <ToolPermissionToggle
          {...{ name, choices, value }}
          disabled={busy}
          onSet={(next) => onChange([id], next)}
        />
      ) : (
        (locked || value) && (
          <span className="flex shrink-0 items-center gap-1 text-sm text-muted-foreground">
            <Icon className="size-3.5" />
            {label}
          </span>
        )
      )}
    </li>
  )
}
