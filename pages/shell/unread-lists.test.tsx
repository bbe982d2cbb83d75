// @vitest-environment happy-dom
import { cleanup, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { CanvasActivityDialog } from '@/canvas/canvas-activity-dialog'
import { NewMessagePopover } from '@/conversations/new-message-popover'
import { queryClient } from '@/core/query/query-cache'
import { FlowRunHistory } from '@/flows/runs/flow-run-history'
import { ScheduleRunList } from '@/schedules/schedule-run-list'
import { Toaster } from '@/ui/toaster'
import { ThemeModeProvider } from '@/core/theme/theme-mode'
import { gatewayPage, showPage } from '@/workspace/testing'

afterEach(() => {
  cleanup()
  queryClient.removeQueries()
  vi.unstubAllGlobals()
})

const ignore = () => {}

test.each([
  ['No runs yet.', "Couldn't load the runs", () => <ScheduleRunList scheduleId="S" onSelectRun={ignore} />],
  [
    'No runs yet. Run the flow to see history here.',
    "Couldn't load the flow's runs",
    () => <FlowRunHistory flowId="F" activeRunId={null} onRunAgain={ignore} runDisabled={false} />,
  ],
  [
    'No integration calls yet.',
    "Couldn't load the activity",
    () => <CanvasActivityDialog open onOpenChange={ignore} canvasId="C" canManage />,
  ],
  [
    'No one matches that',
    "Couldn't load the people",
    () => (
      <NewMessagePopover open onOpenChange={ignore}>
        <button type="button">Write</button>
      </NewMessagePopover>
    ),
  ],
])('beside "%s" stands that the list could not be read', async (none, told, list) => {
  vi.stubGlobal('fetch', async () => gatewayPage())
  showPage(ignore, {
    screen: (
      <ThemeModeProvider>
        {list()}
        <Toaster />
      </ThemeModeProvider>
    ),
  })
  await screen.findByText(none)
  expect(await screen.findByText(told)).toBeTruthy()
})
