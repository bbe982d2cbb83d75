/** A git project with its remote and the worktree of one session, as new for each run. */
import { execFileSync } from 'node:child_process'
import {
  chmodSync,
  cpSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'

import { vi } from 'vitest'

import { HostProcess } from './host-process'
import { type Words, wordsOfPatch } from './texts'

const ADDRESS = 'git.example/team/project.git'
const NO_TREE = '4b825dc642cb6eb9a060e54bf8d69288fbee4904'

export const ids = { workspaceId: 'w1', projectId: 'p1' }

/**
 * Holds w1 to w6, each once, while words written by hand start at w101, so the two never meet. The
 * zero byte in the picture and "-diff" for the lock file make git treat both as binary in a plain
 * diff.
 */
const FILES = {
  'a.txt': 'w1\n',
  'docs/b.txt': 'w2\nw3\n',
  'docs/c.txt': 'w4\n',
  'lock.json': 'w5\n',
  'logo.png': '\0w6',
  '.gitattributes': 'lock.json -diff\n',
  '.gitignore': '.env\n',
}

export class Repositories {
  readonly #folder = mkdtempSync(join(tmpdir(), 'orvel-chance-git-'))
  readonly remote = join(this.#folder, 'remote')
  readonly root = join(this.#folder, 'home/.orvel/workspace/w1/p1')
  readonly worktree = join(this.root, '.orvel/worktrees/s1')
  readonly host: HostProcess
  readonly #env: Record<string, string>
  readonly #words = new Map<string, Words>()
  #time = 1_700_000_000

  constructor() {
    // The full path is needed because the script below is itself called git and comes first in the
    // PATH: by its bare name it would start itself without end.
    const git = execFileSync('sh', ['-c', 'command -v git'], { encoding: 'utf8' }).trim()
    mkdirSync(join(this.#folder, 'bin'))
    // Between two steps of the host, others do what is written down in "then".
    writeFileSync(
      join(this.#folder, 'bin/git'),
      `#!/bin/sh
cd ${this.#folder}
. ./time
if [ -e steps-left ]; then
  read -r left < steps-left
  echo $((left - 1)) > steps-left
  [ "$left" != 0 ] || { rm steps-left; . ./then; }
fi
exec ${git} -c url.file://${this.remote}.insteadOf=https://${ADDRESS} "$@"
`,
    )
    chmodSync(join(this.#folder, 'bin/git'), 0o755)
    // Keeps the settings of whoever runs this out of it. The editor "true" accepts each message as
    // it stands, so a merge or rebase never waits for somebody to type.
    this.#env = {
      PATH: `${join(this.#folder, 'bin')}:${process.env.PATH}`,
      HOME: join(this.#folder, 'home'),
      TMPDIR: join(this.#folder, 'tmp'),
      GIT_CONFIG_NOSYSTEM: '1',
      GIT_CONFIG_GLOBAL: '/dev/null',
      GIT_EDITOR: 'true',
      GIT_AUTHOR_NAME: 'Somebody',
      GIT_AUTHOR_EMAIL: 'somebody@team.example',
      GIT_COMMITTER_NAME: 'Somebody',
      GIT_COMMITTER_EMAIL: 'somebody@team.example',
    }
    this.host = new HostProcess({ ...this.#env, CLONE_URL: `https://x-access-token:secret@${ADDRESS}` })
  }

  /** Git as agents and colleagues use it, with their words about what went wrong. */
  git = (folder: string, ...args: string[]): string => {
    this.passTime()
    return execFileSync('git', ['-C', folder, ...args], {
      env: this.#env,
      encoding: 'utf8',
      stdio: 'pipe',
    }).trimEnd()
  }

  tryGit = (folder: string, ...args: string[]): boolean => {
    try {
      this.git(folder, ...args)
      return true
    } catch {
      return false
    }
  }

  /**
   * The script reads this file at each start of git, so it has to be written before the first one.
   * Git that the host starts takes the last date written and does not move it on.
   */
  passTime(): void {
    const date = `'${++this.#time} +0000'`
    writeFileSync(join(this.#folder, 'time'), `export GIT_AUTHOR_DATE=${date} GIT_COMMITTER_DATE=${date}\n`)
  }

  /** Has others do something after so many more starts of git. */
  interrupt = (steps: number, script: string): void => {
    // The script is written before the count, because the count is what arms it. With 2 steps, two
    // starts of git find 2 and 1 and go on as usual; the third finds 0 and runs the script before
    // its own work. The count is removed first, so git within the script does not set it off
    // again.
    writeFileSync(join(this.#folder, 'then'), script)
    writeFileSync(join(this.#folder, 'steps-left'), `${steps}\n`)
  }

  endInterruption(): void {
    // A count that was not used up would otherwise go off in a later git command, outside the step
    // it was meant for.
    rmSync(join(this.#folder, 'steps-left'), { force: true })
  }

  /** Everything as it was at first. */
  async reset(): Promise<void> {
    this.#time = 1_700_000_000
    const first = join(this.#folder, 'first')
    // Made once, then only copied. The copies go back to the same paths, as a worktree and its
    // repository refer to each other by absolute path. Links keep their text as written instead of
    // being resolved while copying.
    if (!existsSync(first)) await this.#create(first)
    for (const name of ['remote', 'home', 'tmp']) {
      rmSync(join(this.#folder, name), { recursive: true, force: true })
      cpSync(join(first, name), join(this.#folder, name), { recursive: true, verbatimSymlinks: true })
    }
  }

  async #create(first: string): Promise<void> {
    for (const name of ['tmp', 'home', 'first']) mkdirSync(join(this.#folder, name))
    this.git(this.#folder, 'init', '--quiet', '--template=', '-b', 'main', this.remote)
    for (const [path, content] of Object.entries(FILES)) {
      mkdirSync(dirname(join(this.remote, path)), { recursive: true })
      writeFileSync(join(this.remote, path), content)
    }
    this.git(this.remote, 'add', '-A')
    this.git(this.remote, 'commit', '-qm', 'First')
    // With main checked out nowhere in the remote, git accepts pushes to it; by default it refuses
    // them for the branch that is checked out.
    this.git(this.remote, 'checkout', '--quiet', '--detach')
    // The application itself makes the project folder, in which the worktree is then added. No
    // answer, as from a killed host, counts as a failure too.
    const answer = await this.host.ask('sync', { ...this.access, fileSystemType: 'git' })
    if (!answer?.success) throw new Error(answer?.error)
    this.git(this.root, 'worktree', 'add', '--quiet', '-b', 'work', this.worktree, 'main')
    this.git(this.remote, 'branch', 'team', 'main')
    for (const name of ['remote', 'home', 'tmp'])
      cpSync(join(this.#folder, name), join(first, name), { recursive: true, verbatimSymlinks: true })
  }

  readonly access = { ...ids, authToken: 'token', apiBaseUrl: 'http://backend.test' }

  /** What the files of a commit hold. */
  wordsOf = (repository: string, commit: string): Words => {
    // The hash of a commit settles its content, so an entry holds for both repositories and stays
    // right after a reset.
    const known = this.#words.get(commit)
    if (known) return known
    // Without --text, the picture and the lock file would show up only as differing binaries, and
    // their words would be missed.
    const words = wordsOfPatch(this.git(repository, 'diff', '--text', '--no-renames', NO_TREE, commit))
    this.#words.set(commit, words)
    return words
  }

  /** By its name, the commit on which each branch stands; with what was stashed, and where a session is on no branch. */
  branches = (repository: string): Map<string, string> => {
    // Reads the files instead of asking git, which would pass time and use up a step of an
    // interruption. It must be a repository of its own: in a worktree, .git is a file and not a
    // folder.
    const folder = join(repository, '.git')
    const names = readdirSync(folder, { recursive: true, encoding: 'utf8' })
    const references = names.filter((name) => /^refs\/(heads\/|stash$)|^worktrees\/s1\/HEAD$/.test(name))
    return new Map(
      references.flatMap((name) => {
        const commit = readReference(join(folder, name))
        return commit ? [[name, commit]] : []
      }),
    )
  }

  async end(): Promise<void> {
    // First the host, so that it starts nothing more in the folder that is about to go.
    await this.host.end()
    // Git that has outlived its host may still write there.
    await vi.waitFor(() => rmSync(this.#folder, { recursive: true, force: true }), 60_000)
  }
}

function readReference(file: string): string | undefined {
  // A branch name with a slash makes a folder below refs/heads, which matches the pattern as well.
  if (!lstatSync(file).isFile()) return undefined
  // While the session is on a branch, its HEAD names that branch and holds no hash, so it is left
  // out here; the branch has its own entry.
  return /^[0-9a-f]{40}$/m.exec(readFileSync(file, 'utf8'))?.[0]
}
