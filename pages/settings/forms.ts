/** What is typed into the settings and saved by a button. */
import { useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { activeMembership } from '@/core/accounts/auth-state'
import { useTimeout } from '@/core/clock'
import { detectTimeZone } from '@/core/time-zone'
import { profileApi } from '@/core/endpoints/account'
import { orgsApi } from '@/core/endpoints/organisation'
import { outdate } from '@/core/query/other-windows'
import type { QueryKey } from '@/core/query/query-engine'
import { queryKeys } from '@/core/query/query-keys'
import { useSharedEdit } from '@/core/use-shared-edit'
import type { SaveStatus } from '@/ui/settings-rows'
import { useWork } from '@/ui/use-work'
import { useRefusal } from './use-section-query'

const SAVED_SHOWN_MS = 2000

/** Of one form. It outlasts a look at another section. */
export function useSaving() {
  const { running, failure, run } = useWork()
  const [isSaved, setIsSaved] = useState(false)
  // The time runs only while isSaved is true, then the status falls back to idle.
  useTimeout(() => setIsSaved(false), SAVED_SHOWN_MS, isSaved)
  const noteRefusal = useRefusal()
  /** Work that answers false has saved nothing: the user has to decide first. */
  const save = (work: () => Promise<unknown>, otherwise: string) => {
    const step = async () => {
      // Takes back an earlier success first, or it would still show after this attempt had failed
      // or answered false.
      setIsSaved(false)
      try {
        // Only false itself counts as not saved: work that resolves to undefined, like the save of
        // useAccountForm, does count.
        setIsSaved((await work()) !== false)
      } catch (error) {
        noteRefusal(error)
        // Thrown on so that run learns of the failure. Swallowed here, the step would pass for a
        // success.
        throw error
      }
    }
    return run('save', step, otherwise)
  }
  const status: SaveStatus = running ? 'saving' : isSaved ? 'saved' : 'idle'
  return { status, error: failure, save }
}

export type Saving = ReturnType<typeof useSaving>

/** Follows the record, except for what somebody has changed here: that stands until the record has it too. */
export function useDraft(saved: string) {
  // The text is kept with the record it was typed against, which is how a later change of the
  // record is noticed.
  const [draft, setDraft] = useState({ text: saved, saved })
  // Set while rendering, and only once per change, since the new record is stored along. With
  // "Ann" saved and "Ann " in the field, a record that becomes "Bea" puts "Bea" there. Had
  // somebody typed "Cy", that would stay, now measured against "Bea".
  if (draft.saved !== saved) setDraft({ text: draft.text.trim() === draft.saved ? saved : draft.text, saved })
  return [draft.text, (text: string) => setDraft({ text, saved })] as const
}

/** Shows what has changed of the user or the workspace everywhere, in the other windows too. */
export function useAccountRefresh() {
  const { activeWorkspaceId, refreshUserData } = useAuth()
  // Both run side by side, and the promise resolves when both are done.
  const refresh = (...outdated: QueryKey[]) =>
    Promise.all([refreshUserData(), outdate(queryKeys.account.user(), ...outdated)])
  return {
    // The list of users holds the profile's name too, so it is outdated along with the account.
    afterProfile: () => refresh(queryKeys.org.users(activeWorkspaceId)),
    afterWorkspace: () => refresh(),
  }
}

const asText = (value: unknown): string => (typeof value === 'string' ? value : '')

export function useAccountForm() {
  const { dbUser, user } = useAuth()
  const { afterProfile } = useAccountRefresh()
  const savedName = dbUser?.name ?? asText(user?.profile.name)
  // An empty zone counts as none here, and the browser's takes its place.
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
      // Only what differs is sent. The zone is compared with the stored one, not with savedZone:
      // for a user without a stored zone, a new name takes the detected zone along, though that
      // zone alone doesn't count as a change in hasChanged.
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
      // Asked for after the refresh, because the company above belongs to the render this function
      // was made in.
      return { name: activeMembership()?.company.name ?? '' }
    },
    write: async ({ name }) => {
      // The name goes out trimmed, while the field may still show the spaces.
      await orgsApi.updateOrg(name.trim())
      await afterWorkspace()
    },
  })
  // A name of spaces alone is no change that could be saved, whatever the edit itself says.
  return {
    ...edit,
    name: value.name,
    setName: (name: string) => change({ name }),
    hasChanged: value.name.trim() !== '' && hasChanges,
  }
}
