/** The menus above the composer. The editor keeps the focus and steers them, and tells screen readers of the active row. */
import { Bot, File, Folder, LayoutDashboard, Plug, Plus, Sparkles, Users, UsersRound } from 'lucide-react'
import { memo, type ReactNode, useEffect, useRef } from 'react'
import { countText } from '@/core/count-text'
import { titleCaseProvider } from '@/core/markup/mention-labels'
import { formatSkillCategory, formatSkillName } from '@/core/skill-paths'
import { MemberAvatar } from '@/ui/avatar'
import { orgUserDisplayName } from '@/ui/members'
import { useGrowingList } from '@/ui/use-growing-list'
import { CachedLogoImage } from '../mentions/cached-logo-image'
import { ChromeLogo } from '../mentions/browser-chips'
import type { MentionMenuItem, SkillMenuEntry } from './menu-items'

export type SuggestionItem = MentionMenuItem | SkillMenuEntry

/**
 * What a row needs beyond its own item. The object is handed to each memoised row, so a new one at
 * every render would draw all the rows again.
 */
interface RowLookups {
  getLogo: (provider: string, connectionId: string) => string | undefined
  /** The members of the channel that is written in. */
  memberIds?: ReadonlySet<string> | undefined
}

/**
 * The common shape that all kinds of item are brought to, so that the row knows nothing of kinds.
 * A part that is left out takes no room in the row.
 */
interface RowText {
  icon?: ReactNode
  title: string
  detail?: string
  note?: string
  tooltip?: string | undefined
}

/**
 * Turns an item into its words and icon by its kind. It only reads the item and the lookups, so it
 * can run at each render of a row.
 */
function rowText(item: SuggestionItem, { getLogo, memberIds }: RowLookups): RowText {
  switch (item.kind) {
    case 'channel':
      return { title: `#${item.title}` }
    case 'orvel':
      return { icon: <Bot />, title: 'Orvel' }
    case 'chrome':
      return { icon: <ChromeLogo />, title: 'Chrome', detail: 'Control your signed-in browser' }
    case 'build_canvas':
      return {
        icon: <LayoutDashboard />,
        title: 'Canvas',
        detail: 'Build an interactive dashboard, form or tracker',
      }
    case 'broadcast':
      return { icon: <Users />, title: item.scope, detail: 'Notify everyone in this conversation' }
    case 'group': {
      const { group, memberCount } = item
      const members = countText(memberCount, 'member')
      return { icon: <UsersRound />, title: group.name, detail: `Group · ${members}` }
    }
    // The label is the user's own and may be blank: a label of spaces is trimmed to nothing, and
    // the provider's name stands in. The tooltip carries the connection id, which tells two
    // connections with the same label apart.
    case 'connection': {
      const { provider, connection_id, label } = item.connection
      // Undefined when no logo is known for the connection; the row then shows a plug.
      const logo = getLogo(provider, connection_id)
      return {
        icon: logo ? <CachedLogoImage src={logo} className="size-4 rounded-xs" /> : <Plug />,
        title: label?.trim() || provider,
        detail: provider === 'mcp' ? 'MCP connection' : titleCaseProvider(provider),
        tooltip: `${provider} · ${connection_id}`,
      }
    }
    case 'user': {
      const { user } = item
      const name = orgUserDisplayName(user)
      // The note appears only if the members of the channel are known and the user is not among
      // them. Without memberIds nobody is marked.
      return {
        icon: <MemberAvatar label={name} member={user} size="xs" />,
        title: name,
        ...(memberIds && !memberIds.has(user.id) && { note: 'Not in channel' }),
      }
    }
    case 'file': {
      const { path, isFolder } = item
      // For "docs/plans/q3.md" the last slash is at 10, so the name is "q3.md". A path without a
      // slash gives -1 + 1 = 0 and stays whole. The full path is still shown as the detail, which
      // tells files of the same name apart.
      const name = path.slice(path.lastIndexOf('/') + 1)
      return {
        icon: isFolder ? <Folder /> : <File />,
        title: isFolder ? `${name}/` : name,
        detail: path,
        tooltip: path,
      }
    }
    // The slug is always in the detail, after the category if there is one: two skills may share a
    // name, but the slug shows which is meant.
    case 'skill': {
      const { name, slug, category, description } = item.skill
      return {
        icon: <Sparkles />,
        title: formatSkillName(name),
        detail: category ? `${formatSkillCategory(category)} · ${slug}` : slug,
        tooltip: description ?? undefined,
      }
    }
    // Takes whatever kind has no case above, which includes the entry that leads to the skills
    // page. A new kind without a case of its own would be drawn as "Add skill…" too.
    default:
      return { icon: <Plus />, title: 'Add skill…', detail: 'Browse workspace skills' }
  }
}

interface MentionMenuRowProps {
  id: string
  item: SuggestionItem
  index: number
  active: boolean
  lookups: RowLookups
  onPick: (item: SuggestionItem) => void
  onHover: (index: number) => void
}

/**
 * Memoised, because moving through the list changes activeIndex at each step: only the row that
 * loses the mark and the one that gains it have new props, provided that lookups and the two
 * callbacks keep their identity.
 */
const MentionMenuRow = memo(({ id, item, index, active, lookups, onPick, onHover }: MentionMenuRowProps) => {
  const row = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    // The focus stays in the editor, so the browser doesn't scroll to the active row by itself.
    // "nearest" moves the list only as far as needed and leaves it still if the row is in view
    // already.
    if (active) row.current!.scrollIntoView({ block: 'nearest' })
  }, [active])
  const { icon, title, detail, note, tooltip } = rowText(item, lookups)
  return (
    <button
      ref={row}
      id={id}
      type="button"
      // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- an option element holds nothing but text
      role="option"
      tabIndex={-1}
      aria-selected={active}
      data-active={active}
      title={tooltip}
      onMouseDown={(event) => {
        // The editor keeps the focus.
        event.preventDefault()
        // Picks on the press and not on the click, so the choice is made while the editor still
        // has its caret.
        onPick(item)
      }}
      onMouseMove={() => onHover(index)}
      className="flex min-h-8 w-full items-center gap-2.5 rounded-md px-2 py-1 text-left data-[active=true]:bg-selected"
    >
      {icon && (
        <span aria-hidden className="flex size-6 shrink-0 items-center justify-center text-muted-foreground">
          {icon}
        </span>
      )}
      <span className="min-w-0 flex-1">
        <span className="block truncate text-base">{title}</span>
        {detail && <span className="block truncate text-xs text-muted-foreground">{detail}</span>}
      </span>
      {note && <span className="shrink-0 text-xs text-muted-foreground">{note}</span>}
    </button>
  )
})

/**
 * Only a legend for the eye, hidden from screen readers. The keys themselves are handled by
 * whoever holds the focus, so a change there has to be repeated here.
 */
const KEYS = [
  ['↑↓', ' navigate'],
  ['↵', ' select'],
  ['Esc', ' dismiss'],
]

interface SuggestionMenuProps {
  /** Of the list; its rows are called after it. */
  id: string
  label: string
  items: readonly SuggestionItem[]
  /**
   * May be -1, when no entry is active: no index equals it, so no row is marked.
   */
  activeIndex: number
  lookups: RowLookups
  onPick: (item: SuggestionItem) => void
  /**
   * Told at each movement of the mouse over a row, so the same index may come many times in a row.
   * The receiver should leave its state alone when nothing changes.
   */
  onHover: (index: number) => void
}

/**
 * The one place where a row's id is made: list "m" and index 2 give "m-2". The editor can name the
 * active row to screen readers only if it builds the id with this same function.
 */
export const suggestionRowId = (listId: string, index: number): string => `${listId}-${index}`

export function SuggestionMenu({ id, label, items, activeIndex, ...row }: SuggestionMenuProps) {
  // Only the first rows are drawn, and more of them follow as the list is scrolled.
  const { drawn, drawUpTo, onScroll } = useGrowingList(items.length)
  // The arrow keys can go past the rows drawn so far. The active row has to exist before it can
  // scroll itself into view, so the list is made to reach it before the slice below is taken.
  drawUpTo(activeIndex)
  return (
    <div className="absolute bottom-full left-0 z-20 mb-2 w-72 max-w-full overflow-hidden rounded-lg bg-popover text-popover-foreground shadow-overlay">
      <div
        id={id}
        // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- the editor keeps the focus, which a select would take
        role="listbox"
        aria-label={label}
        tabIndex={-1}
        onScroll={onScroll}
        className="max-h-56 overflow-y-auto p-1"
      >
        {items.slice(0, drawn).map((item, index) => (
          <MentionMenuRow
            {...row}
            // oxlint-disable-next-line react/no-array-index-key -- a row is its place in the list
            key={index}
            id={suggestionRowId(id, index)}
            item={item}
            index={index}
            active={index === activeIndex}
          />
        ))}
      </div>
      <p aria-hidden className="flex gap-3 border-t border-border px-3 py-1.5 text-xs text-muted-foreground">
        {KEYS.map(([key, word]) => (
          <span key={key} className="whitespace-pre">
            <kbd className="font-mono">{key}</kbd>
            {word}
          </span>
        ))}
      </p>
    </div>
  )
}
