import { useRef } from 'react'
import { type CreatedInvite, orgsApi } from '@/core/endpoints/organisation'

/** People write lists with commas, semicolons, spaces and lines between the addresses, mail programs with brackets. */
export const addressesIn = (text: string): string[] => text.split(/[\s,;<>]+/).filter(Boolean)

/** Without the names that mail programs write beside them. */
export const emailsIn = (text: string): string[] => addressesIn(text).filter((word) => word.includes('@'))

/** Invites people to the workspace, each once: another attempt goes on where a failure has ended the one before. */
export function useInviting(): (emails: readonly string[]) => Promise<CreatedInvite[]> {
  const invited = useRef(new Map<string, CreatedInvite>())
  return async (emails) => {
    const invites = invited.current
    for (const email of emails) if (!invites.has(email)) invites.set(email, await orgsApi.createInvite(email))
    return emails.map((email) => invites.get(email)!)
  }
}
