import { useEffect, useRef } from 'react'
import { NavigationType, useLocation, useNavigate, useNavigationType } from 'react-router'
import { accountKey, authState } from '@/core/accounts/auth-state'
import { getCustomAuthSessions } from '@/core/accounts/sessions'
import { switchAccountSession } from '@/core/accounts/switching'
import { notificationsApi } from '@/core/endpoints/notifications'
import { pathInCompany, ROUTES } from '@/core/paths'
import { wait } from '@/core/wait'
import { markNotificationRead } from './inbox'
import { knownNotifications, useInboxStore } from './inbox-store'
import type { InboxNotification } from './notification-body'
import { isRunNotification } from './notification-kinds'
import { notificationMessagePath, notificationRunPath, threadPath } from './notification-routes'
import { useNotificationUiStore } from './notification-ui'

const PATIENCE_MS = 5000

/** Of a notification that the desktop host has shown, a page that was hidden may hear a little later. */
async function findNotification(id: string): Promise<InboxNotification | undefined> {
  const find = () => knownNotifications(useInboxStore.getState()).find((one) => one.id === id)
  const mayCome = () => useInboxStore.getState().status !== 'off'
  if (!find()) useInboxStore.getState().refresh()
  for (const end = Date.now() + PATIENCE_MS; !find() && mayCome() && Date.now() < end;) await wait(50)
  return find()
}

/** Where a run that names no conversation has taken place. */
async function findRunThread({ transactionId }: InboxNotification): Promise<string | null> {
  if (!transactionId) return null
  try {
    const { run } = await notificationsApi.getApprovalDetails(transactionId)
    return threadPath(run?.project_id, run?.thread_id)
  } catch (error) {
    console.warn('[notifications] the run of a notification could not be found', error)
    return null
  }
}

const toldPath = (notification: InboxNotification): string | null =>
  notificationMessagePath(notification) ?? notificationRunPath(notification)

/** The conversation of which a notification tells. */
async function findPath(id: string): Promise<string | null> {
  const notification = await findNotification(id)
  if (!notification) return null
  const path = toldPath(notification)
  return path ?? (isRunNotification(notification) ? findRunThread(notification) : null)
}

/**
 * Opens what a notification tells of: its conversation where it has one, else its details. Whoever goes on while that
 * is looked for stays where they went.
 */
export function useOpenNotification(): (id?: string) => void {
  const navigate = useNavigate()
  const { key } = useLocation()
  const isRedirect = useNavigationType() === NavigationType.Replace
  const latestStep = useRef<unknown>(null)
  useEffect(() => {
    if (!isRedirect) latestStep.current = key
  }, [key, isRedirect])
  return (id) => {
    const step = (latestStep.current = Symbol(id))
    if (!id) {
      void navigate(ROUTES.NOTIFICATIONS)
      return
    }
    void markNotificationRead(id)
    void findPath(id).then((path) => {
      if (step !== latestStep.current) return
      if (path) void navigate(path)
      else useNotificationUiStore.getState().openDetail(id)
    })
  }
}

/**
 * For a notification that the system shows, and that may be clicked when the window has gone to another workspace or
 * account: it opens where it has come. Nobody opens what belongs to an account that has signed out.
 */
export function useOpenLater(open: (id: string) => void): (notification: InboxNotification) => () => void {
  const navigate = useNavigate()
  return (notification) => {
    const [account, companyId] = [accountKey(), authState.getState().activeWorkspaceId]
    return () => {
      const isSameAccount = account === accountKey()
      if (isSameAccount && companyId === authState.getState().activeWorkspaceId) {
        open(notification.id)
        return
      }
      if (!getCustomAuthSessions().some(({ sessionId }) => sessionId === account)) return
      if (!isSameAccount) void switchAccountSession(account, companyId ?? undefined)
      const path = toldPath(notification) ?? `${ROUTES.NOTIFICATIONS}/${encodeURIComponent(notification.id)}`
      void navigate(pathInCompany(path, companyId))
    }
  }
}
