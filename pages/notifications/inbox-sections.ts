/** The inbox as people need it: what waits for them first, then what has happened. */
import { useEffect, useMemo, useState } from 'react'
import { type InboxItemDetails, notificationsApi } from '@/core/endpoints/notifications'
import { errorStatus } from '@/core/api/errors'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { deepEqual } from '@/core/deep-equal'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { useLastAnswer } from '@/core/query/use-last-answer'
import { useLatest } from '@/core/use-latest'
import { runStatus } from './detail-texts'
import { inboxItemResolutionLabel, isInboxItemActionable } from './inbox-item'
import { useInboxStore } from './inbox-store'
import { type InboxNotification, notificationFields } from './notification-body'
import { isActionCandidate, isRunFailedNotification, isRunNotification } from './notification-kinds'

type List = readonly InboxNotification[]
type Details = ReadonlyMap<string, InboxItemDetails>

const NO_DETAILS: Details = new Map()

/** Each is a request of its own, so only so many of the newest that wait for the user are looked after at once. */
const MOST_WAITING = 15
const MOST_PREVIEWS = 15
/** The rest can be read without knowing what needs the user. */
const LONGEST_WAIT_MS = 5000

/** How the thing stands that a notification tells of; nothing when the workspace can't know which one it is. */
export async function fetchDetails(notification: InboxNotification): Promise<InboxItemDetails | null> {
  const details = await askForDetails(notification)
  // Where nothing is known of the run any more, its notification still says how it ended.
  return details?.kind === 'run' && !runStatus(details) && isRunFailedNotification(notification)
    ? { ...details, run: { ...details.run, status: 'stopped' } }
    : details
}

async function askForDetails(notification: InboxNotification): Promise<InboxItemDetails | null> {
  const { transactionId } = notification
  if (transactionId) return notificationsApi.getApprovalDetails(transactionId)
  const toolCallId = notificationFields(notification).tool_call_id
  return toolCallId ? notificationsApi.getApprovalDetails('_', { toolCallId }) : null
}

/** It takes a place as long as it waits for the user, or may do so for all that is known. */
const takesPlace = (details: InboxItemDetails | undefined) => !details || isInboxItemActionable(details)

/** Nothing is left to ask: it has been decided, has ended, or is gone. */
const isOver = (details: InboxItemDetails | undefined) =>
  !takesPlace(details) &&
  (!details?.kind || details.kind === 'run' || inboxItemResolutionLabel(details) !== null)

/** What was known stays, unless the workspace says that it is gone: without a connection, things still need people. */
async function fetchAllDetails(items: List, known: Details): Promise<{ details: Details; failure: unknown }> {
  const details = new Map(known)
  let failure: unknown = null
  const ask = async (item: InboxNotification) => {
    try {
      const answer = (await fetchDetails(item)) ?? {}
      // Its row isn't drawn again for the same answer.
      if (!deepEqual(answer, details.get(item.id))) details.set(item.id, answer)
    } catch (error) {
      if (errorStatus(error) === 404) details.set(item.id, {})
      else failure = error
    }
  }
  const open = items.filter(({ id }) => !isOver(details.get(id)))
  for (let free = MOST_WAITING; free > 0 && open.length > 0;) {
    const asked = open.splice(0, free)
    await Promise.all(asked.map(ask))
    free -= asked.filter(({ id }) => takesPlace(details.get(id))).length
  }
  return { details, failure }
}

function useInboxDetails(items: List) {
  const ids = items.map(({ id }) => id)
  const query = useWorkspaceQuery({
    queryKey: (workspace) => queryKeys.notifications.details(workspace, ids),
    queryFn: async ({ queryKey }) => {
      const { details, failure } = await fetchAllDetails(items, known())
      if (failure === null) return details
      // What has been told shows, and the rest is asked for again: it may be waiting for the user.
      queryClient.setQueryData(queryKey, details)
      throw failure
    },
    enabled: items.length > 0,
  })
  const details: Details = useLastAnswer(query) ?? NO_DETAILS
  const known = useLatest(details)
  return { details, isLoading: query.isLoading }
}

const NONE: List = []

/** `previews`: with the details of agents' runs, which say how they ended. */
export function useInboxSections({ previews = false } = {}) {
  const status = useInboxStore((inbox) => inbox.status)
  const notifications = useInboxStore((inbox) => inbox.notifications)
  const olderCandidates = useInboxStore((inbox) => inbox.olderCandidates)
  const groups = useMemo(() => {
    const ids = new Set(notifications.map(({ id }) => id))
    return {
      list: notifications,
      candidates: notifications.filter(isActionCandidate),
      older: olderCandidates.filter(({ id }) => !ids.has(id)),
      runs: notifications.filter(isRunNotification).slice(0, MOST_PREVIEWS),
    }
  }, [notifications, olderCandidates])
  const candidates = useInboxDetails(groups.candidates)
  const older = useInboxDetails(groups.older)
  const runs = useInboxDetails(previews ? groups.runs : NONE)

  // What needs the user stands above the rest, which would move when it comes. Once it shows, all of it stays, until the
  // inbox is opened anew.
  const [isKnown, setKnown] = useState(false)
  const isOpening = status === 'loading'
  const isOnItsWay = [candidates, older, runs].some((details) => details.isLoading)
  if (isOpening ? isKnown : !isKnown && !isOnItsWay) setKnown(!isKnown)
  const waitsForDetails = !isKnown && !isOpening
  useEffect(() => {
    if (!waitsForDetails) return undefined
    const timer = setTimeout(() => setKnown(true), LONGEST_WAIT_MS)
    return () => clearTimeout(timer)
  }, [waitsForDetails])

  return useMemo(() => {
    const { list } = groups
    const details = new Map([...runs.details, ...older.details, ...candidates.details])
    const needs = [...list, ...groups.older].filter(({ id }) => isInboxItemActionable(details.get(id)))
    const checking = candidates.isLoading
      ? groups.candidates
          .filter(({ id }) => takesPlace(details.get(id)))
          .slice(0, MOST_WAITING)
          .filter(({ id }) => !details.has(id))
      : NONE
    const above = new Set([...needs, ...checking])
    return {
      isLoading: !isKnown,
      needs,
      updates: list.filter((one) => !above.has(one)),
      details,
      /** How many may still turn out to need the user. */
      checkingCount: checking.length,
      unreadCount: [...new Set([...list, ...needs])].filter(({ isRead }) => !isRead).length,
    }
  }, [isKnown, groups, runs.details, older.details, candidates.details, candidates.isLoading])
}

export type InboxSections = ReturnType<typeof useInboxSections>
