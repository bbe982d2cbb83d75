/*
 * Commits one file in a session's worktree and compares the whole draft made from it, then tries a
 * base that doesn't exist and one that is no valid name. The template is also called directly, to
 * reach the limit of its file list without making that many files.
 */
import { expect, test } from 'vitest'

import { draftLocalGitSessionPR, templateDraft } from './pull-request-draft'
import { commit, session, startSession, writeFiles } from './testing'

test('a draft lists what the session has committed', async () => {
  const { worktree } = await startSession()
  writeFiles(worktree, { 'café.txt': '' })
  await commit()
  // Left uncommitted on purpose: it must show up in neither the count nor the list.
  writeFiles(worktree, { 'unsaved.txt': '' })
  const draft = await draftLocalGitSessionPR(session)
  expect(draft).toMatchObject({
    title: 'Agent session: work',
    body: '## Summary\n\nChanges from `work` into `main`.\n\n- 1 commit(s) ahead\n- 1 file(s) changed\n\n## Files\n\n- `A\tcafé.txt`',
    changed_files_count: 1,
    commits_ahead: 1,
    name_status: 'A\tcafé.txt\n',
    diff_stat: expect.stringContaining('café.txt | 0'),
  })
  // Git fails on an unknown base, and the draft then treats that as no commits and no files, not
  // as an error.
  const nowhere = await draftLocalGitSessionPR({ ...session, baseBranch: 'gone' })
  expect(nowhere).toMatchObject({ success: true, changed_files_count: 0, commits_log: '' })
  // Git would read such a name as an option, so it is refused before any command gets it.
  const harmful = await draftLocalGitSessionPR({ ...session, baseBranch: '--output=harm' })
  expect(harmful).toEqual({ success: false, error: 'invalid branch name: --output=harm' })

  // 41 entries are one more than the list shows: it ends with index 39, and the rest becomes "1
  // more".
  const files = Array.from({ length: 41 }, (_, index) => `A\t${index}`)
  expect(templateDraft('a', 'b', files, 1).body).toMatch(/- `A\t39`\n- …and 1 more$/)
  expect(templateDraft('a', 'b', [], 0).body).toMatch(/file\(s\) changed\n$/)
})
