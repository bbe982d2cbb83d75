/** Local agents in the running application. */
import { talkTo } from '@practice/workspace/testing'
import { expect, it, onTestFinished } from 'vitest'

import { startDesktop } from './kit/desktop'
import { signInToDesktop } from './kit/sign-in'

it('has a local thread answered by a process of this machine, which uses the application’s browser', async () => {
  const desktop = await startDesktop()
  onTestFinished(() => desktop.stop())
  const [account] = desktop.practice.sampleAccounts
  await signInToDesktop(desktop, account!)
  await desktop.page.getByRole('button', { name: 'Northwind' }).click()
  await expect.poll(desktop.readLog).toMatch(/\[local-agent:.+ready/)

  const workspace = talkTo(desktop.practice)
  const yara = await workspace.signIn(account!.email)
  const page = await workspace.listen(yara)
  const { body: projects } = await workspace.call('/api/projects', yara)
  const { body: thread } = await workspace.call(`/api/projects/${projects[0].id}/threads`, yara, {
    agent_type: 'local',
  })
  page.send({ type: 'subscribe', channel: 'chat', session_id: thread.session_id })
  page.send({ type: 'message', session_id: thread.session_id, content: 'Hello there' })
  const { data } = await page.next('message', (frame) => frame.data.role === 'assistant')
  expect(data).toMatchObject({ status: 'done', content: expect.stringContaining('Hello!') })
  await expect.poll(desktop.readLog).toContain(`session ${thread.session_id}: works on turn ${data.id}`)

  page.send({ type: 'message', session_id: thread.session_id, content: 'Order a notebook' })
  const order = await page.next('message', ({ data: { id, role } }) => role === 'assistant' && id !== data.id)
  expect(order.data).toMatchObject({
    status: 'done',
    content: expect.stringContaining('> Thank you, Northwind.'),
  })
})
