/** How the agent here takes a message that names a skill: it reads the skill, and goes by its steps. */
import type { Move } from './agent-script'
import { say, tool } from './agent-showcases'
import { skillText } from '../resources/skills'
import type { Caller } from '../http/call'

export function skillMoves(caller: Caller, message: string): Move[] | undefined {
  const slug = /<<skill:([^>]+)>>/.exec(message)?.[1]
  const text = slug && skillText(caller, slug)
  if (!text) return undefined
  const rules = text.replace(/^---\n.*?\n---\n/s, '').trim()
  return [
    tool('read', { path: `skills/${slug}/SKILL.md` }, text),
    say(
      `I go by the skill **${slug.split('/').at(-1)}**, which says:\n\n${rules.replaceAll(/^/gm, '> ')}\n\n` +
        'Change it, and my next answer follows.',
    ),
  ]
}
