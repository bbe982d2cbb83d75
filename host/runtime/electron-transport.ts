/** The page's end of the wire under Electron, whose preload scripts run apart from the page's own. */
import { contextBridge, ipcRenderer } from 'electron'

import type { PageTransport } from './page-transport'

/** Electron rewrites the message of an error that a handler throws, so a failure travels as a value. */
export type Reply = { answer: unknown } | { failure: string }

export const createElectronTransport = (): PageTransport => ({
  platform: process.platform as PageTransport['platform'],
  versions: {
    runtime: process.versions.electron ?? '',
    engine: process.versions.chrome ?? '',
    script: process.versions.v8,
  },
  async invoke(name, args) {
    const reply: Reply = await ipcRenderer.invoke(name, ...args)
    if ('failure' in reply) throw new Error(reply.failure)
    return reply.answer
  },
  send: (name, args) => ipcRenderer.send(name, ...args),
  on(name, listener) {
    const heard = (_: unknown, ...values: unknown[]) => {
      try {
        listener(...values)
      } catch (error) {
        reportError(error) // and the other listeners still hear
      }
    }
    ipcRenderer.on(name, heard)
    return () => void ipcRenderer.off(name, heard)
  },
  expose: (name, value) => contextBridge.exposeInMainWorld(name, value),
})
