import { useEffect } from 'react'
import { useParams } from 'react-router'
import { pagePaddingClass } from '@/ui/page-layout'
import { useNotificationUiStore } from './notification-ui'
import { NotificationsList } from './notifications-list'

/** The inbox as a page of its own. A notification named in the address opens over it, for as long as the address stays. */
export function Notifications() {
  const { notificationId } = useParams()
  useEffect(() => {
    if (!notificationId) return undefined
    const { openDetail, closeDetail } = useNotificationUiStore.getState()
    openDetail(notificationId)
    return () => closeDetail({ leaving: true })
  }, [notificationId])
  return (
    <div className={pagePaddingClass}>
      <div className="mx-auto flex w-full max-w-[48rem] flex-col">
        <NotificationsList variant="page" />
      </div>
    </div>
  )
}
