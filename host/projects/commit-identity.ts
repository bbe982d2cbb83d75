/** Whose name commits carry: the user's as the pages know it, never one that the machine is set up with. */
import { PRODUCT_GIT_AUTHOR_EMAIL, PRODUCT_GIT_AUTHOR_NAME } from '../settings'

interface CommitIdentity {
  name: string
  email: string
}

export function resolveCommitAuthorIdentity(name = '', email = ''): CommitIdentity {
  const address = email.trim()
  return {
    name: name.trim() || address.replace(/^([^@]+)@.*$/s, '$1') || PRODUCT_GIT_AUTHOR_NAME,
    email: address || PRODUCT_GIT_AUTHOR_EMAIL,
  }
}

export const commitIdentityArgs = (name: string, email: string): string[] => [
  '-c',
  `user.name=${name.trim() || PRODUCT_GIT_AUTHOR_NAME}`,
  '-c',
  `user.email=${email.trim() || PRODUCT_GIT_AUTHOR_EMAIL}`,
]
