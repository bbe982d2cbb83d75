/*
 * Checks the models behind the steps of a trace: the diff lines of file tools, the rows of
 * repository lookups, and the wording of durations. Small helpers turn calls and results into
 * JSON, as the models take them in text form, and reduce diff lines to signed strings that are
 * easy to compare.
 */
import { expect, it } from 'vitest'
import { fileStepModel } from './file-step'
import { gitProjectStepModel } from './git-project-step'
import { formatStepDuration } from './step-duration'

/** The lines with the signs of a diff; "?" stands before what is neither old nor new. */
const diffOf = (name: string, call: unknown, result?: string) =>
  fileStepModel(name, JSON.stringify(call), result)?.diffLines.map(
    ({ kind, text }) => ({ add: '+', del: '-', context: ' ', meta: '?' })[kind] + text,
  )

/**
 * Two replacements, with text before and between them that belongs to neither. The second has an
 * empty new side, so it only deletes.
 */
const block = `note
<<<<<<< SEARCH
  old
=======
  new
  newer
>>>>>>> REPLACE
between
<<<<<<< SEARCH
gone
=======
>>>>>>> REPLACE`

it('tells what an edit changed, in each of the forms that tools write', () => {
  const lines = ['-  old', '+  new', '+  newer', '-gone']
  expect(diffOf('edit', { path: 'a', block })).toEqual(lines)
  // The same block is found in the result when the call lacks it, and CRLF line ends leave no
  // trace in the lines.
  expect(diffOf('edit', { path: 'a' }, block.replaceAll('\n', '\r\n'))).toEqual(lines)
  // The number, the mark after the bar and one space are stripped from old lines: '12|0a1b2c3d
  // old' leaves two spaces before old, and the second line ends up empty. The bare 'x' is skipped,
  // and an empty text adds nothing.
  const edits = [{ lines: '12|0a1b2c3d   old\n13|0a1b2c3e', text: 'new\n' }, 'x', { line: 'b' }, { text: '' }]
  expect(diffOf('edit_file', { edits })).toEqual(['-  old', '-', '+new', '-b'])
  const unified = 'diff --git a b\n--- a\n+++ b\n@@ -1 +1 @@\n same\n-old\n+new\n'
  const meta = ['?diff --git a b', '?--- a', '?+++ b', '?@@ -1 +1 @@']
  expect(diffOf('edit', null, unified)).toEqual([...meta, ' same', '-old', '+new'])
})

it('shows what was written, and nothing of what was read', () => {
  expect(diffOf('write', { content: 'a\n\nb\n' })).toEqual(['+a', '+', '+b'])
  // A write takes its lines from the call alone; even a result that holds a well-formed block adds
  // none.
  expect(diffOf('write', {}, block)).toEqual([])
  expect(diffOf('read', { content: 'a' }, block)).toEqual([])
  expect(fileStepModel('read', '{"paths":["a/b","c/d"]}', null)).toMatchObject({
    pathLabel: 'b +1',
    pathTitle: 'a/b, c/d',
  })
  expect(fileStepModel(' Write', null, null)).toMatchObject({ pathLabel: 'write', pathTitle: 'write' })
})

const look = (action: string, result: unknown, call = {}) =>
  gitProjectStepModel('git_project', JSON.stringify({ action, ...call }), JSON.stringify(result))

it('lists what a look at a repository found', () => {
  // Odd places hold strings and even ones records, so both forms of a branch are covered. Fifteen
  // entries exceed the cap of twelve by three.
  const branches = Array.from({ length: 15 }, (_, index) => (index % 2 ? `b${index}` : { name: `b${index}` }))
  expect(look('branches.list', { branches, binding: { repo_full_name: 'orvel/app' } })).toMatchObject({
    repo: 'orvel/app',
    moreCount: 3,
    rows: { length: 12, 1: { kind: 'branch', name: 'b1' } },
  })
  const pull_request = {
    number: '7',
    title: 'Fix',
    draft: 'yes',
    base: { ref: 'main' },
    head: { sha: 'abc' },
    user: { login: 'kim' },
  }
  // toEqual ignores keys that are undefined, so the absent repo, state, summary and url need no
  // mention. The action comes back in lower case.
  expect(look('PRS.GET', { pull_request }, { number: 7 })).toEqual({
    action: 'prs.get',
    title: 'PR #7',
    moreCount: 0,
    rows: [
      { kind: 'pr', number: 7, title: 'Fix', draft: false },
      { kind: 'kv', label: 'Branches', value: 'main ← abc' },
      { kind: 'kv', label: 'Author', value: 'kim' },
    ],
  })
  // The first commit has its hash under SHA and its message nested, of which the first line
  // remains. The second has no hash and is dropped.
  const commits = [{ SHA: '0123456789', commit: { message: 'One\n\nTwo' } }, { message: 'no hash' }]
  expect(
    look('commits.compare', { compare: { behind_by: 2, commits, files: [{ path: 'a' }] } }),
  ).toMatchObject({
    summary: '2 behind',
    rows: [
      { kind: 'commit', sha: '0123456', message: 'One' },
      { kind: 'file', path: 'a' },
    ],
  })
})

it('shows a result that is no record as it came', () => {
  expect(look('branches.list', ['a'])).toMatchObject({ rows: [], rawPreview: '["a"]' })
  expect(gitProjectStepModel('git_project', null, ' timed out ')?.rawPreview).toBe('timed out')
  expect(gitProjectStepModel('read', null, '{}')).toBeUndefined()
})

// The pairs sit at the edges between formats. Rounding happens within a format, so 9999 gives
// '10.0s' and 59,999 gives '60s', while whole minutes begin at 60,000 and cut off the remainder.
it.each([
  [undefined, undefined],
  [-5, undefined],
  [999, '999ms'],
  [2480, '2.5s'],
  [9999, '10.0s'],
  [42_300, '42s'],
  [59_999, '60s'],
  [60_000, '1m 00s'],
  [185_900, '3m 05s'],
])('writes %s ms as %s', (ms, text) => {
  expect(formatStepDuration(ms)).toBe(text)
})
