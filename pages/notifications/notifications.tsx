import { PageToCome } from '@/ui/page-to-come'

export const Notifications = () => <PageToCome name="Notifications" />
