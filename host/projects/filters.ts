import { askGit } from './git'

const COMMANDS = String.raw`^(filter\..*\.(clean|smudge|process)|merge\..*\.driver)$`
const ONLY_LARGE_FILES = /^(\S+ git-lfs [\w %-]+\n)*$/

/**
 * The token for a run that writes files. Git then runs what the repository's settings name for it, often a script
 * that every colleague can change: only the one that fetches large files gets the token.
 */
export async function tokenForFilters(repository: string, token?: string): Promise<string | undefined> {
  const commands = await askGit(repository, ['config', '--get-regexp', COMMANDS])
  return ONLY_LARGE_FILES.test(commands ?? '') ? token : undefined
}
