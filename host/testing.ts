/** The host over a runtime in memory, for the tests of its subjects. */
import { createServer, type AddressInfo } from 'node:net'

import type { DesktopBridge } from './bridge'
import { createDesktopBridge } from './bridge-client'
import { createHost, type Host } from './host'
import { rendererPageUrl } from './renderer-protocol'
import { TestRuntime, type TestRuntimeOptions, type TestWindow } from './runtime/testing'

export type TestHost = Omit<Host, 'runtime'> & { readonly runtime: TestRuntime }

/** A running host on which nothing is registered yet: a test hands it to the subject that it tests. */
export async function testHost({
  env = {},
  ...options
}: TestRuntimeOptions & { env?: Host['env'] } = {}): Promise<TestHost> {
  const runtime = new TestRuntime(options)
  await runtime.app.becomeReady()
  return createHost({ runtime, env, preload: '/test/app/build/preload.js' }) as TestHost
}

/** The bridge as the page of a window has it. */
export const pageBridge = (window: TestWindow): DesktopBridge =>
  createDesktopBridge(window.page.mainFrame.transport())

/** A window that shows the application's own pages. */
export function testWindow({ runtime }: TestHost): TestWindow {
  const window = runtime.createWindow({ width: 960, height: 720 })
  window.page.mainFrame.url = rendererPageUrl()
  return window
}

/** A port of this machine on which nothing listens. */
export async function freePort(): Promise<number> {
  const probe = createServer()
  await new Promise<void>((resolve) => probe.listen(0, '127.0.0.1', resolve))
  const { port } = probe.address() as AddressInfo
  await new Promise((resolve) => probe.close(resolve))
  return port
}
