/*
 * Checks how a pull request and a commit are described when parts of their records are missing.
 * Each row of the tables gives just the fields that matter to it, laid over a base record, and
 * `toMatchObject` compares only the fields that the row expects.
 */
import { expect, it } from 'vitest'
import type { PullRequest, PullRequestCommit } from '@/core/endpoints/project-git'
import type { GitSession } from '@/core/records'
import { describeCommit, describePullRequest } from './pull-request'

/**
 * Has no `pr_state` and no `pr_title`, so a row that adds neither gets the defaults. The `head`
 * that each row is checked for comes from `branch_name`.
 */
const session = { session_id: 'S', status: 'pr_open', branch_name: 'yara/fix' } satisfies GitSession

it.each<[string, Partial<GitSession>, Partial<PullRequest> | undefined, object]>([
  ['before it is known', {}, undefined, { state: 'open', base: 'main', title: 'Pull request' }],
  [
    'as the session has it',
    { pr_state: 'closed', pr_title: 'Fix' },
    undefined,
    { state: 'closed', title: 'Fix', isMerged: false },
  ],
  [
    'merged, by its date',
    {},
    { state: 'closed', merged_at: '2026-04-01' },
    { state: 'merged', isMerged: true },
  ],
  [
    'merged, by the session',
    { pr_state: 'merged' },
    { state: 'closed' },
    { state: 'merged', isMerged: true },
  ],
])('describes a pull request %s', (_name, fields, pullRequest, expected) => {
  const described = describePullRequest({
    session: { ...session, ...fields },
    pullRequest: pullRequest as PullRequest | undefined,
  })
  expect(described).toMatchObject({ head: 'yara/fix', ...expected })
})

it.each<[Partial<PullRequestCommit>, object]>([
  [{ author_name: 'ana maria lópez' }, { author: 'ana maria lópez', initials: 'AM' }],
  [
    { author_login: 'yara', author_name: 'Yara Olsen' },
    { author: 'yara', initials: 'Y' },
  ],
  [{}, { author: 'Unknown', initials: '?' }],
  [{ message: '\nmore' }, { subject: 'Empty commit message' }],
  [{ authored_at: 'soon' }, { time: '' }],
  [{ sha: null }, { shortSha: undefined }],
])('describes the commit %j', (fields, expected) => {
  // The row's fields are spread last so that they replace the defaults, also with null as for
  // `sha`.
  const commit = {
    sha: '0123456789',
    message: 'Fix',
    authored_at: '',
    url: '',
    ...fields,
  } as PullRequestCommit
  expect(describeCommit(commit)).toMatchObject({ shortSha: '0123456', ...expected })
})
