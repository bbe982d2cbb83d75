/*
 * Draws the side panel of open project files: a row of tabs with back and close buttons, handed to
 * SidePanelPortal, and below it one TabPanel for the active tab. The component keeps no state of
 * its own. Tabs, active key, width and resize state come in as props, clicks and drags go out
 * through the callbacks, and the view changes once the owner passes new props. The result of
 * fileTabKey ties the parts together: it is the tab's value, what gets closed, and what the active
 * tab is found by.
 */
import { ArrowLeft, FileText, X } from 'lucide-react'
import type { KeyboardEventHandler, PointerEventHandler } from 'react'
import { fileTabKey, type ProjectFileTab } from '@/workspace/file-tabs'
import { FILE_VIEWER_MAX_WIDTH, FILE_VIEWER_MIN_WIDTH } from '@/workspace/layout-constants'
import { SidePanelPortal } from '@/workspace/layout-slots'
import { IconButton } from '@/ui/icon-button'
import { PanelToCome } from '@/ui/page-to-come'
import { PanelResizeRail } from '@/ui/panel-resize-rail'
import { Tab, TabList, TabPanel, Tabs } from '@/ui/tabs'

interface FileEditorPanelProps {
  tabs: readonly ProjectFileTab[]
  /** Its key. */
  activeTab: string
  onTabChange: (key: string) => void
  /**
   * Gets the key of the tab whose button was pressed, which need not be the active one. Picking
   * another active tab is up to the owner.
   */
  onCloseTab: (key: string) => void
  onCloseAll: () => void
  onBack: () => void
  /**
   * In pixels. The aside, the resize rail and the portal take the same number, so the tab row
   * stays as wide as the panel.
   */
  viewerWidth: number
  isResizingViewer: boolean
  onResizePointerDown: PointerEventHandler<HTMLElement>
  onResizeKeyDown: KeyboardEventHandler<HTMLElement>
}

/**
 * "src/a.ts" gives "a.ts". Without a slash, lastIndexOf answers -1, the slice starts at 0 and the
 * whole path stays.
 */
const nameOf = (path: string): string => path.slice(path.lastIndexOf('/') + 1)

/** The open files of a project. */
export function FileEditorPanel({
  tabs,
  activeTab,
  onTabChange,
  onCloseTab,
  onCloseAll,
  onBack,
  viewerWidth,
  isResizingViewer,
  onResizePointerDown,
  onResizeKeyDown,
}: FileEditorPanelProps) {
  // Undefined when the key matches no open tab; the panel below then stays empty.
  const active = tabs.find((tab) => fileTabKey(tab) === activeTab)
  return (
    <Tabs value={activeTab} onValueChange={onTabChange} className="contents">
      <aside
        aria-label="Open files"
        style={{ width: viewerWidth, minWidth: FILE_VIEWER_MIN_WIDTH }}
        className="relative flex shrink-0 border-l bg-surface-main"
      >
        <PanelResizeRail
          side="left"
          name="file viewer"
          offset={0}
          width={viewerWidth}
          max={FILE_VIEWER_MAX_WIDTH}
          isResizing={isResizingViewer}
          onPointerDown={onResizePointerDown}
          onKeyDown={onResizeKeyDown}
        />
        <SidePanelPortal width={viewerWidth}>
          <div className="flex min-w-0 flex-1 items-center gap-1 px-2">
            <IconButton label="Back to files" onClick={onBack}>
              <ArrowLeft />
            </IconButton>
            <TabList label="Open files" className="min-w-0 flex-1 overflow-x-auto">
              {tabs.map((tab) => {
                const name = nameOf(tab.filePath)
                // The close button stands beside the Tab and not inside it, so a click on it
                // doesn't bubble through the Tab and select the file being closed.
                return (
                  <div key={fileTabKey(tab)} className="flex items-center">
                    <Tab value={fileTabKey(tab)}>
                      <FileText />
                      {name}
                    </Tab>
                    <IconButton size="sm" label={`Close ${name}`} onClick={() => onCloseTab(fileTabKey(tab))}>
                      <X />
                    </IconButton>
                  </div>
                )
              })}
            </TabList>
            <IconButton label="Close all files" tooltip="Close all" onClick={onCloseAll}>
              <X />
            </IconButton>
          </div>
        </SidePanelPortal>
        <TabPanel value={activeTab} className="flex">
          {active && <PanelToCome name={nameOf(active.filePath)} />}
        </TabPanel>
      </aside>
    </Tabs>
  )
}
