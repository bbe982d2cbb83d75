// @vitest-environment happy-dom
import { act, cleanup, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import { useDashboardOutletContext } from './outlet-context'
import { InShell, shellWith } from './testing'

// Takes the page out of the document after a test, so that no later query finds its heading.
afterEach(cleanup)

test('a page is redrawn with what it reads of the shell, and with nothing else', () => {
  const shell = shellWith({ orgName: 'Fjord', unreadByKey: {} })
  const draw = vi.fn()
  function Page() {
    const name = useDashboardOutletContext(({ orgName }) => orgName)
    draw()
    return <h1>{name}</h1>
  }
  render(
    <MemoryRouter>
      <InShell shell={shell}>
        <Page />
      </InShell>
    </MemoryRouter>,
  )
  // The copy keeps the same `orgName`, so the value that the page selects is unchanged.
  act(() => shell.set({ ...shell.get(), unreadByKey: { channel: 1 } }))
  // The one call is the first drawing. It has to be counted here, before the name changes below
  // and the page is drawn again.
  expect(draw).toHaveBeenCalledTimes(1)

  act(() => shell.set({ ...shell.get(), orgName: 'Fjord & Co' }))
  expect(screen.getByRole('heading').textContent).toBe('Fjord & Co')
})
