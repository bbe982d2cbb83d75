// @vitest-environment happy-dom
import { cleanup, screen } from '@testing-library/react'
import { Route, Routes } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import { queryClient } from '@/core/query/query-cache'
import { playBackend, showPage } from '@/workspace/testing'
import { SharedCanvasPage } from './shared-canvas-page'

afterEach(() => {
  cleanup()
  queryClient.removeQueries()
  vi.unstubAllGlobals()
})

const artifact = { id: 'a', name: 'Garden' }
const whole = { artifact, version: { version: 1 }, share: { expires_at: 'soon' } }

test.each([
  ['no snapshot', whole, "Couldn't load this shared app."],
  ['nothing but a snapshot', { artifact, snapshot: {} }, 'Captured earlier'],
  ['its times', { ...whole, snapshot: { captured_at: 'then' } }, 'Link expires soon'],
])('a link tells what is true of a canvas with %s', async (_what, shared, shown) => {
  playBackend({ 'GET /canvas-shares/secret': shared, 'GET /canvas-shares/secret/bundle': null })
  const page = (
    <Routes>
      <Route path="/shared/apps/:token" element={<SharedCanvasPage />} />
    </Routes>
  )
  showPage(() => null, { path: '/shared/apps/secret', screen: page })
  expect(await screen.findByText(shown)).toBeTruthy()
  expect(screen.queryByText(/undefined|Link expires$/)).toBeNull()
})
