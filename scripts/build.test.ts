/*
 * Runs a copy of the build script in a throwaway project and counts what it logs: one line stands
 * for a build, none for a script found up to date. Three runs follow one another on the same
 * folder, so each depends on the state that the one before has left.
 */
import { cpSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'

it('builds a script anew when any file has changed that its bundler has read, and only then', async () => {
  const root = mkdtempSync(join(tmpdir(), 'orvel-build-'))
  onTestFinished(() => rmSync(root, { recursive: true }))
  const write = (path: string, text: string) => {
    mkdirSync(dirname(join(root, path)), { recursive: true })
    writeFileSync(join(root, path), text)
  }
  // packages.mjs takes the folder above its own as `root`, so its copy points to the temporary
  // project.
  for (const name of ['build.mjs', 'packages.mjs', 'stop.mjs'])
    cpSync(resolve('scripts', name), join(root, 'scripts', name))
  symlinkSync(resolve('node_modules'), join(root, 'node_modules'))
  write('package-lock.json', '{}')
  write('tsconfig.json', '{}')
  write(
    'practice/chrome-host/main.ts',
    "import { word } from '../../pages/core/markup/word'\nconsole.log(word)",
  )
  write('pages/core/markup/word.ts', "export const word = 'old'")
  write('practice/other.ts', '')

  const told = vi.spyOn(console, 'log').mockReturnValue(undefined)
  const { buildStale } = await import(/* @vite-ignore */ join(root, 'scripts/build.mjs'))
  const builds = async () => {
    told.mockClear()
    await buildStale(['chrome-host.js'])
    return told.mock.calls.length
  }
  expect(await builds()).toBe(1)
  // It lies in `practice/` too, but main.ts doesn't import it.
  write('practice/other.ts', 'changed, and read by nobody')
  expect(await builds()).toBe(0)
  write('pages/core/markup/word.ts', "export const word = 'newer'")
  expect(await builds()).toBe(1)
})
