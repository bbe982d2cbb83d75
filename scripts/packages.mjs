import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

import { Stop } from './stop.mjs'

// An older Node must get as far as being told so.
export const root = fileURLToPath(new URL('..', import.meta.url))

const LEAST_NODE = [20, 19]

/** Installs what package-lock.json names, unless exactly that is there already. */
export function ensurePackages() {
  const [major, minor] = process.versions.node.split('.').map(Number)
  if (major < LEAST_NODE[0] || (major === LEAST_NODE[0] && minor < LEAST_NODE[1]))
    throw new Stop(`Orvel needs Node ${LEAST_NODE.join('.')} or later; this is ${process.versions.node}.`)
  if (hasLockedPackages()) return
  console.log('Installing packages …')
  const npm = spawnSync('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: root,
    stdio: ['ignore', 'inherit', 'inherit'],
    shell: process.platform === 'win32',
  })
  if (npm.status !== 0)
    throw new Stop('The packages could not be installed. What npm says above tells why; then try again.')
}

/** npm keeps its own record of what it installed: the same packages, without the project itself. */
function hasLockedPackages() {
  const installed = join(root, 'node_modules', '.package-lock.json')
  if (!existsSync(installed)) return false
  const versions = (file) =>
    Object.entries(JSON.parse(readFileSync(file, 'utf8')).packages)
      .filter(([path]) => path !== '')
      .map(([path, { version }]) => [path, version])
  const found = new Map(versions(installed))
  const wanted = JSON.parse(readFileSync(join(root, 'package-lock.json'), 'utf8')).packages
  return versions(join(root, 'package-lock.json')).every(
    ([path, version]) => found.get(path) === version || (!found.has(path) && wanted[path].optional),
  )
}
