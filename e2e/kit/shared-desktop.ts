import { afterAll } from 'vitest'
import { type Desktop, type DesktopOptions, startDesktop } from './desktop'

/** One for all scenarios of a file. */
export async function sharedDesktop(options?: DesktopOptions): Promise<Desktop> {
  const desktop = await startDesktop(options)
  afterAll(() => desktop.stop())
  return desktop
}
