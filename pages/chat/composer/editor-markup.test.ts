// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { IntegrationConnection, OrgUser } from '@/core/records'
import { type ChipLookups, loadMarkupIntoEditor, serializeEditor, updateMentions } from './editor-markup'

/**
 * The state before any list has arrived.
 */
const nothing: ChipLookups = {
  orgUsers: [],
  skills: [],
  connections: [],
  getLogo: () => undefined,
  channels: [],
}
/**
 * The user's name contains tags to prove that names are shown as text and not read as HTML. The
 * connection's label has spaces around it, which must not appear in the chip.
 */
const known: ChipLookups = {
  ...nothing,
  orgUsers: [
    { id: 'u1', name: '<b>Ana</b>', email: 'ana@x.de', groups: [{ id: 'g1', name: 'Design' }] } as OrgUser,
  ],
  skills: [{ slug: 'team/deploy', name: 'deploy-it' }],
  connections: [{ provider: 'slack', connection_id: 'c1', label: ' Sales ' } as IntegrationConnection],
  channels: [{ id: 't1', title: 'dev' }],
}

function load(markup: string, lookups = known) {
  const editor = document.createElement('div')
  loadMarkupIntoEditor(editor, markup, lookups)
  return editor
}

// Each row is checked in both directions. Unknown groups of letters are not dropped: a missing
// channel or skill still becomes a chip that keeps its id, and the schedule and page tokens stay
// as raw text.
test.each([
  ['hi <<user:u1>>\u00a0!', 'hi @<b>Ana</b>\u00a0!'],
  ['<<orvel>> <<all>> <<chrome>> <<build_canvas>>', '@Orvel @all Chrome canvas'],
  ['<<group:g1>> <<channel:t1>> <<channel:gone>>', '@Design #dev #channel'],
  ['<<file:src/>> <<file:docs/plan.md>>', '@src/ @plan.md'],
  ['<<skill:team/deploy>> <<skill:team/gone>>', '/Deploy It /gone'],
  ['<<connection:slack:c1>>', 'Sales'],
  ['<<canvas:4f>>', 'Canvas'],
  ['<<browser_tab:t1:%7B%22url%22%3A%22https%3A%2F%2Fx.de%2F%22%2C%22title%22%3A%22X%22%7D>>', 'X'],
  ['<<schedule:s1>> <<page:settings>>', '<<schedule:s1>> <<page:settings>>'],
  ['a\n\nb', 'a\n\nb'],
])('%j shows as %j and is written back as it was', (markup, shown) => {
  const editor = load(markup)
  expect(editor.textContent).toBe(shown)
  expect(serializeEditor(editor)).toBe(markup)
})

test('what the lists do not know stands as text until they do', () => {
  const markup = 'for <<user:u1>> by <<connection:slack:c1>> in <<channel:t1>>'
  const editor = load(markup, nothing)
  expect(editor.textContent).toBe('for @u1 by Slack in #channel')
  // The channel is a chip even without its name, so its token survives, while the person and the
  // connection are written as the plain words that stand in for them.
  expect(serializeEditor(editor)).toBe('for @u1 by Slack in <<channel:t1>>')
  expect(updateMentions(editor, known)).toBe(true)
  expect(editor.textContent).toBe('for @<b>Ana</b> by Sales in #dev')
  expect(serializeEditor(editor)).toBe(markup)
  expect(updateMentions(editor, known)).toBe(false)
})

test('blocks and line breaks of the browser become lines', () => {
  const editor = document.createElement('div')
  editor.innerHTML = '<div>x</div><p>y<br>z</p><span data-mention-type="canvas">no id</span>'
  // Each block adds a line break before itself, and the very first one is dropped. The span says
  // that it is a canvas but has no id, so its words are kept.
  expect(serializeEditor(editor)).toBe('x\ny\nzno id')
})
