/*
 * Lets an agent, a colleague and users of the application work at random on one git session.
 * `Ledger` and `ByHand` share the repositories and are handed to `Application`, whose branch name
 * the other steps read anew each time, as it can change. In the end, what is on offer gets
 * published.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'

import { Application } from './git-sessions/application'
import { ByHand } from './git-sessions/by-hand'
import { Ledger } from './git-sessions/ledger'
import { Repositories } from './git-sessions/repositories'
import { playRuns } from './play-runs'

let repositories: Repositories
beforeAll(() => {
  repositories = new Repositories()
})
afterAll(() => repositories.end())

it(
  'loses no text, publishes nothing that nobody has committed, and knows a way on',
  playRuns([1, 2, 3], async (run) => {
    await repositories.reset()
    const ledger = new Ledger(repositories)
    const byHand = new ByHand(run, repositories, ledger)
    const application = new Application(run, repositories, ledger, byHand)
    // Between 6 and 19 steps.
    for (let steps = 6 + run.below(14); steps > 0; steps--) {
      const who = run.weighted({ agentWrites: 4, agentUsesGit: 4, colleague: 3, application: 6 })
      if (who === 'application') await application.use()
      else if (who === 'colleague') run.log(`A colleague ${byHand.colleague(application.branch)}`)
      else if (who === 'agentWrites') run.log(`The agent: ${byHand.edit(repositories.worktree)}`)
      else run.log(`The agent: ${byHand.agentUsesGit(application.branch)}`)
    }
    // Names what the files hold and the remote lacks.
    expect(await application.publishAll()).toEqual([])
  }),
)
