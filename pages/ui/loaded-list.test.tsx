// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { AtomRegistryProvider } from '@/core/atom-registry'
import { useCachedQuery } from '@/core/query/use-cached-query'
import { queryClient } from '@/core/query/query-cache'
import { LoadedList } from './loaded-list'

// Both rows use the key `flows`. If the first row's answer stayed in the cache, the second would
// start with "Digest" and not with "Loading flows".
afterEach(() => {
  cleanup()
  queryClient.removeQueries()
})

/**
 * Answers queued with the `Once` methods are used up in order, one for each call, so the order of
 * queueing decides what each read gets.
 */
const answers = vi.fn<() => Promise<string[]>>()

function Flows({ inline }: { inline: boolean }) {
  const query = useCachedQuery({ queryKey: ['flows'], queryFn: answers })
  const flows = query.data ?? []
  return (
    <LoadedList inline={inline} query={query} name="flows" items={flows} empty="No flows yet">
      {flows.join()}
    </LoadedList>
  )
}

test.each([{ inline: true }, { inline: false }])(
  'a list is empty once an answer says so, and stays when later ones fail: %j',
  async ({ inline }) => {
    answers.mockRejectedValueOnce(new Error('Away')).mockRejectedValueOnce(new Error('Away'))
    const { container } = render(<Flows inline={inline} />, { wrapper: AtomRegistryProvider })
    expect(container.textContent).toMatch(/^Loading flows/)
    const retry = await screen.findByRole('button', { name: 'Try again' })
    expect(screen.getByRole('alert').textContent).toMatch(/^Couldn't load flows/)

    retry.focus()
    fireEvent.click(retry)
    // The button is drawn only in the failed state. That the same element is busy and still
    // focused shows that the list didn't go back to "Loading" during the second read.
    expect([retry.getAttribute('aria-busy'), document.activeElement]).toEqual(['true', retry])
    await expect.poll(() => retry.getAttribute('aria-busy')).toBeNull()
    answers.mockResolvedValueOnce([])
    fireEvent.click(retry)
    await expect.poll(() => container.textContent).toBe('No flows yet')

    const read = () => queryClient.invalidateQueries({ queryKey: ['flows'] })
    answers.mockResolvedValueOnce(['Digest'])
    await read()
    await expect.poll(() => container.textContent).toBe('Digest')
    answers.mockRejectedValueOnce(new Error('Away'))
    // This resolves even when the read fails, so the next line looks at the list after the
    // failure.
    await read()
    expect(container.textContent).toBe('Digest')
  },
)
