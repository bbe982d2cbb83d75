import { beforeAll } from 'vitest'

/** Components are given as much time to show something as everything else is. */
beforeAll(async () => {
  if (typeof document === 'undefined') return
  const { configure } = await import('@testing-library/react')
  configure({ asyncUtilTimeout: 30_000 })
})
