/*
 * Shows a picked run in a panel whose title and close button go through `SidePanelPortal`, while
 * the trace is drawn in the panel itself. The key on the trace view makes it start afresh when
 * another run is picked.
 */
import { X } from 'lucide-react'
import type { ScheduleRun } from '@/core/records'
import { useWindowEvent } from '@/core/use-window-event'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { headerTitleClass } from '@/ui/text-styles'
import { SidePanelPortal } from '@/workspace/layout-slots'
import { useWindowWidth } from '@/ui/use-window-width'
import { useScheduleRuns } from './schedule-run-list'
import { ScheduleRunTraceView } from './schedule-run-trace-view'

const RUN_PANEL_WIDTH = 440

/** What takes the key first. */
const FLOATING = '[role="dialog"], [role="alertdialog"], [role="menu"], [role="listbox"]'

interface ScheduleRunPanelProps {
  scheduleId: string
  scheduleName: string
  run: ScheduleRun
  onClose: () => void
}

/** One run, over the right edge of the page. */
export function ScheduleRunPanel({ scheduleId, scheduleName, run, onClose }: ScheduleRunPanelProps) {
  // A window of 390 pixels gives a panel of 390, one of 1200 gives 440.
  const width = Math.min(RUN_PANEL_WIDTH, useWindowWidth())
  // The list may have heard more of it since it was picked.
  const { data: runs } = useScheduleRuns(scheduleId)
  // The picked run stays in use while the list is loading, or once newer runs have pushed it out.
  const latestRun = runs?.find(({ id }) => id === run.id) ?? run

  // Escape belongs to an open dialog, menu or list box first, and to any handler that has already
  // claimed it; otherwise one press would close both.
  useWindowEvent('keydown', ({ key, defaultPrevented }) => {
    if (key === 'Escape' && !defaultPrevented && !document.querySelector(FLOATING)) onClose()
  })
  return (
    <aside
      aria-label="Schedule run"
      style={{ width }}
      className={cn(
        'absolute inset-y-0 right-0 z-30 overflow-y-auto border-l bg-surface-main p-4 shadow-overlay',
        'duration-180 ease-panel motion-safe:transition-transform starting:translate-x-full',
      )}
    >
      <SidePanelPortal width={width}>
        <h2 className={cn('min-w-0 flex-1 truncate pl-4', headerTitleClass)}>
          {['Run details', scheduleName].filter(Boolean).join(' · ')}
        </h2>
        <IconButton label="Close run details" onClick={onClose} className="mr-2">
          <X />
        </IconButton>
      </SidePanelPortal>
      <ScheduleRunTraceView key={run.id} scheduleId={scheduleId} run={latestRun} />
    </aside>
  )
}
