import { PanelToCome } from '@/ui/page-to-come'

/** The section of the settings for what notifies the user, and how. */
export const NotificationsTab = () => <PanelToCome name="Notifications" />
