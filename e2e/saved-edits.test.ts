/** What people change is saved, however soon they leave. */
import { stableId } from '@practice/workspace/world'
import { expect, it } from 'vitest'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

it('sends the last choice though the page closes while an earlier one is being saved', async () => {
  const page = await app.enter()
  const { world } = app.practice
  const project = world.projects.get(stableId('project storefront'))!
  const order = { path: `/projects/${project.id}`, method: 'PUT', delay: 600_000, status: 500 }
  await app.pull('next-calls', order)

  await page.goto(`/p/${project.id}/new`)
  await page.getByRole('button', { name: 'Project settings' }).click()
  const choose = (color: string) => page.getByRole('button', { name: color, exact: true }).click()
  await Promise.all([page.waitForRequest((request) => request.method() === 'PUT'), choose('Pink')])
  await choose('Amber')
  expect(project.meta?.color).not.toBe('amber')
  await page.goto('about:blank')
  await expect.poll(() => world.projects.get(project.id)?.meta?.color).toBe('amber')
})
