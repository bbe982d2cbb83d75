// @vitest-environment happy-dom
import { act } from '@testing-library/react'
import { expect, it } from 'vitest'
import type { WorkspaceSkill } from '@/core/records'
import { showPage } from '@/workspace/testing'
import type { ComposerField } from './composer-field'
import { useSuggestions } from './use-suggestions'

const skills = [{ slug: 'team/deploy', name: 'deploy' }] as WorkspaceSkill[]

/**
 * Puts the text into a bare element with the caret at its end, opens the menu on it, and answers
 * with a way to press keys and see what came of them.
 */
function write(text: string) {
  const element = document.body.appendChild(document.createElement('div'))
  element.textContent = text
  const replaced: string[] = []
  const field = {
    element,
    // Notes the stretch of text that a chip would replace, in place of changing the element.
    replaceWithChip: (_text: Text, start: number, end: number) => replaced.push(text.slice(start, end)),
  } as unknown as ComposerField
  const options = {
    field: () => field,
    lookups: { orgUsers: [], skills, connections: [], getLogo: () => undefined, channels: [] },
    projectId: null,
    enableSkills: true,
  }
  const { value, path } = showPage(() => useSuggestions(options))
  document.getSelection()!.setPosition(element.firstChild, text.length)
  act(() => value().detectMenuTrigger())
  const press = (key: string) => {
    let isForMenu = false
    // Asks for the hook's value at each press, since handleKey belongs to the render that made it.
    act(() => void (isForMenu = value().handleKey(key)))
    return isForMenu
  }
  return { press, path, replaced }
}

it('picks the first skill of the name that was typed', () => {
  const { press, replaced } = write('Please /dep')
  expect(press('Enter')).toBe(true)
  // The slash is at 7 and the query has three letters, so 7 to 7 + 1 + 3 = 11 is cut out.
  expect(replaced).toEqual(['/dep'])
})

it('leaves Enter to the message where a path is no skill, and still leads to the skills', () => {
  const { press, path } = write('Look into /var/log')
  expect(press('Enter')).toBe(false)
  expect(path()).toBe('/')
  // Goes from no entry (-1) to the first, which leads to the skills.
  press('ArrowDown')
  expect(press('Enter')).toBe(true)
  expect(path()).toBe('/skills')
})
