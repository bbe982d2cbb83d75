/*
 * Fills the practice workspace with agent threads by writing to its world directly, without going
 * through the pages. Both exported helpers begin with a new conversation in the same project; one
 * writes a whole dated talk into it, the other adds answers and opens the thread in the browser.
 */
import { addConversation, addMessage } from '@practice/workspace/talks/conversations'
import { newId, stableId, type World } from '@practice/workspace/world'
import type { WebApp } from './web-app'

const YARA = stableId('user yara')

/** A new one, in a project without a repository. */
function addThread(world: World, title: string) {
  const project_id = stableId('project numbers')
  const { company_id } = world.projects.get(project_id)!
  return addConversation(world, { kind: 'agent', title, company_id, project_id, created_by: YARA })
}

/** A thread in which Yara and an agent take turns. */
export function addTalk(world: World, title: string, length: number, contentOf: (place: number) => string) {
  const thread = addThread(world, title)
  // Places the talk in the past, a minute between messages. With a length of 3 at 12:00 it begins
  // at 11:56 and its last message is from 11:58, so nothing lies in the future.
  const begun = Date.now() - (length + 1) * 60_000
  const messages = Array.from({ length }, (_, n) => ({
    id: newId(),
    role: n % 2 ? ('assistant' as const) : ('user' as const),
    content: contentOf(n),
    timestamp: new Date(begun + n * 60_000).toISOString(),
    status: 'done' as const,
    reactions: [],
    ...(n % 2 === 0 && { sender_user_id: YARA, sender_name: 'Yara Olsen' }),
  }))
  // Sets the thread's whole list at once, which keeps the timestamps made above and replaces any
  // messages it had.
  world.messages.set(thread.id, messages)
  return { thread, messages, path: `/p/${thread.project_id}/${thread.id}` }
}

/** A thread in which an agent has given these answers. */
export async function openAgentThread(app: WebApp, ...answers: string[]) {
  const { world } = app.practice
  const thread = addThread(world, 'Opening hours')
  for (const content of answers) addMessage(world, thread, { role: 'assistant', content })
  const page = await app.enter()
  await page.goto(`/p/${thread.project_id}/${thread.id}`)
  await page.locator('[data-message-id]').last().waitFor()
  return { page, thread, panel: page.getByRole('complementary', { name: 'Artifacts' }) }
}
