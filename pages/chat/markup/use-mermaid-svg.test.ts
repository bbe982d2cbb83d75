// @vitest-environment happy-dom
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import * as mermaidRender from './mermaid-render'
import { useMermaidSvg } from './use-mermaid-svg'

afterEach(cleanup)

it('calls a source wrong that is no diagram, also where its beginning is drawn later', async () => {
  // Holds back the answer to each source, so that the test can give them in the reverse order.
  const answers = new Map<string, (svg: string | null) => void>()
  const renderDiagram = vi
    .spyOn(mermaidRender, 'renderDiagram')
    .mockImplementation((_theme, source) => new Promise((resolve) => answers.set(source, resolve)))
  const { result, rerender } = renderHook(({ source, live }) => useMermaidSvg(source, false, live), {
    initialProps: { source: 'A-->B', live: true },
  })
  // Rendering starts only after a delay, and a new source clears the timer: without this wait the
  // first source would never be asked for.
  await vi.waitFor(() => expect(answers.size).toBe(1))
  rerender({ source: 'A-->B ???', live: false })
  await vi.waitFor(() => expect(answers.size).toBe(2))
  await act(async () => answers.get('A-->B ???')!(null))
  // The effect that asked for this has been cleaned up, so its late drawing must not replace the
  // failure already noted.
  await act(async () => answers.get('A-->B')!('<svg/>'))
  expect(result.current).toEqual({ svg: '', invalid: true })
  renderDiagram.mockRestore()
})
