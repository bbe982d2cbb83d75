/** What is typed into the settings and saved by a button. */
import { useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { activeMembership } from '@/core/accounts/auth-state'
import { detectTimeZone } from '@/core/time-zone'
import { profileApi } from '@/core/endpoints/account'
import { orgsApi } from '@/core/endpoints/organisation'
import { messageOf } from '@/core/message-of'
import { outdate } from '@/core/query/other-windows'
import type { QueryKey } from '@/core/query/query-engine'
import { queryKeys } from '@/core/query/query-keys'
import { useSharedEdit } from '@/core/use-shared-edit'
import { useStillHere } from '@/core/use-still-here'
import type { SaveStatus } from '@/ui/settings-rows'
import { tellFailure } from '@/ui/tell-failure'
import { useRefusal } from './use-section-query'

const SAVED_SHOWN_MS = 2000

/** Of one form. It outlasts a look at another section. */
export function useSaving() {
  const [{ status, error }, setState] = useState<{ status: SaveStatus; error?: string }>({ status: 'idle' })
  const noteRefusal = useRefusal()
  const stillHere = useStillHere()
  /** Work that answers false has saved nothing: the user has to decide first. */
  const save = async (work: () => Promise<unknown>, otherwise: string) => {
    const isStillHere = stillHere()
    setState({ status: 'saving' })
    try {
      if ((await work()) === false) {
        setState({ status: 'idle' })
        return
      }
    } catch (failure) {
      noteRefusal(failure)
      setState({ status: 'idle', error: messageOf(failure, otherwise) })
      if (!isStillHere()) tellFailure(otherwise, failure)
      return
    }
    setState({ status: 'saved' })
    setTimeout(
      () => setState((current) => (current.status === 'saved' ? { status: 'idle' } : current)),
      SAVED_SHOWN_MS,
    )
  }
  return { status, error, save }
}

export type Saving = ReturnType<typeof useSaving>

/** Follows the record, except for what somebody has changed here: that stands until the record has it too. */
export function useDraft(saved: string) {
  const [draft, setDraft] = useState({ text: saved, saved })
  if (draft.saved !== saved) setDraft({ text: draft.text.trim() === draft.saved ? saved : draft.text, saved })
  return [draft.text, (text: string) => setDraft({ text, saved })] as const
}

/** Shows what has changed of the user or the workspace everywhere, in the other windows too. */
export function useAccountRefresh() {
  const { activeWorkspaceId, refreshUserData } = useAuth()
  const refresh = (...outdated: QueryKey[]) =>
    Promise.all([refreshUserData(), outdate(queryKeys.account.user(), ...outdated)])
  return {
    afterProfile: () => refresh(queryKeys.org.users(activeWorkspaceId)),
    afterWorkspace: () => refresh(),
  }
}

const asText = (value: unknown): string => (typeof value === 'string' ? value : '')

export function useAccountForm() {
  const { dbUser, user } = useAuth()
  const { afterProfile } = useAccountRefresh()
  const savedName = dbUser?.name ?? asText(user?.profile.name)
  const savedZone = dbUser?.timezone || detectTimeZone()
  const [name, setName] = useDraft(savedName)
  const [timeZone, setTimeZone] = useDraft(savedZone)
  return {
    name,
    setName,
    timeZone,
    setTimeZone,
    email: dbUser?.email ?? asText(user?.profile.email),
    hasChanged: name.trim() !== savedName || timeZone !== savedZone,
    save: async () => {
      await profileApi.updateProfile({
        ...(name.trim() !== savedName && { name: name.trim() }),
        ...(timeZone !== dbUser?.timezone && { timezone: timeZone }),
      })
      await afterProfile()
    },
  }
}

export function useWorkspaceForm() {
  const { company, refreshUserData } = useAuth()
  const { afterWorkspace } = useAccountRefresh()
  const { value, change, hasChanges, ...edit } = useSharedEdit({
    saved: { name: company?.name ?? '' },
    read: async () => {
      await refreshUserData()
      return { name: activeMembership()?.company.name ?? '' }
    },
    write: async ({ name }) => {
      await orgsApi.updateOrg(name.trim())
      await afterWorkspace()
    },
  })
  return {
    ...edit,
    name: value.name,
    setName: (name: string) => change({ name }),
    hasChanged: value.name.trim() !== '' && hasChanges,
  }
}
