import { addConversation, addMessage } from '@practice/workspace/talks/conversations'
import { stableId } from '@practice/workspace/world'
import type { WebApp } from './web-app'

/** A new thread in a project without a repository, where an agent has given these answers. */
export async function openAgentThread(app: WebApp, ...answers: string[]) {
  const { world } = app.practice
  const project_id = stableId('project numbers')
  const { company_id, created_by } = world.projects.get(project_id)!
  const given = { title: 'Opening hours', company_id, project_id, created_by }
  const thread = addConversation(world, { kind: 'agent', ...given })
  for (const content of answers) addMessage(world, thread, { role: 'assistant', content })
  const page = await app.enter()
  await page.goto(`/p/${project_id}/${thread.id}`)
  await page.locator('[data-message-id]').last().waitFor()
  return { page, thread, panel: page.getByRole('complementary', { name: 'Artifacts' }) }
}
