/** Files on the user's disk, where agents and people write into the same ones. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

import { talkTo } from '@practice/workspace/testing'
import { expect, it, onTestFinished } from 'vitest'

import { startDesktop } from './kit/desktop'
import { signInToDesktop } from './kit/sign-in'

it('keeps each word that is typed while an agent writes the file', async () => {
  const desktop = await startDesktop()
  onTestFinished(() => desktop.stop())
  const { page, practice, home, readLog } = desktop
  const [account] = practice.sampleAccounts
  await signInToDesktop(desktop, account!)
  await page.getByRole('button', { name: 'Northwind' }).click()
  await expect.poll(readLog).toMatch(/\[local-agent:.+ready/)

  const workspace = talkTo(practice)
  const yara = await workspace.signIn(account!.email)
  const { body: projects } = await workspace.call('/api/projects', yara)
  const { id: projectId } = projects.find(({ name }: { name: string }) => name === 'Storefront')
  const { body: thread } = await workspace.call(`/api/projects/${projectId}/threads`, yara, {
    agent_type: 'local',
  })
  const { id: threadId, session_id: sessionId } = thread
  const socket = await workspace.listen(yara)
  socket.send({ type: 'subscribe', channel: 'chat', session_id: sessionId })
  const have = async (content: string) => {
    socket.send({ type: 'message', session_id: sessionId, content })
    await socket.next('message', ({ data }) => data.role === 'assistant' && data.status === 'done')
  }
  const worktree = join(home, '.orvel/workspace', yara.companyId, projectId, '.orvel/worktrees', sessionId)

  await have('Write “One” to notes.md')
  await page.evaluate((address) => location.assign(address), `#/p/${projectId}/${threadId}`)
  await page.getByRole('tab', { name: 'Files' }).click()
  await page.getByRole('treeitem', { name: 'notes.md · Added' }).click()
  await page.getByRole('button', { name: 'Switch to Code view' }).click()
  await page.getByRole('textbox', { name: 'notes.md' }).focus()
  await page.keyboard.press('Control+Home')
  await page.keyboard.type('My own ')
  await have('Write “Two” to notes.md')
  await page.getByText('Somebody else has changed this file too.').waitFor()
  await page.keyboard.type('words: ')
  await page.keyboard.press('Control+s')
  await page.getByRole('button', { name: 'Keep mine' }).click()
  await expect
    .poll(() => readFileSync(join(worktree, 'notes.md'), 'utf8'))
    .toContain('My own words: Write “One”')
})
