/** What git's own words say about a failure with the remote. */

const says =
  (...phrases: string[]) =>
  (message: string): boolean => {
    const text = message.toLowerCase()
    return phrases.some((phrase) => text.includes(phrase))
  }

export const isGitAuthError = says(
  'authentication failed',
  'invalid username or password',
  'permission denied',
  '403',
  '401',
)

export const isMissingRemoteRefError = says("couldn't find remote ref", 'not found', 'unknown revision')

export const isPushRejectedError = says('rejected', 'fetch first', 'non-fast-forward')
