import { PageToCome } from '@/ui/page-to-come'

export const SettingsPage = () => <PageToCome name="Settings" />
