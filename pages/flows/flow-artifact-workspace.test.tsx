// @vitest-environment happy-dom
import { cleanup, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { outdateFlow } from '@/core/data/shared-lists'
import { queryClient } from '@/core/query/query-cache'
import { playBackend, refuse, showPage } from '@/workspace/testing'
import { FlowArtifactWorkspace } from './flow-artifact-workspace'

// The query client is shared by the tests, so an answer kept from one would show up in the next.
beforeEach(() => queryClient.removeQueries())
afterEach(cleanup)

it('follows what is saved of the flow elsewhere', async () => {
  // The backend's handler reads this variable on each request, so assigning it changes the next
  // answer.
  let display_name = 'Digest'
  playBackend({ 'GET /flows/f': () => ({ id: 'f', version: { display_name } }), 'GET /schedules': [] })
  showPage(() => null, { screen: <FlowArtifactWorkspace flowId="f" /> })
  await screen.findByRole('heading', { name: 'Digest' })
  display_name = 'Weekly digest'
  void outdateFlow('f')
  expect(await screen.findByRole('heading', { name: 'Weekly digest' })).toBeTruthy()
})

it('calls no flow off whose schedule could not be read', async () => {
  playBackend({ 'GET /flows/f': { id: 'f' }, 'GET /schedules': refuse(403, {}) })
  showPage(() => null, { screen: <FlowArtifactWorkspace flowId="f" /> })
  // The status line starts with "On" or "Off" when that is known. A match for "0 steps" at its
  // very start therefore shows that neither was claimed.
  expect(await screen.findByText(/^0 steps/)).toBeTruthy()
})
