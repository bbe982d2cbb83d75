/*
 * Lets a user choose the icon of a canvas, either a named icon or an emoji, from a popover behind
 * the current one. Both tabs and the reset button report through the same callback, which hands
 * the text to the parent and closes the popover. The chosen icon isn't kept here: it comes back
 * through the icon prop. Named icons show in categories until something is typed, and then as one
 * list of matches from the full set of names.
 */
import { RotateCcw } from 'lucide-react'
import { useEffect, useState } from 'react'
import { CanvasIcon } from '@/ui/canvas-icon'
import { cn } from '@/ui/cn'
import { emojiPickerShellClass, LazyEmojiPicker } from '@/ui/emoji-picker'
import { IconButton } from '@/ui/icon-button'
import { Popover } from '@/ui/popover'
import { SearchInput } from '@/ui/search-input'
import { Tab, TabList, TabPanel, Tabs } from '@/ui/tabs'
import { CANVAS_ICON_CATEGORIES, searchIcons } from './canvas-icons'

interface CanvasIconPickerProps {
  icon: string
  /** An empty text stands for the default icon. */
  onChange: (icon: string) => void
}

export function CanvasIconPicker({ icon, onChange }: CanvasIconPickerProps) {
  // Held here rather than left to the popover, so that a pick can close it.
  const [isOpen, setOpen] = useState(false)
  // All ways of choosing end here: a name like “chart-pie”, an emoji character, or an empty text
  // from the reset button.
  const pick = (picked: string) => {
    onChange(picked)
    setOpen(false)
  }
  return (
    <Popover
      label="Change icon"
      open={isOpen}
      onOpenChange={setOpen}
      className="flex w-84 flex-col overflow-hidden p-0"
      trigger={
        <IconButton label="Change icon" className="text-foreground">
          <CanvasIcon icon={icon} className="size-4" />
        </IconButton>
      }
    >
      <Choices icon={icon} onPick={pick} />
    </Popover>
  )
}

/**
 * Both panels share one fixed height, so the popover keeps its size when the tab changes.
 */
const tabHeight = 'h-84 flex-none'

/**
 * The reset button shows only while an icon is set, since an empty text already is the default.
 */
function Choices({ icon, onPick }: { icon: string; onPick: (icon: string) => void }) {
  const [tab, setTab] = useState<'icons' | 'emoji'>('icons')
  return (
    <Tabs value={tab} onValueChange={setTab}>
      <div className="flex items-center justify-between px-2 pt-2">
        <TabList label="Kinds of icons">
          <Tab value="icons">Icons</Tab>
          <Tab value="emoji">Emoji</Tab>
        </TabList>
        {icon && (
          <IconButton label="Use default icon" onClick={() => onPick('')}>
            <RotateCcw />
          </IconButton>
        )}
      </div>
      <TabPanel value="icons" className={tabHeight}>
        <IconChoices icon={icon} onPick={onPick} />
      </TabPanel>
      <TabPanel value="emoji" className={cn(tabHeight, emojiPickerShellClass)}>
        <LazyEmojiPicker
          width="100%"
          height="100%"
          skinTonesDisabled
          lazyLoadEmojis
          onEmojiClick={({ emoji }) => onPick(emoji)}
        />
      </TabPanel>
    </Tabs>
  )
}

function IconChoices({ icon, onPick }: { icon: string; onPick: (icon: string) => void }) {
  const [search, setSearch] = useState('')
  // Empty at first, so a search for a word matches nothing until the names arrive; the categories
  // don't depend on them.
  const iconNames = useIconNames()
  // Blank text keeps the categories. A search gives a single group with an empty label, which
  // therefore gets no heading, and whose emptiness brings up the line about no matches.
  const groups = search.trim()
    ? [{ label: '', icons: searchIcons(search, iconNames) }]
    : CANVAS_ICON_CATEGORIES
  return (
    <div className="flex h-full flex-col gap-2 pt-2">
      <SearchInput
        className="px-3"
        label="Search icons"
        placeholder="Search icons..."
        value={search}
        onValueChange={setSearch}
      />
      {/* oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- a select element can't hold icons */}
      <div role="listbox" aria-label="Icons" className="min-h-0 flex-1 overflow-y-auto px-3 pb-3">
        {groups.map(({ label, icons }) => (
          <section key={label} aria-label={label || undefined}>
            {label && <h3 className="pt-1 pb-0.5 text-xs font-medium text-muted-foreground">{label}</h3>}
            <div className="grid grid-cols-8">
              {icons.map((name) => (
                <button
                  key={name}
                  type="button"
                  // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- an option element can't hold an icon
                  role="option"
                  title={name}
                  aria-label={name}
                  aria-selected={name === icon}
                  onClick={() => onPick(name)}
                  className="grid aspect-square place-items-center rounded-md text-muted-foreground hover:bg-hover hover:text-foreground aria-selected:bg-selected aria-selected:text-foreground"
                >
                  <CanvasIcon icon={name} className="size-4" />
                </button>
              ))}
            </div>
          </section>
        ))}
        {groups[0]?.icons.length === 0 && (
          <p className="py-6 text-center text-muted-foreground">No icons match.</p>
        )}
      </div>
    </div>
  )
}

/** The set's list of names is long, and loads with the first picker. */
function useIconNames(): readonly string[] {
  // Each picker keeps its own state, but the module behind the import is evaluated once, so later
  // pickers get it without loading it again.
  const [names, setNames] = useState<readonly string[]>([])
  useEffect(() => {
    // The dynamic import lets the list load apart from this module. The second handler takes a
    // failed load, which would otherwise be an unhandled rejection; the names then stay empty.
    import('@/ui/icon-by-name').then(
      ({ iconNames }) => setNames(iconNames),
      () => {
        // Without a connection there is the offered choice.
      },
    )
  }, [])
  return names
}
