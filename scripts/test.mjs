/** Sets up, then runs every check there is. One that fails doesn't keep the others from running. */
import { spawnSync } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { ensureChromium } from './chromium.mjs'
import { installFromDebian } from './debian.mjs'
import { ensurePackages, root } from './packages.mjs'
import { run } from './stop.mjs'

/** Version 150 let the code of strangers call servers, and never fetched a module that had been lost once. */
const OLDEST_CHROMIUM = 156

const total = { passed: 0, failed: 0 }

await run(async () => {
  ensurePackages()
  process.env.ORVEL_CHROMIUM = ensureChromium(OLDEST_CHROMIUM)
  // Without a display of their own, scenarios leave out what only a shown window does.
  if (spawnSync('Xvfb', ['-help']).error) installFromDebian('a virtual display', 'xvfb')
  // Without it, the test of projects with large files is left out.
  if (spawnSync('git', ['lfs', 'version']).status !== 0) installFromDebian('git-lfs', 'git-lfs')
  check('Types', 'types')
  check('Lint', 'lint')
  check('Format', 'format:check')
  runTests('Unit tests', 'unit')
  if (check('Build', 'build')) runTests('Scenarios', 'scenarios')
  console.log(`\n${total.passed} passed, ${total.failed} failed`)
  process.exitCode = total.failed > 0 ? 1 : 0
})

/** Runs one of the package's scripts; whether it ended well. */
function script(title, name, ...args) {
  console.log(`\n— ${title}`)
  const { status } = spawnSync('npm', ['run', '--silent', name, ...args], {
    cwd: root,
    // Tests read dates as an English machine writes them.
    env: { ...process.env, LC_ALL: 'C.UTF-8', LANGUAGE: 'en' },
    stdio: ['ignore', 'inherit', 'inherit'],
    shell: process.platform === 'win32',
  })
  return status === 0
}

function check(title, name) {
  const isGood = script(title, name)
  total[isGood ? 'passed' : 'failed'] += 1
  return isGood
}

/** Counts the single tests; a run that ends badly without a failed test counts as one. */
function runTests(title, name) {
  const folder = mkdtempSync(join(tmpdir(), 'orvel-test-'))
  const report = join(folder, 'report.json')
  const isGood = script(
    title,
    name,
    '--',
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${report}`,
  )
  const { numPassedTests = 0, numFailedTests = 0 } = existsSync(report)
    ? JSON.parse(readFileSync(report, 'utf8'))
    : {}
  rmSync(folder, { recursive: true })
  total.passed += numPassedTests
  total.failed += numFailedTests || (isGood ? 0 : 1)
}
