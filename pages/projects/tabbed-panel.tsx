/*
 * Lays out a side panel whose header holds a strip of tabs and whose body shows the content of the
 * active one. The parent owns the list of tabs and the active key, and hears of a choice or a
 * closing through the callbacks. The header goes through `SidePanelPortal` but remains within
 * `Tabs` in the React tree, so that its tabs and the `TabPanel` share one value. The strip adds
 * the scrolling and the handling of focus.
 */
import { ListX, X } from 'lucide-react'
import { type ReactNode, useRef } from 'react'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { useKeptFocus } from '@/ui/kept-focus'
import { PanelResizeRail } from '@/ui/panel-resize-rail'
import { scrollSideways, useActiveTabInView } from '@/ui/tab-scrolling'
import { Tab, TabList, TabPanel, Tabs } from '@/ui/tabs'
import { headerTitleClass } from '@/ui/text-styles'
import { SidePanelPortal } from '@/workspace/layout-slots'
import { usePanelFocus } from '@/workspace/panel-focus'
import { usePanelPlace } from '@/workspace/panel-place'
import type { useStoredWidth } from '@/workspace/use-stored-width'

export interface PanelTab {
  /**
   * Has to be unique among the tabs: it is the React key, the value of the `Tab` and what
   * `activeTab` is compared with.
   */
  key: string
  icon: ReactNode
  name: string
  /**
   * Handed to the `Tab` as its `title`, while `name` is the text in it, which is cut off when it
   * is too long.
   */
  title: string
  badge?: string | undefined
  /**
   * Puts a dot before the name. Absent counts as saved.
   */
  isUnsaved?: boolean
}

interface TabbedPanelProps {
  label: string
  tabs: readonly PanelTab[]
  /**
   * With null the children stand in the panel directly, without a `TabPanel` around them.
   */
  activeTab: string | null
  onTabChange: (key: string) => void
  onCloseTab: (key: string) => void
  /**
   * The button for it is shown only where this is given.
   */
  onCloseAll?: () => void
  /** Stand before and behind the tabs. */
  leading?: ReactNode
  trailing?: ReactNode
  /** With what is resized, such as "file viewer". */
  resize: ReturnType<typeof useStoredWidth> & { name: string }
  /** Of the active tab. */
  children: ReactNode
}

/** A panel at the right of the page with a tab for each thing that is open in it. */
export function TabbedPanel({
  label,
  tabs,
  activeTab,
  onTabChange,
  onCloseTab,
  onCloseAll,
  leading,
  trailing,
  resize,
  children,
}: TabbedPanelProps) {
  // This `width`, rather than the stored `resize.width`, goes to the panel, the rail and the
  // header, so that the three agree. A panel that covers the page has no rail, as there is nothing
  // beside it to resize against.
  const { width, className, coversPage } = usePanelPlace(resize.width, resize.min)
  return (
    <Tabs value={activeTab ?? ''} onValueChange={onTabChange} className="contents">
      <aside
        aria-label={label}
        style={{ width, minWidth: resize.min }}
        className={cn('flex border-l bg-surface-main', className)}
      >
        {!coversPage && (
          <PanelResizeRail {...resize} side="left" title={`Drag to resize ${resize.name}`} width={width} />
        )}
        <SidePanelPortal width={width}>
          <div className="flex min-w-0 flex-1 items-center gap-1 px-2">
            {leading}
            {tabs.length > 0 ? (
              <TabStrip label={`Open ${label.toLowerCase()}`} {...{ tabs, activeTab, onCloseTab }} />
            ) : (
              <h2 className={`${headerTitleClass} flex-1 px-2`}>{label}</h2>
            )}
            {onCloseAll && (
              <IconButton label={`Close all ${label.toLowerCase()}`} tooltip="Close all" onClick={onCloseAll}>
                <ListX />
              </IconButton>
            )}
            {trailing}
          </div>
        </SidePanelPortal>
        {activeTab === null ? (
          children
        ) : (
          <TabPanel value={activeTab} className="flex min-w-0 flex-col overflow-hidden">
            {children}
          </TabPanel>
        )}
      </aside>
    </Tabs>
  )
}

/**
 * The `label` is that of the tab list here: a panel called 'Files' passes 'Open files'.
 */
type TabStripProps = Pick<TabbedPanelProps, 'label' | 'tabs' | 'activeTab' | 'onCloseTab'>

/**
 * Mounted only while there are tabs, so its ref and hooks start afresh when the first tab opens in
 * an empty panel.
 */
function TabStrip({ label, tabs, activeTab, onCloseTab }: TabStripProps) {
  const strip = useRef<HTMLDivElement>(null)
  // The index is -1 while no tab has the active key.
  useActiveTabInView(
    strip,
    tabs.findIndex(({ key }) => key === activeTab),
  )
  // Looks the tab up by its ARIA state at the time of the call, so that it finds the one selected
  // then and not the one of an earlier render. Does nothing when none is selected.
  const focusActive = () => strip.current?.querySelector<HTMLElement>('[aria-selected="true"]')?.focus()
  usePanelFocus(focusActive)
  const keptFocus = useKeptFocus(focusActive)
  return (
    <div
      {...keptFocus}
      ref={strip}
      onWheel={scrollSideways}
      // Has room for the frame of the tab that has the focus.
      className="-m-1 min-w-0 flex-1 overflow-x-auto p-1 [scrollbar-width:none]"
    >
      <TabList label={label} className="w-max gap-0.5">
        {tabs.map(({ key, icon, name, title, badge, isUnsaved = false }) => (
          <div
            key={key}
            className="group/tab flex items-center rounded-lg pr-0.5 hover:bg-hover has-aria-selected:bg-selected"
          >
            <Tab value={key} title={title} className="pr-1 pl-2 data-[state=active]:bg-transparent">
              {icon}
              <span className="max-w-40 truncate">
                {isUnsaved && (
                  <abbr title="Unsaved" aria-label="Unsaved" className="mr-1 text-primary no-underline">
                    •
                  </abbr>
                )}
                {name}
              </span>
              {badge && <span className="text-2xs font-normal text-muted-foreground">{badge}</span>}
            </Tab>
            <IconButton
              size="sm"
              label={`Close ${name}`}
              onClick={() => onCloseTab(key)}
              className="opacity-0 group-hover/tab:opacity-100 group-has-aria-selected/tab:opacity-100 focus-visible:opacity-100"
            >
              <X />
            </IconButton>
          </div>
        ))}
      </TabList>
    </div>
  )
}
