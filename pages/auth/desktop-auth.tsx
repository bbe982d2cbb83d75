import { PageToCome } from '@/ui/page-to-come'

export const DesktopAuth = () => <PageToCome name="Sign in to the desktop app" />
