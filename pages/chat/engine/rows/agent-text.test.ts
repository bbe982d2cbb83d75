/*
 * Checks that think tags vanish while the words between them stay.
 */
import { expect, it } from 'vitest'
import { keepsPace } from '@/core/markup/testing'
import { cleanAgentText } from './agent-text'

it('leaves out the marks of thoughts, also from a long text that never closes them', () => {
  expect(cleanAgentText('<think>Hm.</think> Yes <mm:think depth="1">&</mm:think> no<think a')).toBe(
    'Hm. Yes & no',
  )
  // Stays fast because each match attempt gives up at the next opening bracket.
  expect(keepsPace(cleanAgentText, '<think '.repeat(30_000))).toBe(true)
})
