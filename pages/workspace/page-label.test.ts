/*
 * Runs a table of paths through the labelling function with a few fixed names, and compares both
 * the label and whether it is known.
 */
import { expect, it } from 'vitest'
import { shellPageLabel } from './page-label'

/**
 * An id that isn't in the table gives undefined, as for a thing that isn't loaded.
 */
const nameOf = (names: Record<string, string>) => (id: string) => names[id]
const names = {
  project: nameOf({ p1: ' Storefront ' }),
  thread: nameOf({ t1: 'Faster checkout', t2: '' }),
  topic: nameOf({ c1: 'launch' }),
  dm: nameOf({ d1: 'Mina' }),
  skill: nameOf({ 'writing/notes': 'release-notes' }),
}

// A third entry of false marks a fallback label. For "/p/p1/t9" the thread has no name, so the
// project's stands in and counts as not known; "t2" has an empty title, which is known and reads
// "New agent".
it.each([
  ['/', 'Home'],
  ['/getting-started', 'Getting started'],
  ['/settings/team-members', 'Team Members'],
  ['/settings/appearance', 'Appearance'],
  ['/settings/nope', 'Settings'],
  ['/notifications/n1', 'Notifications'],
  ['/canvas/x', 'Canvas'],
  ['/logs', 'Activity'],
  ['/flows', 'Flows'],
  ['/flows/f1', 'Flow builder'],
  ['/skills/writing/notes', 'Release Notes'],
  ['/skills/writing/notes/edit', 'Edit Release Notes'],
  ['/p/p1', 'Storefront'],
  ['/p/p1/new', 'New agent'],
  ['/p/p1/t1', 'Faster checkout'],
  ['/p/p1/t2', 'New agent'],
  ['/p/p1/t9', 'Storefront', false],
  ['/p/p9/t9', 'Thread', false],
  ['/p/p9', 'Project', false],
  ['/topics/c1', 'launch'],
  ['/topics/c9', 'Channel', false],
  ['/threads/t9', 'Thread', false],
  ['/dms/d1', 'Mina'],
  ['/dms/d9', 'Direct message', false],
  ['/some/other', 'some / other'],
])('%s is called %s', (path, label, isKnown = true) => {
  expect(shellPageLabel(path, names)).toEqual({ label, isKnown })
})
