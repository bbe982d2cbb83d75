/** What agents and colleagues do without the application: they write files, and use git as they like. */
import { mkdirSync, readFileSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

import type { Run } from '../play-runs'
import type { Ledger } from './ledger'
import type { Repositories } from './repositories'
import { entryAt, union, without, type Words, wordsBelow, wordsIn } from './texts'

const PATHS = [
  'a.txt',
  'docs/b.txt',
  'docs/c.txt',
  'docs/new/d.txt',
  'docs',
  'new.txt',
  'lock.json',
  'logo.png',
  'link',
  '.env',
]

export class ByHand {
  #words = 100
  /** Each run is about a few files, so that people meet in them. */
  readonly #paths: readonly string[]

  constructor(
    readonly run: Run,
    readonly repositories: Repositories,
    readonly ledger: Ledger,
  ) {
    this.#paths = Array.from({ length: 3 }, () => run.oneOf(PATHS))
  }

  newWord = (): string => `w${++this.#words}`

  /** Writes, moves, deletes or replaces a file, also where a folder has been, or a folder where a file has been. */
  edit(folder: string, path = this.run.oneOf(this.#paths)): string {
    const place = join(folder, path)
    const entry = entryAt(place)
    const word = this.newWord()
    const undecided = this.#undecided(folder, path)
    const kind = this.run.weighted({
      append: 5,
      prepend: 3,
      replace: 2,
      delete: entry ? 2 : 0,
      // Where both versions are still in it, they would go along.
      move: entry && undecided.size === 0 ? 2 : 0,
    })
    this.ledger.drop(undecided)
    this.ledger.writing(folder, () => {
      if (kind === 'move') {
        renameSync(place, join(folder, `moved${word}`))
        return
      }
      const before = entry?.isFile() && kind !== 'replace' ? readFileSync(place, 'latin1') : ''
      if (entry) rmSync(place, { recursive: true })
      if (kind === 'delete') return
      makeFolder(folder, dirname(path))
      if (path === 'link') symlinkSync(word, place)
      else if (path === 'logo.png') writeFileSync(place, `\0${word}`)
      else writeFileSync(place, kind === 'append' ? `${before}${word}\n` : `${word}\n${before}`)
    })
    return `${kind} ${path} ${kind === 'delete' ? '' : word}`
  }

  /** One of the things that agents do with git in their worktree. Half-done merges and rebases stay half done. */
  agentUsesGit(branch: string): string {
    const { repositories, run } = this
    const { worktree } = repositories
    const step = run.weighted({
      commit: 5,
      amend: 2,
      merge: 7,
      'merge without commit': 3,
      pull: 3,
      rebase: 3,
      stash: 2,
      'stash pop': 2,
      stage: 2,
      'other branch': 1,
      'own branch': 2,
      'no branch': 1,
      reset: 1,
      repository: 1,
    })
    const git = (...args: string[]) => repositories.tryGit(worktree, ...args)
    const fetch = () => git('fetch', 'origin', '+refs/heads/*:refs/remotes/origin/*')
    const steps: Record<typeof step, () => boolean> = {
      commit: () => git('add', '-A', '.', ':!lib') && this.#commit('-m', 'By hand'),
      // Not what the project began with: its branches would have nothing in common any more.
      amend: () =>
        !git('merge-base', '--is-ancestor', 'HEAD', 'main') && this.#commit('--amend', '-a', '--no-edit'),
      merge: () => fetch() && git('merge', 'origin/main'),
      'merge without commit': () => fetch() && git('merge', '--no-commit', '--no-ff', 'origin/main'),
      pull: () => git('pull', '--no-rebase', 'origin', branch),
      rebase: () => fetch() && git('rebase', 'origin/main'),
      stash: () => git('stash', '-u'),
      'stash pop': () => git('stash', 'pop'),
      stage: () => git('add', '-A'),
      'other branch': () => git('checkout', '-b', `other-${this.newWord()}`),
      'own branch': () => git('checkout', branch),
      'no branch': () => git('checkout', '--detach'),
      reset: () => git('reset', '--hard'),
      repository: () => this.#createRepository(),
    }
    if (this.isUndecided() && ['commit', 'amend', 'stage'].includes(step)) return `leaves ${step}`
    const isDone = this.ledger.usingGit(steps[step])
    return `${step}${isDone ? '' : ', which fails'}`
  }

  /** Whoever commits by hand takes out of the branch what the commit leaves out, though it may still lie in a new file. */
  #commit = (...options: string[]): boolean => {
    const { git, tryGit, worktree, wordsOf } = this.repositories
    this.noteStaged()
    const words = () => wordsOf(worktree, git(worktree, 'rev-parse', 'HEAD'))
    const before = words()
    const isDone = tryGit(worktree, 'commit', ...options)
    this.ledger.drop(without(before, words()))
    return isDone
  }

  /** Whoever commits by hand has chosen to publish all that is staged, and of a repository its name alone. */
  noteStaged(): void {
    const { git, tryGit, worktree } = this.repositories
    this.ledger.commit(wordsIn(git(worktree, 'diff', '--cached', '--text')))
    if (tryGit(worktree, 'rev-parse', '--verify', ':lib')) this.ledger.drop(wordsBelow(join(worktree, 'lib')))
  }

  #createRepository(): boolean {
    const { git, worktree } = this.repositories
    const place = join(worktree, 'lib')
    if (entryAt(place)) return false
    git(worktree, 'init', '--quiet', '--template=', place)
    writeFileSync(join(place, 'code.txt'), `${this.newWord()}\n`)
    if (this.run.happens(0.5)) {
      git(place, 'add', '-A')
      git(place, 'commit', '-qm', 'Of its own')
    }
    return true
  }

  isUndecided = (): boolean => this.repositories.git(this.repositories.worktree, 'ls-files', '-u') !== ''

  /** A colleague pushes to a branch, or merges the pull request of the session. */
  colleague(branch: string): string {
    const { git, tryGit, remote, branches } = this.repositories
    const isPublished = branches(remote).has(`refs/heads/${branch}`)
    const target = isPublished && this.run.happens(0.6) ? branch : 'main'
    git(remote, 'checkout', '--quiet', '--detach', target)
    let what = 'merges the pull request'
    if (isPublished && target === 'main' && this.run.happens(0.4)) {
      if (!tryGit(remote, 'merge', '--no-ff', '-m', 'Pull request', branch)) {
        git(remote, 'reset', '--hard', '--quiet')
        return 'finds conflicts in the pull request'
      }
    } else {
      what = `pushes to ${target}: ${this.edit(remote)}`
      git(remote, 'add', '-A', '--force')
      git(remote, 'commit', '--allow-empty', '-qm', 'Of a colleague')
    }
    this.ledger.usingGit(() => git(remote, 'update-ref', `refs/heads/${target}`, 'HEAD'))
    this.ledger.checkRemote()
    return what
  }

  /** What the versions of a file hold between which a merge has left the choice. */
  #undecided(folder: string, path: string): Words {
    const { git } = this.repositories
    const entries = git(folder, 'ls-files', '-u', '--', path).split('\n').filter(Boolean)
    return union(...entries.map((entry) => wordsIn(git(folder, 'cat-file', 'blob', entry.split(' ')[1]!))))
  }

  /** Decides each conflict of the worktree: both texts, or one of the versions. Answers whether there were any. */
  decide(folder: string): boolean {
    const { git, tryGit } = this.repositories
    const paths = new Set(
      git(folder, 'diff', '--name-only', '-z', '--diff-filter=U').split('\0').filter(Boolean),
    )
    for (const path of paths) {
      const versions = this.#undecided(folder, path)
      const place = join(folder, path)
      const how = this.run.oneOf(['both', '--ours', '--theirs'])
      const isText = entryAt(place)?.isFile() && !readFileSync(place).includes(0)
      if (how !== 'both') tryGit(folder, 'checkout', how, '--', path)
      else if (isText)
        writeFileSync(place, readFileSync(place, 'utf8').replace(/^(<{7}|\|{7}|={7}|>{7}).*\n/gm, ''))
      const entry = entryAt(place)
      const left = entry?.isFile() ? wordsIn(readFileSync(place, 'latin1')) : new Set<string>()
      this.ledger.drop(without(versions, left))
      // What was written there is a decision by itself.
      const isAdded = how !== 'both' || !isText || this.run.happens(0.5)
      if (isAdded) tryGit(folder, 'add', '-A', '--', path)
      this.run.log(`    decides ${path}: ${how}${isAdded ? '' : ', and adds nothing'}`)
    }
    return paths.size > 0
  }
}

function makeFolder(root: string, path: string): void {
  const place = join(root, path)
  if (entryAt(place)?.isDirectory()) return
  if (path !== '.') makeFolder(root, dirname(path))
  rmSync(place, { force: true })
  mkdirSync(place)
}
