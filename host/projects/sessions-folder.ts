import { git } from './git'

/** The folder itself, and all that is where the worktrees are. Some disks take capitals for the same. */
const PLACE = /^\.orvel(\/worktrees(\/.+)?)?$/i
/** As git lists them: a link, or a file. */
const LINK_OR_FILE = /^:\d+ 1[02]0/

/**
 * Fails for a commit that has a file or a link where the sessions of agents work: checked out, it would take their
 * place, or have them work in another folder of the disk.
 */
export async function refuseClaimOnSessions(repository: string, commit: string): Promise<void> {
  const nothing = (await git(repository, ['hash-object', '-t', 'tree', '--stdin'])).trim()
  const list = ['diff', '--raw', '--no-renames', '-z', nothing, commit, '--', ':(icase).orvel']
  const fields = (await git(repository, list)).split('\0')
  const claim = fields.find((path, at) => PLACE.test(path) && LINK_OR_FILE.test(fields[at - 1] ?? ''))
  if (claim)
    throw new Error(
      `The repository has a file at "${claim}", where agents work. Remove it there, then try again.`,
    )
}
