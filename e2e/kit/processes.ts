/** The processes of a running host, as Linux tells them. */
import { readdirSync, readFileSync } from 'node:fs'

import type { RunningHost } from './host'

/** All that name the host's home folder. */
export const processesOf = ({ home }: RunningHost): string[] =>
  readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .filter((pid) => read(pid, 'cmdline').includes(home))

/** A browser that the host itself has started, by the data folder that it works in. */
export const browserOf = (host: RunningHost, folder: string): number =>
  Number(
    processesOf(host).find(
      (pid) => parentOf(pid) === host.process.pid && read(pid, 'cmdline').includes(`/${folder}`),
    ),
  )

const parentOf = (pid: string) => Number(/^PPid:\s*(\d+)$/m.exec(read(pid, 'status'))?.[1])

function read(pid: string, file: 'cmdline' | 'status') {
  try {
    return readFileSync(`/proc/${pid}/${file}`, 'utf8')
  } catch {
    return '' // it has just ended
  }
}
