/**
 * Runs git for the product, not for the person at the machine: without their identity, their settings and their
 * credentials. The token of the project's integration reaches git for one run at a time, and no other host than its own.
 */
import { dirname } from 'node:path'

import { type GitOutcome, startGit } from './git-process'
import {
  type InstallationAuth,
  installationAuthGitConfigArgs,
  maskInstallationToken,
  TOLD_OF_REFUSALS,
  withInstallationAskpass,
} from './installation-auth'
import { oneAtATime } from './one-at-a-time'
import { removeStaleLock } from './stale-locks'

const GIT_TIMEOUT_MS = 120_000
/** For what moves a whole repository, and for what only looks at one or changes its files. */
export const NETWORK_TIMEOUT_MS = 600_000
export const LOCAL_TIMEOUT_MS = 60_000

/** A folder of files that look like a repository would have git run the commands that they name. */
const ONLY_REAL_REPOSITORIES = ['-c', 'safe.bareRepository=explicit']

/** Hooks may lie in the repository itself, where every colleague changes them. A file system monitor is one, too. */
export const NO_FOREIGN_COMMANDS = [
  ...ONLY_REAL_REPOSITORIES,
  '-c',
  'core.hooksPath=/dev/null',
  '-c',
  'core.fsmonitor=false',
]

/** Whatever changes in a submodule is committed there: here it would count as uncommitted for ever. */
export const OWN_CHANGES = ['-c', 'diff.ignoreSubmodules=dirty']

/** A submodule may lie at another host, which would be sent the token of this one. */
const OWN_HOST = ['-c', 'fetch.recurseSubmodules=false', '-c', 'push.recurseSubmodules=no']

type Failure = NonNullable<GitOutcome['failure']>

export interface GitOptions {
  timeoutMs?: number
  installation?: InstallationAuth
  /** Whoever needs the token has to ask for it: git-lfs writes the environment of git into its own logs. */
  isTokenOnRequest?: boolean
  env?: Record<string, string>
  /** For what the user does as at a command line. Such a run never gets a token. */
  withHooks?: boolean
}

/** For a few paths: brackets and stars in a name stand for themselves. */
export const AS_WRITTEN: GitOptions = { timeoutMs: 30_000, env: { GIT_LITERAL_PATHSPECS: '1' } }

export class GitFailure extends Error {
  constructor(
    message: string,
    /** What git had written until then. */
    readonly stdout: string,
    /** Git's own words. Only these tell why it failed: the message repeats names that mean nothing. */
    readonly stderr: string,
    /** Git ran to its end and refused. Otherwise it was not there, was stopped, or never got to the question. */
    readonly isRefusal: boolean,
  ) {
    super(message)
  }
}

/** Git-lfs lies there, and an application that was not started from a shell isn't told. */
const INSTALLED_ON_MAC = process.platform === 'darwin' ? ':/opt/homebrew/bin:/usr/local/bin' : ''

/** The host's environment is not passed on: credentials and settings of the user's shell must not reach git. */
export function productGitEnv(extra: Record<string, string> = {}): Record<string, string> {
  const { PATH, LANG, LC_ALL, TMPDIR } = process.env
  return {
    PATH: (PATH || '/usr/bin:/bin:/usr/local/bin') + INSTALLED_ON_MAC,
    GIT_CONFIG_NOSYSTEM: '1',
    GIT_CONFIG_GLOBAL: process.platform === 'win32' ? 'NUL' : '/dev/null',
    GIT_TERMINAL_PROMPT: '0',
    GH_TOKEN: '',
    GITHUB_TOKEN: '',
    GCM_INTERACTIVE: 'never',
    GIT_SSH_COMMAND: 'ssh -o BatchMode=yes',
    ...(LANG && { LANG }),
    ...(LC_ALL && { LC_ALL }),
    // Some of git's answers are told apart by their words.
    LANGUAGE: 'en',
    ...(TMPDIR && { TMPDIR }),
    ...extra,
  }
}

/** How git learns settings that no command line shows: other users of the machine can read those. */
const settingsEnvironment = (settings: readonly (readonly [name: string, value: string])[]) =>
  Object.fromEntries([
    ['GIT_CONFIG_COUNT', String(settings.length)],
    ...settings.flatMap(([name, value], at) => [
      [`GIT_CONFIG_KEY_${at}`, name],
      [`GIT_CONFIG_VALUE_${at}`, value],
    ]),
  ])

/** Git-lfs is set up in the user's own settings. Here it takes large files from the disk alone, and so without a token. */
const LARGE_FILES = {
  ...settingsEnvironment([
    ['filter.lfs.clean', 'git-lfs clean -- %f'],
    ['filter.lfs.smudge', 'git-lfs smudge -- %f'],
    ['filter.lfs.process', 'git-lfs filter-process'],
    ['filter.lfs.required', 'true'],
    ['lfs.url', 'file:///dev/null'],
  ]),
  GIT_LFS_SKIP_DOWNLOAD_ERRORS: '1',
}

const ASK_AGAIN_MS = 60_000
let largeFiles = { askedAt: -Infinity, hasTool: Promise.resolve(false) }

/** Whether git-lfs is there. Only git's own word says that it isn't: without it, large files are committed whole. */
export function canKeepLargeFiles(): Promise<boolean> {
  const now = performance.now()
  if (now - largeFiles.askedAt > ASK_AGAIN_MS) {
    const asked = startGit({ args: ['lfs', 'version'], env: productGitEnv(), timeoutMs: 15_000 })
    largeFiles = { askedAt: now, hasTool: asked.then(({ failure }) => !failure || !isRefusal(failure)) }
  }
  return largeFiles.hasTool
}

/**
 * A power cut can leave the index damaged, and git would never again do anything in that worktree. It holds nothing but
 * what was added for the next commit.
 */
const DAMAGED_INDEX =
  /index file (corrupt|smaller than expected)|index entry format|in the index, near path|stage entries/

/** Git's standard output. Fails with a `GitFailure`, which never holds the token. */
export async function git(cwd: string, args: string[], options: GitOptions = {}): Promise<string> {
  const { withHooks = false, ...others } = options
  const guards = withHooks && !options.installation ? ONLY_REAL_REPOSITORIES : NO_FOREIGN_COMMANDS
  const settings = [
    ...guards,
    ...OWN_CHANGES,
    ...OWN_HOST,
    ...(options.isTokenOnRequest ? TOLD_OF_REFUSALS : []),
  ]
  const run = (command: string[]) =>
    runGit(['-C', cwd, '-c', 'credential.helper=', ...settings, ...command], {
      ...others,
      // A damaged repository must not have git work in one that the folder happens to lie in.
      env: { GIT_CEILING_DIRECTORIES: dirname(cwd), ...options.env },
    })
  const runUnlocked = async (command = args) => {
    try {
      return await run(command)
    } catch (failure) {
      if (!(failure instanceof GitFailure) || !(await removeStaleLock(cwd, failure.stderr))) throw failure
      return run(command)
    }
  }
  try {
    return await runUnlocked()
  } catch (failure) {
    if (!(failure instanceof GitFailure) || !DAMAGED_INDEX.test(failure.stderr)) throw failure
    // Somebody else may be at it, too: the next try tells.
    await oneAtATime(`index of ${cwd}`, () => runUnlocked(['read-tree', 'HEAD'])).catch(() => {})
    return runUnlocked()
  }
}

/** The id of the commit on which a branch, or the worktree itself, stands. */
export const commitOf = async (cwd: string, revision = 'HEAD'): Promise<string> =>
  (await git(cwd, ['rev-parse', revision])).trim()

export const gitOk = (cwd: string, args: string[], options?: GitOptions): Promise<boolean> =>
  git(cwd, args, options).then(
    () => true,
    () => false,
  )

/** What git says; none when it refuses. Fails when git could not tell, so that nobody takes that for a refusal. */
export async function askGit(cwd: string, args: string[], options?: GitOptions): Promise<string | null> {
  try {
    return await git(cwd, args, options)
  } catch (failure) {
    if (!(failure instanceof GitFailure) || !failure.isRefusal) throw failure
    // A broken installation refuses everything.
    await runGit(['--version'], { timeoutMs: 15_000 })
    return null
  }
}

/** Git itself waits for a dead connection without end. Of each minute, one second at least must bring something. */
const ONLY_WHILE_HEARD = { GIT_HTTP_LOW_SPEED_LIMIT: '1', GIT_HTTP_LOW_SPEED_TIME: '60' }

export async function runGit(args: string[], options: GitOptions): Promise<string> {
  const { installation, isTokenOnRequest, env, ...limits } = options
  if (!installation) return execGit(args, { ...((await canKeepLargeFiles()) && LARGE_FILES), ...env }, limits)
  const header = isTokenOnRequest ? {} : headerEnvironment(installation)
  return withInstallationAskpass(installation, (askpass) =>
    execGit(args, { ...ONLY_WHILE_HEARD, ...askpass, ...header, ...env }, limits, installation.token),
  )
}

function headerEnvironment(installation: InstallationAuth): Record<string, string> {
  const setting = installationAuthGitConfigArgs(installation).at(-1)!
  const name = setting.slice(0, setting.indexOf('='))
  return settingsEnvironment([[name, setting.slice(name.length + 1)]])
}

async function execGit(
  args: string[],
  env: Record<string, string> | undefined,
  { timeoutMs = GIT_TIMEOUT_MS }: GitOptions,
  token?: string,
): Promise<string> {
  const { stdout, stderr, failure } = await startGit({ args, env: productGitEnv(env), timeoutMs })
  if (!failure) return stdout
  const mask = (text: string) => maskInstallationToken(text, token)
  const words = mask(stderr)
  const reason = words.trim() || whyStopped(failure, timeoutMs)
  const message = `Command failed: ${mask(['git', ...args].join(' '))}\n${reason}`
  throw new GitFailure(message, stdout, words, isRefusal(failure))
}

function whyStopped({ code, killed, signal }: Failure, timeoutMs: number): string {
  if (code === 'ERR_CHILD_PROCESS_STDIO_MAXBUFFER') return 'git wrote more than 10 MiB'
  if (killed) return `git was stopped after ${timeoutMs / 1000} s`
  if (signal) return `git was ended by ${signal}`
  return typeof code === 'number' ? `git ended with status ${code}` : `git could not be started (${code})`
}

const isRefusal = ({ code, killed, signal }: Failure): boolean =>
  typeof code === 'number' && !killed && !signal
