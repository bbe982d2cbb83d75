/** What the application offers for git sessions, in a process that can be killed in the middle of it. */
import { writeProjectFile } from '@host/projects/local-files'
import { syncProjectFiles } from '@host/projects/project-files-sync'
import { asOffered, statusLocalGitSession } from '@host/projects/project-git-session'
import { draftLocalGitSessionPR } from '@host/projects/pull-request-draft'
import { dirtyDiffLocalGitSession } from '@host/projects/session-changes'
import { checkoutLocalGitRef } from '@host/projects/session-checkout'
import { commitLocalGitSession, renameLocalGitSessionBranch } from '@host/projects/session-commit'
import { readLocalGitSessionFileAtHead, restoreLocalGitSessionPath } from '@host/projects/session-files'
import { commitAndPushLocalGitSession, pushLocalGitSessionBranch } from '@host/projects/session-push'

const offers = {
  save: writeProjectFile,
  sync: syncProjectFiles,
  status: async (session: Parameters<typeof asOffered>[1]) =>
    asOffered(await statusLocalGitSession(session), session),
  draft: draftLocalGitSessionPR,
  diff: dirtyDiffLocalGitSession,
  checkout: checkoutLocalGitRef,
  commit: commitLocalGitSession,
  rename: renameLocalGitSessionBranch,
  readAtHead: readLocalGitSessionFileAtHead,
  restore: restoreLocalGitSessionPath,
  push: pushLocalGitSessionBranch,
  commitAndPush: commitAndPushLocalGitSession,
}

/**
 * Others import this as a type alone, which is erased: naming the offers neither replaces their
 * fetch nor adds a listener to their process.
 */
export type Offers = typeof offers

// Whatever is asked through fetch in this process gets this one answer, so no such request leaves
// it. The address comes from the environment that HostProcess was given.
globalThis.fetch = async () => Response.json({ authenticated_clone_url: process.env.CLONE_URL })

// The name is known only at run time, and no single type of options suits every offer, hence
// never. A rejection goes back as the text of its stack under "thrown", which HostProcess throws
// again on its side.
process.on('message', async ({ name, options }: { name: keyof Offers; options: never }) => {
  process.send!(await offers[name](options).catch((error: Error) => ({ thrown: error.stack })))
})
