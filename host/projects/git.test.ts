import { afterEach, expect, test, vi } from 'vitest'

import { resolveCommitAuthorIdentity } from './commit-identity'
import { productGitEnv } from './git'
import { isGitAuthError, isMissingRemoteRefError, isPushRejectedError } from './git-errors'
import {
  installationAuthGitConfigArgs,
  parseInstallationAuthUrl,
  sanitizeGitRemoteError,
} from './installation-auth'

afterEach(() => void vi.unstubAllEnvs())

test('git learns nothing of the user’s shell but where programs are and how text is written', () => {
  for (const name of ['GH_TOKEN', 'GIT_CONFIG_GLOBAL', 'SSH_AUTH_SOCK', 'HOME']) vi.stubEnv(name, 'mine')
  vi.stubEnv('PATH', '')
  vi.stubEnv('LANG', 'de_DE.UTF-8')
  vi.stubEnv('LC_ALL', '')
  vi.stubEnv('TMPDIR', '/tmp')
  expect(productGitEnv({ GIT_ASKPASS: 'ask' })).toEqual({
    PATH: '/usr/bin:/bin:/usr/local/bin',
    GIT_CONFIG_NOSYSTEM: '1',
    GIT_CONFIG_GLOBAL: '/dev/null',
    GIT_TERMINAL_PROMPT: '0',
    GH_TOKEN: '',
    GITHUB_TOKEN: '',
    GCM_INTERACTIVE: 'never',
    GIT_SSH_COMMAND: 'ssh -o BatchMode=yes',
    LANG: 'de_DE.UTF-8',
    LANGUAGE: 'en', // Failures are told apart by git's words.
    TMPDIR: '/tmp',
    GIT_ASKPASS: 'ask',
  })
})

test.each([
  ['https://x-access-token:a%5Fb@git.example/r@1', 'a_b', 'https://git.example/r@1'],
  [' HTTPS://X-Access-Token:100%@git.example/r ', '100%', 'https://git.example/r'],
  ['https://git.example/r', undefined, undefined],
  ['http://x-access-token:a@git.example/r', undefined, undefined],
])('%j carries the token %j', (url, token, scrubbedUrl) => {
  const auth = parseInstallationAuthUrl(url)
  expect([auth?.token, auth?.scrubbedUrl, auth?.authUrl]).toEqual([token, scrubbedUrl, token && url.trim()])
})

test('a token becomes a header, and is masked in messages', () => {
  const auth = parseInstallationAuthUrl('https://x-access-token:a@git.example:8443/r')!
  expect(installationAuthGitConfigArgs(auth)).toEqual([
    '-c',
    'credential.helper=',
    '-c',
    'http.https://git.example:8443/.extraHeader=AUTHORIZATION: basic eC1hY2Nlc3MtdG9rZW46YQ==',
  ])
  expect(sanitizeGitRemoteError('to https://x-access-token:a@git.example/r and back')).toBe(
    'to https://x-access-token:***@git.example/r and back',
  )
})

test.each([
  [['Yara Novak', 'yara@team.example'], 'Yara Novak <yara@team.example>'],
  [[undefined, ' yara@team.example '], 'yara <yara@team.example>'],
  [['', '@yara'], '@yara <@yara>'],
  [[], 'Orvel <noreply@orvel.example>'],
])('%j commits as %s', (given, expected) => {
  const { name, email } = resolveCommitAuthorIdentity(...given)
  expect(`${name} <${email}>`).toBe(expected)
})

test('failures are told apart by git’s words', () => {
  const kinds = (words: string) =>
    [isGitAuthError, isMissingRemoteRefError, isPushRejectedError].map((isKind) => isKind(words))
  expect(kinds('fatal: Authentication failed')).toEqual([true, false, false])
  expect(kinds("fatal: couldn't find remote ref refs/heads/work")).toEqual([false, true, false])
  expect(kinds('! [rejected] work (non-fast-forward)')).toEqual([false, false, true])
})
