// @vitest-environment happy-dom
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { queryCache } from '@/core/query/query-cache'
import { playBackend, showPage } from '@/workspace/testing'
import { JamTranscriptButton } from './jam-transcript'

// The query cache is shared by the whole module, so without the reset a transcript loaded by one
// test would still be there for the next.
afterEach(async () => {
  cleanup()
  await queryCache.reset()
  vi.unstubAllGlobals()
})

it('holds what was said since it was last looked at', async () => {
  const said = [{ id: '1', participant_user_id: 'u', participant_name: 'Mina', text: 'Hello' }]
  // A copy for each request keeps the later `push` from changing the list that was already handed
  // over, so 'Goodbye' can only come from a second request.
  playBackend({ 'GET /jams/j/transcript': () => [...said] })
  showPage(() => null, { screen: <JamTranscriptButton jamId="j" /> })
  fireEvent.click(screen.getByLabelText('View transcript'))
  await screen.findByText(/Hello/)
  fireEvent.click(screen.getByLabelText('Close transcript'))
  said.push({ ...said[0]!, id: '2', text: 'Goodbye' })
  fireEvent.click(screen.getByLabelText('View transcript'))
  expect(await screen.findByText(/Goodbye/)).toBeDefined()
})
