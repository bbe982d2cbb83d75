// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { useNavigate } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { workspaceSkillsApi } from '@/core/endpoints/skills'
import { playBackend, showPage } from '@/workspace/testing'
import { CreateSkillDialog } from './skill-dialogs'

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

it.each([
  ['opens a new skill', '/', '/skills/custom/tea'],
  ['leaves whoever has gone on meanwhile where they are', '/flows', '/flows'],
])('%s', async (_, wentTo, path) => {
  playBackend()
  let answer = () => {}
  vi.spyOn(workspaceSkillsApi, 'create').mockReturnValue(
    new Promise((resolve) => (answer = () => resolve({ slug: 'custom/tea', name: 'tea' }))),
  )
  const onOpenChange = vi.fn()
  const page = showPage(useNavigate, {
    screen: <CreateSkillDialog open onOpenChange={onOpenChange} existingSkills={[]} />,
  })
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: 'tea' } })
  fireEvent.change(screen.getByLabelText('Description'), { target: { value: 'For tea' } })
  fireEvent.click(screen.getByRole('button', { name: 'Create skill' }))
  await act(async () => page.value()(wentTo))
  answer()
  await waitFor(() => expect(onOpenChange).toHaveBeenCalledWith(false))
  // Whatever page it opens, it opens by now.
  await act(async () => {})
  await waitFor(() => expect(page.path()).toBe(path))
})
