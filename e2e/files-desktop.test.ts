/** Files on the user's disk, where agents and people write into the same ones. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

import { expect, it } from 'vitest'

import { sharedDesktop } from './kit/shared-desktop'
import { openLocalThread } from './kit/local-thread'

const desktop = await sharedDesktop()

it('keeps each word that is typed while an agent writes the file', async () => {
  const { page, home } = desktop
  const { yara, projectId, threadId, sessionId, ask } = await openLocalThread(desktop)
  // The path is put together from the ids that the thread was opened with, and ends in the
  // session's own worktree. The last check reads the file there on disk, so it doesn't depend on
  // what the editor shows.
  const worktree = join(home, '.orvel/workspace', yara.companyId, projectId, '.orvel/worktrees', sessionId)

  await ask('Write “One” to notes.md')
  await page.evaluate((address) => location.assign(address), `#/p/${projectId}/${threadId}`)
  await page.getByRole('tab', { name: 'Files' }).click()
  await page.getByRole('treeitem', { name: 'notes.md · Added' }).click()
  await page.getByRole('button', { name: 'Switch to Code view' }).click()
  await page.getByRole('textbox', { name: 'notes.md' }).focus()
  await page.keyboard.press('Control+Home')
  await page.keyboard.type('My own ')
  await ask('Write “Two” to notes.md')
  await page.getByText('Somebody else has changed this file too.').waitFor()
  // Nothing is clicked between the two halves, so these letters land where the caret stood when
  // the agent wrote. “My own ” and “words: ” thus meet before “One”, and “Keep mine” puts exactly
  // that on disk instead of “Two”.
  await page.keyboard.type('words: ')
  await page.keyboard.press('Control+s')
  await page.getByRole('button', { name: 'Keep mine' }).click()
  await expect.poll(() => readFileSync(join(worktree, 'notes.md'), 'utf8')).toContain('My own words: One')
})
