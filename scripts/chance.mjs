/** Plays random runs: `npm run chance -- NAME [RUNS] [FIRST SEED]`, with the name of a test in `chance/`. */
import { spawnSync } from 'node:child_process'

import { ensurePackages, root } from './packages.mjs'

const [name, runs = '1000', seed = '1'] = process.argv.slice(2)
ensurePackages()
const { status } = spawnSync('npx', ['vitest', 'run', `chance/${name ?? ''}`, '--testTimeout=0'], {
  cwd: root,
  env: { ...process.env, ORVEL_CHANCE_RUNS: runs, ORVEL_CHANCE_SEED: seed },
  stdio: 'inherit',
  shell: process.platform === 'win32',
})
process.exitCode = status ?? 1
