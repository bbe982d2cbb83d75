/*
 * Checks the notice's sentence for one to four missing people, with its verb and its shortened
 * list of names.
 */
import { expect, test } from 'vitest'
import { groupMentionNoticeText } from './group-mention-notice'

test.each([
  [['ann'], "Ann from @design isn't in this topic, so they weren't notified."],
  [['ann', ''], "Ann and Someone from @design aren't in this topic, so they weren't notified."],
  [['ann', 'ben', 'cleo'], "Ann, ben and cleo from @design aren't in this topic, so they weren't notified."],
  [
    ['ann', 'ben', 'c', 'd'],
    "Ann, ben and 2 others from @design aren't in this topic, so they weren't notified.",
  ],
])('of %j the author reads: %s', (names, sentence) => {
  const missing = names.map((name) => ({ userId: name, name }))
  // Just 'ann' is known here, so the others keep the name from the notice, and the empty one
  // becomes 'Someone'.
  const nameOf = (id: string) => (id === 'ann' ? 'Ann' : undefined)
  expect(groupMentionNoticeText({ groupId: 'g', groupName: 'design', missing }, 'topic', nameOf)).toBe(
    sentence,
  )
})
