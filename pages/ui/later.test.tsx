// @vitest-environment happy-dom
import { render, screen, waitFor } from '@testing-library/react'
import { Suspense } from 'react'
import { expect, test, vi } from 'vitest'
import { fetchExpected, later } from './later'

// The loaders are `vi.fn` mocks, so their call counts show when code is fetched, apart from when
// it is drawn.
test('a component comes when it is drawn, and draws at once when it was expected', async () => {
  const load = (text: string) => vi.fn(async () => ({ Part: () => <p>{text}</p> }))
  const [expected, unexpected] = [load('at hand'), load('fetched')]
  const Expected = later(expected, 'Part')
  const Unexpected = later(unexpected, 'Part', { isExpected: false })

  // Only a component made with `isExpected` left at true is in the shared set, so this calls the
  // first loader and not the second.
  await fetchExpected()
  expect([expected, unexpected].map((one) => one.mock.calls.length)).toEqual([1, 0])
  render(
    <>
      <Suspense fallback="waiting">
        <Expected />
      </Suspense>
      <Suspense fallback="waiting">
        <Unexpected />
      </Suspense>
    </>,
  )
  // Found without awaiting: `Later` takes the fetched component as its first state, so nothing
  // suspends. The other one goes through `lazy` and still shows its fallback at this moment.
  screen.getByText('at hand')
  expect(screen.queryByText('fetched')).toBeNull()
  await screen.findByText('fetched')
})

test('what could not be fetched says so in its place alone, and comes once it can', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.stubGlobal('fetch', vi.fn<typeof fetch>().mockRejectedValue(new TypeError('Failed to fetch')))
  // The loader reads this at each call, so setting it to false lets the next retry succeed without
  // drawing again.
  let isLineGone = true
  const Part = later(async () => {
    if (isLineGone) throw new TypeError('Failed to fetch dynamically imported module')
    return { Part: () => <p>fetched</p> }
  }, 'Part')
  const { container, unmount } = render(
    <>
      <p>the rest</p>
      <Suspense>
        <Part />
      </Suspense>
    </>,
  )
  await screen.findByText("This can't be loaded yet.")
  screen.getByText('the rest')
  isLineGone = false
  // A retry comes `RETRY_MS`, 2 seconds, after a failure, which is longer than `waitFor` waits by
  // default. The exact text also shows that the notice has gone.
  await waitFor(() => expect(container.textContent).toBe('the restfetched'), { timeout: 10_000 })
  unmount()
  // The fetched component is kept in the closure of `later`, not in the state of what was
  // unmounted, so a new mount draws it at once and needs no `Suspense`.
  expect(render(<Part />).container.textContent).toBe('fetched')
})

test('where nobody writes, code that can’t come leaves the keyboard where it is', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.stubGlobal('fetch', vi.fn<typeof fetch>().mockRejectedValue(new TypeError('Failed to fetch')))
  // The type arguments are written out because a loader that only rejects gives nothing to infer
  // the props from.
  const Part = later<'Part', object>(() => Promise.reject(new Error('Not found')), 'Part')
  const { unmount } = render(
    <>
      <button type="button">Next</button>
      <Suspense>
        <Part />
      </Suspense>
    </>,
  )
  const button = screen.getByRole('button')
  button.focus()
  await screen.findByText("This can't be loaded yet.")
  expect(document.activeElement).toBe(button)
  // This loader never succeeds, so the retries end only by unmounting: the cleanup clears
  // `isShown`, which is read after each wait.
  unmount()
})

test.each([
  ['/assets/index-2.js', 'A newer version of Orvel is available.'],
  ['/assets/index-1.js', "This couldn't be loaded."],
])('where %s is served, it says “%s”', async (served, sentence) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Plays the script that the page was started with. The first row serves another file name, the
  // second row the same one.
  const own = { src: `${location.origin}/assets/index-1.js` } as unknown as Element
  vi.spyOn(document, 'querySelector').mockReturnValue(own)
  const start = `<script type="module" crossorigin src="${served}"></script>`
  // Each call makes a new `Response`, since a body can be read only once and a retry may ask
  // again.
  vi.stubGlobal(
    'fetch',
    vi.fn<typeof fetch>(async () => new Response(start)),
  )
  const Part = later<'Part', object>(() => Promise.reject(new Error('Not found')), 'Part')
  const { container, unmount } = render(
    <Suspense>
      <Part />
    </Suspense>,
  )
  await waitFor(() => expect(container.textContent).toBe(`${sentence}Reload`))
  unmount()
  // `document.querySelector` answers with the same script for every selector until it is restored.
  vi.restoreAllMocks()
})
