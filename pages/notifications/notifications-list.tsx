import { PanelToCome } from '@/ui/page-to-come'

export const NotificationsList = (_props: { variant: 'page' | 'popover' }) => (
  <PanelToCome name="Notifications" />
)
