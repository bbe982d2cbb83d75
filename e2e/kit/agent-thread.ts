import { addConversation, addMessage } from '@practice/workspace/talks/conversations'
import type { WebApp } from './web-app'

/** A new thread in a project without a repository, where an agent has given the answer. */
export async function openAgentThread(app: WebApp, answer: string) {
  const { world } = app.practice
  const project = [...world.projects.values()].find(({ name }) => name === 'Weekly numbers')!
  const thread = addConversation(world, {
    kind: 'agent',
    title: 'Opening hours',
    company_id: project.company_id,
    project_id: project.id,
    created_by: project.created_by,
  })
  addMessage(world, thread, { role: 'assistant', content: answer })
  const page = await app.enter()
  await page.goto(`/p/${project.id}/${thread.id}`)
  await page.getByText('Ready.').waitFor()
  return { page, projectId: project.id, panel: page.getByRole('complementary', { name: 'Artifacts' }) }
}
