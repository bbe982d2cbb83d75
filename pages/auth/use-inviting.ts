import { useRef } from 'react'
import { type CreatedInvite, orgsApi } from '@/core/endpoints/organisation'

/** The entries of a list as people write them. Mail programs put names before the brackets around an address. */
export const addressesIn = (text: string): string[] =>
  text.split(/[,;\n]/).flatMap((entry) => entry.match(/(?<=<)[^<>]+(?=>)/g) ?? entry.match(/\S+/g) ?? [])

/** Invites people to the workspace, each once: another attempt goes on where a failure has ended the one before. */
export function useInviting(): (emails: readonly string[]) => Promise<CreatedInvite[]> {
  const invited = useRef(new Map<string, CreatedInvite>())
  return async (emails) => {
    const invites = invited.current
    for (const email of emails) if (!invites.has(email)) invites.set(email, await orgsApi.createInvite(email))
    return emails.map((email) => invites.get(email)!)
  }
}
