// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { keepOffDisk } from './unstored-reads'

it('keeps what a package reads off the disk, and leaves all other requests alone', async () => {
  const fetch = vi.fn()
  vi.stubGlobal('fetch', fetch)
  // The stub has to be in place by now: `keepOffDisk` binds the `window.fetch` that it finds when
  // called.
  keepOffDisk('https://inbox.example/api')
  await window.fetch('https://inbox.example/api/notifications', { method: 'GET' })
  // `/apis` does not begin with `/api/`, so its options pass unchanged.
  await window.fetch('https://inbox.example/apis', { method: 'GET' })
  expect(fetch.mock.calls.map(([, options]) => options)).toEqual([
    { method: 'GET', cache: 'no-store' },
    { method: 'GET' },
  ])
})
