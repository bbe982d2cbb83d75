// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { useLocation, useNavigate } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import { flowApi, type FlowRecord } from '@/core/endpoints/flows'
import { ROUTES } from '@/core/paths'
import { queryClient } from '@/core/query/query-cache'
import { playBackend, showPage } from '@/workspace/testing'
import { Flows } from './flows'

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
  queryClient.removeQueries()
})

const Page = () => useLocation().pathname === ROUTES.FLOWS && <Flows />

test.each([
  ['opens a new flow', undefined, '/flows/f'],
  ['leaves those alone who have gone elsewhere meanwhile', '/topics/t', '/topics/t'],
])('%s', async (_what, elsewhere, expected) => {
  playBackend()
  let answer = (_flow: FlowRecord) => {}
  vi.spyOn(flowApi, 'create').mockReturnValue(new Promise((resolve) => (answer = resolve)))
  const { value: navigate, path } = showPage(useNavigate, { path: ROUTES.FLOWS, screen: <Page /> })
  fireEvent.click(await screen.findByRole('button', { name: 'Create flow' }))
  if (elsewhere) await act(async () => navigate()(elsewhere))
  await act(async () => answer({ id: 'f' }))
  expect(path()).toBe(expected)
})
