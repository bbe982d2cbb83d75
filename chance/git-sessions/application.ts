/** What people do with the session in the application. They do what it advises, and that has to lead on. */
import assert from 'node:assert/strict'
import { appendFileSync, existsSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { basename, join } from 'node:path'

import { gitSessionActions } from '@/core/git-sessions'
import type { Run } from '../play-runs'
import type { ByHand } from './by-hand'
import type { Offers } from './host'
import type { Ledger } from './ledger'
import { ids, type Repositories } from './repositories'
import { entryAt, union, without, type Words, wordsBelow } from './texts'

/**
 * Bounds both the advice followed for one wish and the rounds of publishing, so that advice which
 * leads in a circle fails the run.
 */
const MOST_TRIES = 8

/**
 * Works the session through the host, sometimes disturbed, and acts on the text of each refusal.
 * `use` picks one step; requests that change something go through `#ask`, which tells the ledger
 * what may get committed and reads the answer. `#insist` asks again after `#follow` has done what
 * the refusal advises, and `#expect` allows no refusal at all. `publishAll` goes by what the page
 * would offer.
 */
export class Application {
  /** As the service knows it. */
  branch = 'work'

  constructor(
    readonly run: Run,
    readonly repositories: Repositories,
    readonly ledger: Ledger,
    readonly byHand: ByHand,
  ) {}

  async use(): Promise<void> {
    const steps = {
      save: () => this.#save(),
      giveUp: () => this.#giveUp(),
      look: () => this.#look(),
      rename: () => this.#rename(this.run.oneOf(['work', 'better', 'work/more', 'better/more', 'team/more'])),
      sync: () => this.#sync(),
      loseWorktree: () => this.#loseWorktree(),
      commit: () => this.#insist('commit'),
      push: () => this.#insist('push'),
      commitAndPush: () => this.#insist('commitAndPush'),
    }
    const often = { save: 3, giveUp: 5, look: 1, rename: 1, sync: 2, loseWorktree: 1 }
    await steps[this.run.weighted({ ...often, commit: 4, push: 5, commitAndPush: 3 })]()
  }

  /**
   * Made anew at each use, so it carries the branch name of the moment, also after a rename.
   */
  get #session() {
    const author = { commitMessage: 'Save', authorName: 'Yara', authorEmail: '' }
    return { ...this.repositories.access, ...author, sessionId: 's1', branchName: this.branch }
  }

  /** What the session's files hold that git isn't told to ignore. */
  #files(): Words {
    const { tryGit, worktree } = this.repositories
    // `--error-unmatch` makes git fail for a file it doesn't track: an untracked `.env` is left
    // out, a tracked one counts.
    const isTracked = tryGit(worktree, 'ls-files', '--error-unmatch', '.env')
    return wordsBelow(worktree, (name) => (name === '.env' && !isTracked) || /\.kept-\d+$/.test(name))
  }

  /** Answers what went wrong: null where nothing did, and undefined where the host was killed. */
  async #ask<Name extends keyof Offers>(
    name: Name,
    options: Parameters<Offers[Name]>[0],
  ): Promise<string | null | undefined> {
    const { git, host, interrupt, wordsOf, worktree } = this.repositories
    // Two of 20 requests on average are disturbed, by a killed host or by a commit of the agent in
    // between.
    const what = this.run.weighted({ nothing: 18, kill: 1, agentCommits: 1 })
    if (what === 'kill') interrupt(this.run.below(30), `kill -9 ${host.start().pid}; exit 1`)
    if (what === 'agentCommits') {
      const word = this.byHand.newWord()
      // Noted before the command is set up, as it may run in the middle of the request. The
      // agent's commit takes along whatever is staged, so that is noted too.
      this.ledger.commit([word])
      if (existsSync(worktree)) this.byHand.noteStaged()
      const agent = `git -C ${worktree} -c user.name=Agent -c user.email=agent@team.example`
      const file = `echo ${word} > ${worktree}/${word}.txt`
      interrupt(
        this.run.below(30),
        `(${file}; ${agent} add ${word}.txt; ${agent} commit -m Meanwhile) > /dev/null 2>&1`,
      )
    }
    const files = name.startsWith('commit') ? this.#files() : new Set<string>()
    // Also noted beforehand: a killed host may have made the commit without having answered.
    this.ledger.commit(files)
    const answer = await this.ledger.offered(name, options)
    const failure = answer === null ? undefined : answer.success ? null : (answer.error ?? 'It failed.')
    this.run.log(
      `${name}: ${failure === undefined ? 'killed' : (failure ?? 'done')} ${what === 'nothing' ? '' : what}`,
    )
    // After a kill the sync has to work, whatever the host left half done. It goes through `#ask`
    // itself and may be killed in turn.
    if (failure === undefined) await this.#sync()
    if (failure === null && files.size > 0) {
      // HEAD must hold each word that the files held before the request, also where the agent has
      // committed in between.
      const commit = wordsOf(worktree, git(worktree, 'rev-parse', 'HEAD'))
      assert.deepEqual(this.ledger.missing(commit, files), [], 'missing in the commit')
    }
    return failure
  }

  /** For what has to work whenever it is asked for. */
  async #expect<Name extends keyof Offers>(name: Name, options: Parameters<Offers[Name]>[0]): Promise<void> {
    const failure = await this.#ask(name, options)
    // A killed host is no failure here: `undefined` passes like null.
    assert(!failure, `${name}: ${failure}`)
  }

  /** Asks until it has worked, and does what is advised meanwhile. */
  async #insist(name: 'commit' | 'push' | 'commitAndPush' | 'restore', path = ''): Promise<void> {
    for (let tries = 0; tries < MOST_TRIES; tries++) {
      // The session is read again for each try, because the advice may have been to rename the
      // branch.
      const failure = await this.#ask(name, { ...this.#session, path })
      if (!failure) return
      await this.#follow(failure)
    }
    throw new Error('No advice has led on.')
  }

  /**
   * Knows the advice by its wording, so a message that the application words differently may end
   * in the error at the bottom. It does what one advice says; `#insist` then repeats the request.
   */
  async #follow(advice: string): Promise<void> {
    const { git, tryGit, worktree } = this.repositories
    const { run, ledger } = this
    if (/two versions/.test(advice)) {
      this.byHand.decide(worktree)
      return
    }
    const repository = /^"(.+)" is a repository of its own/.exec(advice)?.[1]
    if (repository) {
      // Without its `.git` the folder holds ordinary files, which can be committed with the rest.
      if (run.happens(0.7)) rmSync(join(worktree, repository, '.git'), { recursive: true })
      else {
        // Ignored files aren't published, so the ledger must stop missing their words.
        ledger.drop(wordsBelow(join(worktree, repository)))
        appendFileSync(join(worktree, '.gitignore'), `\n${repository}\n`)
      }
      return
    }
    if (/in the middle of a rebase/.test(advice)) {
      const isContinued = run.happens(0.6)
      run.log(`  ${isContinued ? 'continues' : 'aborts'} the rebase`)
      // Continuing can stop at conflict after conflict: each is decided and git asked again, until
      // it is through or nothing is left to decide.
      ledger.usingGit(() => {
        if (!isContinued) this.#abortRebase()
        else while (!tryGit(worktree, 'rebase', '--continue') && this.byHand.decide(worktree));
      })
      return
    }
    const place = /^"(.+)" is something else by now/.exec(advice)?.[1]
    if (place) {
      this.#moveAway(place)
      return
    }
    if (/^Could not sync .* Commit them/.test(advice)) {
      await this.#insist('commit')
      return
    }
    if (/^Could not sync .* Pull or reset/.test(advice)) {
      if (run.happens(0.2)) {
        run.log('  resets')
        ledger.usingGit(() => git(worktree, 'reset', '--hard', `origin/${this.branch}`))
      } else {
        const isDone = ledger.usingGit(() => tryGit(worktree, 'pull', '--no-rebase', 'origin', this.branch))
        run.log(`  pulls${isDone ? '' : ', which fails'}`)
        this.byHand.decide(worktree)
        // Git asks for a commit also where changes are in the way of the pull.
        if (!isDone) await this.#insist('commit')
      }
      return
    }
    if (/Choose another name/.test(advice)) {
      await this.#rename(`named-${this.byHand.newWord()}`)
      return
    }
    // The agent has committed it meanwhile: it goes back to that.
    if (/could not fully restore/.test(advice)) return
    throw new Error(`No way on: ${advice}`)
  }

  #moveAway(path: string): void {
    const { worktree } = this.repositories
    // Lands at the top of the worktree under a new name, so its words are kept.
    renameSync(join(worktree, path), join(worktree, `moved${this.byHand.newWord()}`))
  }

  /** Git does so only once new files have left the places that it needs, and says which. */
  #abortRebase(): void {
    const { git, worktree } = this.repositories
    try {
      git(worktree, 'rebase', '--abort')
    } catch (error) {
      // Git lists the places in lines that begin with a tab. One is cleared for each attempt; an
      // error without such a line is passed on.
      const place = /^\t(.+)$/m.exec((error as Error).message)?.[1]
      if (!place) throw error
      this.#moveAway(place)
      this.#abortRebase()
    }
  }

  async #save(): Promise<void> {
    const isSession = this.run.happens(0.8)
    const path = this.run.oneOf(['a.txt', 'docs/b.txt', 'new.txt'])
    const place = join(isSession ? this.repositories.worktree : this.repositories.root, path)
    const before = existsSync(place) ? readFileSync(place, 'utf8') : ''
    const word = this.byHand.newWord()
    // The new word goes behind the old content, so a save loses nothing. Without `sessionId` the
    // file is the one below `root`.
    const file = { ...ids, ...(isSession && { sessionId: 's1' }), path, content: `${before}${word}\n` }
    const isSaved = (await this.#ask('save', file)) === null
    if (isSaved) assert(readFileSync(place, 'utf8').includes(word))
  }

  /** Reverts one of the files that the dialog shows. */
  async #giveUp(): Promise<void> {
    const { git, host, worktree, root, remote, branches, wordsOf } = this.repositories
    const changes = await host.ask('diff', this.#session)
    const names = changes?.success ? changes.name_status.split('\n').filter(Boolean) : []
    if (names.length === 0) return
    const [letter, ...paths] = this.run.oneOf(names).split('\t')
    // A renamed file has two paths, as in "R100", "a.txt" and "b.txt" between tabs; the last is
    // where it is now.
    const path = paths.at(-1)!
    const place = join(worktree, path)
    const isFolder = entryAt(place)?.isDirectory()
    // Words in the latest commit of some branch, here or on the remote, outlive the restore.
    const kept = [root, remote].flatMap((one) =>
      [...branches(one).values()].map((commit) => wordsOf(one, commit)),
    )
    // Read before the restore takes it away.
    const given = wordsBelow(place)
    // A new folder is a repository. Any other has taken the place of a file, and stays.
    if (!isFolder || letter === 'A') this.ledger.drop(without(given, union(...kept)))
    if (letter === 'A') {
      // What somebody has moved there is told as deleted in its old place, and goes with the new one.
      const committed = wordsOf(worktree, git(worktree, 'rev-parse', 'HEAD'))
      const others = wordsBelow(worktree, (name) => name === basename(path))
      this.ledger.drop([...given].filter((word) => committed.has(word) && !others.has(word)))
    }
    this.run.log(`gives up ${letter} ${path}`)
    await this.#insist('restore', path)
  }

  async #look(): Promise<void> {
    for (const name of ['status', 'diff', 'draft'] as const) await this.#expect(name, this.#session)
  }

  async #rename(newBranchName: string): Promise<void> {
    const failure = await this.#ask('rename', { ...this.#session, oldBranchName: this.branch, newBranchName })
    // A refused or killed rename leaves the old name here.
    if (failure === null) this.branch = newBranchName
  }

  async #sync(): Promise<void> {
    await this.#expect('sync', { ...this.repositories.access, fileSystemType: 'git' })
  }

  async #loseWorktree(): Promise<void> {
    const { git, root, worktree } = this.repositories
    this.ledger.usingGit(() => {
      rmSync(worktree, { recursive: true })
      // Pruning clears git's record of the folder, so that the checkout can create it again.
      git(root, 'worktree', 'prune')
    })
    // A killed checkout passes `#expect` without a worktree, hence the loop.
    while (!existsSync(join(worktree, '.git'))) await this.#expect('checkout', this.#session)
  }

  /** Presses what the thread's page offers until it offers nothing any more. Answers what the remote lacks then. */
  async publishAll(): Promise<string[]> {
    const { host, remote, wordsOf, branches } = this.repositories
    for (let tries = 0; tries < MOST_TRIES; tries++) {
      const status = await host.ask('status', this.#session)
      assert(status?.success)
      this.run.log(`offers for ${JSON.stringify(status)}`)
      const { showCommitAndPush, showPush } = gitSessionActions(status)
      if (showCommitAndPush) await this.#insist('commitAndPush')
      else if (showPush) await this.#insist('push')
      else {
        // Branches are taken together: a word counts as published on whichever one it lies.
        const published = [...branches(remote).values()].map((commit) => wordsOf(remote, commit))
        return this.ledger.missing(union(...published), this.#files())
      }
    }
    throw new Error('The same is on offer for ever.')
  }
}
