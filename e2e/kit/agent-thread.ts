import { addConversation, addMessage } from '@practice/workspace/talks/conversations'
import type { WebApp } from './web-app'

/** A new thread in a project without a repository, where an agent has given these answers. */
export async function openAgentThread(app: WebApp, ...answers: string[]) {
  const { world } = app.practice
  const project = [...world.projects.values()].find(({ name }) => name === 'Weekly numbers')!
  const { id: project_id, company_id, created_by } = project
  const given = { title: 'Opening hours', company_id, project_id, created_by }
  const thread = addConversation(world, { kind: 'agent', ...given })
  for (const content of answers) addMessage(world, thread, { role: 'assistant', content })
  const page = await app.enter()
  await page.goto(`/p/${project_id}/${thread.id}`)
  await page.locator('[data-message-id]').last().waitFor()
  return { page, thread, panel: page.getByRole('complementary', { name: 'Artifacts' }) }
}
