// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { ArtifactPanelStore, openScheduleArtifact } from '@/chat/place/artifact-panel'
import { useProfilePopover } from '@/chat/place/profile-popover'
import { useRightPanelStore } from '@/workspace/layout-store'
import { showPage } from '@/workspace/testing'
import { RightPanelToggleButton } from './right-panel-toggle-button'

// The stores outlive a test, so the panels opened in one are closed before the next begins.
afterEach(() => {
  cleanup()
  useProfilePopover.getState().close()
  ArtifactPanelStore.getState().clearArtifacts()
})

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))

test('hides whichever panel lies beside the page, and then shows the page’s own', () => {
  showPage(() => null, { screen: <RightPanelToggleButton /> })
  // The artifact now lies beside the page, so the button without a name offers to hide it,
  // whatever the page's own flag says.
  act(() => openScheduleArtifact('s'))
  press('Hide side panel')
  // One press closes both, or the page's own panel could appear where the artifact was.
  expect([ArtifactPanelStore.getState().panelOpen, useRightPanelStore.getState().open]).toEqual([
    false,
    false,
  ])
  press('Show side panel')
  expect(useRightPanelStore.getState().open).toBe(true)
})

test('a panel with a name comes forth from behind another', () => {
  showPage(() => null, { screen: <RightPanelToggleButton label="channel settings" /> })
  act(() => useProfilePopover.getState().openProfile('ada'))
  // The profile lies in front, so the named button offers to show its panel even if that panel's
  // flag is already true.
  press('Show channel settings')
  expect([useProfilePopover.getState().open, useRightPanelStore.getState().open]).toEqual([false, true])
  press('Hide channel settings')
  expect(useRightPanelStore.getState().open).toBe(false)
})
