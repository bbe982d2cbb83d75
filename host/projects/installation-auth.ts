/** The token of a project's git integration: how it arrives, and how it reaches git without being kept anywhere. */
import { writeFileSync } from 'node:fs'
import { chmod, mkdtemp, readdir, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const USER = 'x-access-token'
const ASKPASS = 'orvel-git-askpass-'
const LONGEST_RUN_MS = 15 * 60_000

export interface InstallationAuth {
  token: string
  /** The repository's address without credentials. */
  scrubbedUrl: string
  authUrl: string
}

/** None when the address carries no installation token. */
export function parseInstallationAuthUrl(url: string): InstallationAuth | null {
  const authUrl = url.trim()
  const [, segment, rest] = /^https:\/\/x-access-token:([^@]+)@(.+)$/i.exec(authUrl) ?? []
  if (!segment || !rest) return null
  return { token: decoded(segment).trim(), scrubbedUrl: `https://${rest}`, authUrl }
}

function decoded(segment: string): string {
  try {
    return decodeURIComponent(segment)
  } catch {
    return segment
  }
}

const basicCredentials = (token: string): string => Buffer.from(`${USER}:${token}`).toString('base64')

/** Also with a port. A repository can name other servers for its large files, and those get no token. */
const hostOf = ({ scrubbedUrl }: InstallationAuth): string => /^https:\/\/([^/?#]*)/.exec(scrubbedUrl)![1]!

/** No credential helper is asked, and every request to the remote's own host carries the token. */
export const installationAuthGitConfigArgs = (auth: InstallationAuth): string[] => [
  '-c',
  'credential.helper=',
  '-c',
  `http.https://${hostOf(auth)}/.extraHeader=AUTHORIZATION: basic ${basicCredentials(auth.token)}`,
]

/**
 * Git-lfs asks again whenever a server refuses an answer, without end. So it tells the program that answers of each
 * refusal, as it would a credential helper, and then nothing is answered any more.
 */
export const TOLD_OF_REFUSALS = ['-c', 'credential.helper=/bin/sh "$GIT_ASKPASS"']

/** Answers git's questions for the remote's credentials as long as `fn` runs. */
export async function withInstallationAskpass<Result>(
  auth: InstallationAuth,
  fn: (env: Record<string, string>) => Promise<Result>,
): Promise<Result> {
  await removeForgotten()
  const folder = await mkdtemp(join(tmpdir(), ASKPASS))
  try {
    const tokenFile = join(folder, 'token')
    const script = join(folder, 'askpass.sh')
    await writeFile(tokenFile, auth.token, { mode: 0o600 })
    // At one go: a process that starts while the file is open for writing keeps it from running ("Text file busy").
    writeFileSync(script, askpassScript(hostOf(auth), tokenFile), { mode: 0o700 })
    await chmod(script, 0o700).catch(() => {}) // Not every platform knows permissions.
    return await fn({ GIT_ASKPASS: script, SSH_ASKPASS: script, GIT_TERMINAL_PROMPT: '0' })
  } finally {
    await rm(folder, { recursive: true, force: true }).catch(() => {}) // The run's outcome counts.
  }
}

/** An application that was killed in the middle of a run could not remove its token. */
async function removeForgotten(): Promise<void> {
  const names = await readdir(tmpdir()).catch(() => [])
  for (const name of names.filter((one) => one.startsWith(ASKPASS))) {
    const folder = join(tmpdir(), name)
    const { mtimeMs } = await stat(folder).catch(() => ({ mtimeMs: Infinity }))
    if (Date.now() - mtimeMs > LONGEST_RUN_MS)
      await rm(folder, { recursive: true, force: true }).catch(() => {}) // Another user's, perhaps.
  }
}

/** Whole questions, as git and git-lfs ask them: the names in others may be made to look like this host's. */
const askpassScript = (host: string, tokenFile: string): string => `#!/bin/sh
host=${quoted(host)}
case "$1" in
  "Username for 'https://$host': " | "Username for \\"https://$host\\"") echo ${USER} ;;
  "Password for 'https://${USER}@$host': " | "Password for \\"https://${USER}@$host\\"") cat ${quoted(tokenFile)} 2>/dev/null ;;
  erase) rm -f ${quoted(tokenFile)} ;;
  *) exit 1 ;;
esac
`

const quoted = (text: string): string => `'${text.replaceAll("'", `'\\''`)}'`

export const sanitizeGitRemoteError = (message: string): string =>
  message.replace(/https:\/\/x-access-token:[^@\s]+@/gi, `https://${USER}:***@`)

/** The text without the token in any of its forms. */
export function maskInstallationToken(text: string, token?: string): string {
  const masked = sanitizeGitRemoteError(text).replace(/(AUTHORIZATION: basic )\S+/gi, '$1***')
  if (!token) return masked
  return [token, encodeURIComponent(token), basicCredentials(token)].reduce(
    (rest, secret) => rest.replaceAll(secret, '***'),
    masked,
  )
}
