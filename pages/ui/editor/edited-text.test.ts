/*
 * Checks that `EditedText` tells the page a text that is exact to the byte, and that it can tell
 * the page's late echoes from a new text. A small model in memory takes the editor's part and
 * calls its listener at once, on typing and on `setValue`. Each test edits whole lines through
 * `replace` and compares what was told or what the model holds.
 */
import { expect, it } from 'vitest'
import { EditedText } from './edited-text'
import type { LineChange } from './line-endings'

/** As the editor keeps a text: lines that all end alike, and no byte order mark. */
function modelOf(content: string) {
  let lines = content.replace(/^\uFEFF/, '').split(/\r\n|\r|\n/)
  const mark = content.startsWith('\uFEFF') ? '\uFEFF' : ''
  const ending = content.includes('\r\n') ? '\r\n' : '\n'
  let version = 1
  let listener = (_event: { changes: LineChange[] }) => {}
  return {
    getAlternativeVersionId: () => version,
    getEOL: () => ending,
    getLinesContent: () => lines,
    getValue: () => mark + lines.join(ending),
    // Calls the listener too, as a real model does. `EditedText` has to ignore that call, or it
    // would tell the page the page's own text.
    setValue: (text: string) => {
      lines = text.split(/\r\n|\r|\n/)
      version++
      listener({ changes: [] })
    },
    onDidChangeContent: (changed: typeof listener) => {
      listener = changed
      return { dispose: () => {} }
    },
    /** Replaces whole lines, from 1 on; `back` is the version that an undo returns to. */
    replace: (from: number, to: number, text: string, back?: number) => {
      lines = [...lines.slice(0, from - 1), ...text.split('\n'), ...lines.slice(to)]
      version = back ?? version + 1
      listener({ changes: [{ range: { startLineNumber: from, endLineNumber: to }, text }] })
    },
  }
}

function edited(content: string) {
  const model = modelOf(content)
  const told: string[] = []
  const text = new EditedText(model as never, content, (typed) => told.push(typed))
  return { model, told, text }
}

it.each([
  ['mixed line ends', 'one\r\ntwo\nthree\rfour', [2, 2, 'TWO'], 'one\r\nTWO\nthree\rfour'],
  ['them around new lines', 'one\r\ntwo\nthree\r\n', [2, 2, 'a\nb'], 'one\r\na\r\nb\nthree\r\n'],
  ['them where lines go', 'one\r\ntwo\nthree\nfour', [1, 2, 'x'], 'x\nthree\nfour'],
  ['a byte order mark', '\uFEFFone\ntwo\n', [1, 1, 'ONE'], '\uFEFFONE\ntwo\n'],
  ['a mark with mixed line ends', '\uFEFFone\r\ntwo\n', [1, 1, 'ONE'], '\uFEFFONE\r\ntwo\n'],
] as const)('keeps %s in lines that nobody edited', (_what, before, [from, to, typed], after) => {
  const { model, told } = edited(before)
  model.replace(from, to, typed)
  expect(told).toEqual([after])
})

it('is the old text again, byte for byte, after the last undo', () => {
  const before = 'one\r\ntwo\nthree'
  const { model, told } = edited(before)
  model.replace(1, 2, 'x')
  // Version 1 is where the text began, so `EditedText` goes back to the original it kept.
  model.replace(1, 1, 'one\ntwo', 1)
  expect(told).toEqual(['x\nthree', before])
})

it('takes a new text from the page, but none that it told the page itself', () => {
  const { model, told, text } = edited('a')
  model.replace(1, 1, 'ab')
  model.replace(1, 1, 'abc')
  text.show('ab')
  expect(model.getValue()).toBe('abc')
  text.show('abc')
  // The echo of `ab` was used up above, so the same string now counts as new and replaces `abc`.
  text.show('ab')
  expect([model.getValue(), told]).toEqual(['ab', ['ab', 'abc']])
})

it('keeps what is typed faster than the page follows, and takes a new text from the page', () => {
  const { model, told, text } = edited('')
  for (const typed of 'abcdefghij') model.replace(1, 1, model.getValue() + typed)
  // The page skips the five texts between these two; finding the later echo also drops the earlier
  // ones.
  for (const late of [told[0]!, told[6]!]) text.show(late)
  expect(model.getValue()).toBe('abcdefghij')
  text.show(told.at(-1)!)
  text.show('abc')
  expect(model.getValue()).toBe('abc')
})
