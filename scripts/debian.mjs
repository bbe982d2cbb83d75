import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'

/** Installs packages where this user may; whoever asks has to look whether they are there now. */
export function installFromDebian(title, ...packages) {
  const mayInstall =
    process.platform === 'linux' && process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')
  if (!mayInstall) return
  console.log(`Installing ${title} …`)
  apt('update')
  apt('install', '--yes', '--no-install-recommends', ...packages)
}

const apt = (...args) =>
  spawnSync('apt-get', ['--quiet=2', ...args], {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  })
