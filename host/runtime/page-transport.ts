/**
 * What a runtime gives to the preload script of a page: the page's end of the wire. The chromium layer runs
 * the script with `pageTransport` in its scope; under Electron the script's own entry builds one.
 */
import type { ApplicationFacts, Remove } from './runtime'

export interface PageTransport {
  readonly platform: ApplicationFacts['platform']
  readonly versions: ApplicationFacts['versions']
  /** Rejects with an error that carries the host's message unchanged. */
  invoke(name: string, args: unknown[]): Promise<unknown>
  send(name: string, args: unknown[]): void
  on(name: string, listener: (...values: unknown[]) => void): Remove
  /** Places the value as a global of the page, before any script of the page runs. */
  expose(name: string, value: unknown): void
}
