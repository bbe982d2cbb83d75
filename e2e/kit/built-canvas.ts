/*
 * Puts a canvas with the given script as its only file into the practice world and answers its
 * path. It hangs on the first message of an existing sample conversation, which is found by title,
 * so that conversation must exist and have a message.
 */
import { addCanvas } from '@practice/workspace/canvases/canvas-tool'
import type { WebApp } from './web-app'

/** Answers the address of a canvas of this script. */
export function buildCanvas(app: WebApp, script: string): string {
  const { world } = app.practice
  const conversation = [...world.conversations.values()].find(({ title }) => title === 'Numbers for week 14')!
  const id = crypto.randomUUID()
  const files = { 'app.jsx': script }
  const question = world.messages.get(conversation.id)![0]!
  addCanvas(
    world,
    { conversation, question },
    { id, name: 'Trap', description: '', icon: '', files, actions: [] },
  )
  return `/canvas/${id}`
}
