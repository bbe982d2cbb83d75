/*
 * Runs the real git program against a practice workspace and follows changes both ways. A clone is
 * made, a commit pushed to a session's branch shows in that session, and a merge made in the
 * workspace comes back by a pull. At last a push to "main" has to survive the next publishing. The
 * steps build on one another in a single clone, so their order can't be changed.
 */
import { execFile } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'

import { expect, onTestFinished, test } from 'vitest'

import { startWorkspace } from '../testing'

test('a repository can be cloned, and what is pushed shows in its session', async () => {
  const { call, signIn, agentSettings } = await startWorkspace()
  const yara = await signIn('yara@northwind.example')
  const { body: projects } = await call('/api/projects', yara)
  const project = `/api/projects/${projects.find((one: { name: string }) => one.name === 'Storefront').id}`
  // Asked for again before each pull or fetch, as that is when the workspace's own changes are
  // brought to the remote.
  const credentials = () => call(`${project}/git/local-clone-credentials`, yara, {})
  const { body } = await credentials()

  const folder = mkdtempSync(join(tmpdir(), 'orvel-clone-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const git = async (...args: string[]) => {
    // `agentSettings` come last so that they win over the machine's own environment. With prompts
    // off, git fails where it would otherwise wait for someone to type.
    const env = { ...process.env, ...agentSettings, GIT_TERMINAL_PROMPT: '0' }
    const identity = ['-c', 'user.name=Yara', '-c', 'user.email=yara@northwind.example']
    return (await promisify(execFile)('git', ['-C', folder, ...identity, ...args], { env })).stdout.trim()
  }
  await expect(git('clone', body.clone_url, '.')).rejects.toThrow('could not read Username')
  await git('clone', body.authenticated_clone_url, '.')
  expect(await git('ls-files', 'README.md', 'src/tax')).toBe('README.md\nsrc/tax/rates.ts')

  const { body: thread } = await call(`${project}/threads`, yara, { title: 'Write notes' })
  const session = `${project}/git/sessions/${thread.session_id}`
  const { branch_name } = (await call(session, yara)).body
  writeFileSync(join(folder, 'notes.md'), 'From my machine\n')
  await git('add', '-A')
  await git('commit', '-m', 'Add notes')
  // The commit was made on the local "main" but goes to the session's branch. No waiting is needed
  // afterwards, because the push returns only once the workspace has taken it over.
  await git('push', 'origin', `HEAD:${branch_name}`)
  expect((await call(session, yara)).body).toMatchObject({
    head_commit_sha: await git('rev-parse', 'HEAD'),
    changed_files_count: 1,
  })

  await call(`${project}/git/action`, yara, { action: 'merge_local', session_id: thread.session_id })
  await credentials()
  // The two histories have parted: the clone has the pushed commit, the remote's "main" one that
  // the workspace wrote. Hence a merge, after which the contents must agree.
  await git('pull', '--no-rebase', 'origin', 'main')
  expect(await git('diff', '--stat', 'origin/main')).toBe('')

  writeFileSync(join(folder, 'README.md'), 'Written by a colleague\n')
  await git('commit', '-am', 'Begin anew')
  await git('push', 'origin', 'HEAD:main')
  // If the workspace had missed the push, publishing here would put its old README on top of the
  // colleague's.
  await credentials()
  await git('fetch', 'origin', 'main')
  expect(await git('show', 'origin/main:README.md')).toBe('Written by a colleague')
})
