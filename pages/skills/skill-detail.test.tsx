// @vitest-environment happy-dom
import { cleanup, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { queryClient } from '@/core/query/query-cache'
import { gatewayPage, playBackend, showPage } from '@/workspace/testing'
import { SkillDetail } from './skill-detail'

afterEach(() => {
  cleanup()
  queryClient.removeQueries()
  vi.unstubAllGlobals()
})

// An empty list means that the skill is missing. A failed request says nothing about that, so it
// must not read as "not found".
it.each([
  ['Skill not found', { items: [] }],
  ["Couldn't load the skill", gatewayPage],
])('says "%s" where that is so', async (text, answer) => {
  playBackend({ 'GET /workspace-skills': answer })
  showPage(() => null, { screen: <SkillDetail /> })
  expect(await screen.findByText(text)).toBeTruthy()
})
