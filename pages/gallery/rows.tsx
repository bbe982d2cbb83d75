/*
 * Builds the gallery's samples of page headers, sidebar lists and a panel that can be resized.
 * Rows holds two pieces of state: which channel is chosen, and whether the list stands open. The
 * section heading and the show-more toggle both change the second one, so pressing either moves
 * both. ResizableSample keeps its own width, which the pointer and the arrow keys change within
 * the same limits. Apart from these the samples do no work: the button for a new channel has an
 * empty handler, and several others have none.
 */
import { Archive, Hash, Lock, Pin, Plus } from 'lucide-react'
import { useState } from 'react'
import { UnreadCount } from '@/ui/badge'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { ListRow } from '@/ui/list-row'
import { PageHeader } from '@/ui/page-header'
import { PanelResizeRail } from '@/ui/panel-resize-rail'
import { RowList } from '@/ui/row-list'
import { ShowMoreToggle, SidebarDivider, SidebarNote } from '@/ui/sidebar-list'
import { SidebarSectionHeading } from '@/ui/sidebar-section-heading'
import { usePanelResize } from '@/ui/use-panel-resize'
import { Chapter, Specimen } from './specimen'

export function Rows() {
  // Read in opposite senses: the heading gets it as open, ShowMoreToggle gets its negation as
  // expanded. At the start the list is shown and the toggle is not expanded.
  const [open, setOpen] = useState(true)
  const [selected, setSelected] = useState('launch')
  // Gives the props that make a row part of a single choice, to be spread into ListRow. After a
  // click on design, channel('design').selected is true and the same call for launch gives false,
  // so two rows with different names are never selected together.
  const channel = (name: string) => ({ selected: selected === name, onClick: () => setSelected(name) })
  return (
    <Chapter title="Rows and pages">
      <Specimen name="PageHeader">
        <div className="w-full">
          <PageHeader
            title="Flows"
            description="Work that runs by itself, on a schedule or when something happens."
            actions={
              <Button variant="primary" icon={<Plus />}>
                New flow
              </Button>
            }
          />
        </div>
      </Specimen>
      <Specimen name="SidebarSectionHeading, RowList, ListRow">
        <nav aria-label="Sample" className="w-64 rounded-lg bg-background p-2">
          <SidebarSectionHeading
            title="Channels"
            open={open}
            onToggle={() => setOpen(!open)}
            action={{ label: 'New channel', onClick: () => {} }}
          />
          {open && (
            <RowList aria-label="Channels" className="flex flex-col gap-px">
              <ListRow icon={<Hash />} trailing="now" {...channel('launch')}>
                launch
              </ListRow>
              <ListRow icon={<Hash />} unread trailing={<UnreadCount count={5} />} {...channel('design')}>
                design
              </ListRow>
              <ListRow
                icon={<Hash />}
                trailing="3h"
                actions={
                  <>
                    <IconButton size="sm" label="Pin">
                      <Pin />
                    </IconButton>
                    <IconButton size="sm" label="Archive">
                      <Archive />
                    </IconButton>
                  </>
                }
                {...channel('support')}
              >
                support, with actions and a long name
              </ListRow>
              <ListRow icon={<Lock />} subtitle="Closing the books" {...channel('finance')}>
                finance
              </ListRow>
              <ListRow icon={<Hash />} disabled {...channel('old')}>
                disabled
              </ListRow>
            </RowList>
          )}
        </nav>
      </Specimen>
      <Specimen name="ShowMoreToggle, SidebarNote, SidebarDivider">
        <div className="w-64 rounded-lg bg-background p-2">
          <SidebarNote>No channels yet</SidebarNote>
          <SidebarDivider />
          <ShowMoreToggle expanded={!open} onToggle={() => setOpen(!open)} />
        </div>
      </Specimen>
      <Specimen name="PanelResizeRail, usePanelResize">
        <ResizableSample />
      </Specimen>
    </Chapter>
  )
}

/**
 * A component of its own, so that a drag renders only this sample again and not the whole chapter.
 */
function ResizableSample() {
  const [width, setWidth] = useState(200)
  const [isResizing, setResizing] = useState(false)
  // The hook gets the same 120 and 320 that the key handler below clamps to. Change them together,
  // with the rail's max, or pointer and keys will stop at different widths.
  const onPointerDown = usePanelResize({
    direction: 1,
    min: 120,
    max: 320,
    // Reads the width of the render that made this function.
    getWidth: () => width,
    setWidth,
    // The two callbacks only keep the flag that the rail receives; the width itself comes through
    // setWidth.
    onResizeStart: () => setResizing(true),
    onResizeEnd: () => setResizing(false),
  })
  // Pixels for each key press. From 312, ArrowRight gives 324, which the clamp brings down to 320.
  // A key that is not listed counts as 0 and leaves the width as it is.
  const steps: Record<string, number> = { ArrowLeft: -12, ArrowRight: 12 }
  return (
    <div className="relative isolate flex h-24 w-96 overflow-hidden rounded-lg border border-border">
      <div style={{ width }} className="border-r border-border bg-background p-3 text-muted-foreground">
        {width} px
      </div>
      <PanelResizeRail
        side="left"
        name="sample"
        offset={width}
        width={width}
        max={320}
        isResizing={isResizing}
        onPointerDown={onPointerDown}
        onKeyDown={(event) => setWidth(Math.min(320, Math.max(120, width + (steps[event.key] ?? 0))))}
      />
    </div>
  )
}
