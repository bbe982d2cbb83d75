/** From the first message to a local agent to a commit that the remote has. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

import { expect, it } from 'vitest'

import { sharedDesktop } from './kit/shared-desktop'
import { openLocalThread } from './kit/local-thread'

const desktop = await sharedDesktop()

// The session is read through the workspace's API before and after the agent's work, while the
// files and git itself are reached on this machine, so both views of the same session have to
// agree.
it('commits and pushes what an agent wrote on this machine', async () => {
  const { workspace, yara, projectId, sessionId, ask } = await openLocalThread(desktop)
  // The thread's page looks at its session before anything is written there.
  const projectPath = `/api/projects/${projectId}`
  const session = `${projectPath}/git/sessions/${sessionId}`
  await workspace.call(session, yara)
  await ask('Write “Hello” to docs/hello.md')

  const ids = { workspaceId: yara.companyId, projectId, sessionId }
  const root = join(desktop.home, '.orvel/workspace', yara.companyId, projectId)
  // The agent's file lies in a worktree named after the session, below the project's folder in the
  // desktop's home, and not in the project's folder itself.
  expect(readFileSync(join(root, '.orvel/worktrees', sessionId, 'docs/hello.md'), 'utf8')).toContain('Hello')

  const { branch_name: branchName } = (await workspace.call(session, yara)).body
  expect(branchName).toBe('orvel/write-hello-to-docs-hello-md')
  const asked = { ...ids, authToken: yara.token, branchName }
  const commit = {
    ...asked,
    commitMessage: 'Say hello',
    authorName: 'Yara',
    authorEmail: 'yara@northwind.example',
  }
  // The bridge exists only in the desktop's page, so the calls run there, with ids handed in as
  // plain data. The array awaits them one after the other, which puts one status before the commit
  // and one after it.
  const answers = await desktop.page.evaluate(
    async ({ asked, commit }) => {
      const bridge = desktopBridge!
      return [
        await bridge.projectFilesSync({ ...asked, fileSystemType: 'git' }),
        await bridge.gitSessionStatus(asked),
        await bridge.gitSessionDirtyDiff(asked),
        await bridge.gitSessionCommitAndPush(commit),
        await bridge.gitSessionStatus(asked),
      ]
    },
    { asked, commit },
  )
  // One dirty file becomes one committed file, then none. That `ahead_count` is 0 after the commit
  // as well shows that the push went through: a commit left here would count as 1.
  expect(answers).toMatchObject([
    { success: true },
    { success: true, dirty_count: 1, ahead_count: 0, head_branch: branchName },
    { success: true, name_status: 'A\tdocs/hello.md' },
    { success: true, dirty_committed: 1 },
    { success: true, dirty_count: 0, ahead_count: 0, ahead_state: 'known' },
  ])
  expect((await workspace.call(session, yara)).body).toMatchObject({ changed_files_count: 1 })

  // The token of the integration has expired.
  const credentials = `${projectPath}/git/local-clone-credentials`
  const { authenticated_clone_url: url } = (await workspace.call(credentials, yara, {})).body
  await workspace.call('/practice/next-calls', yara, {
    path: credentials.replace('/api', ''),
    status: 200,
    body: { authenticated_clone_url: url.replace(/:[^:@]+@/, ':expired@') },
  })
  expect(await desktop.page.evaluate((asked) => desktopBridge!.gitSessionPushBranch(asked), asked)).toEqual({
    success: false,
    error: "Couldn't authenticate with the project's GitHub App installation. Reconnect the Git integration.",
  })
})
