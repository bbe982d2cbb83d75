import { PanelToCome } from '@/ui/page-to-come'

export interface NotificationDetailProps {
  notificationId: string
  /** The user goes on to what the notification is about. */
  onLeave: () => void
}

export const NotificationDetail = (_props: NotificationDetailProps) => <PanelToCome name="Notification" />
