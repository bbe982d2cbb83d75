/*
 * Shows the settings in a dialog, fetching the page and its notifications tab as separate modules
 * once they are first rendered, with nothing in their place meanwhile.
 */
import { lazy } from 'react'
import { BareDialog } from '@/ui/dialog'
import { PageBoundary } from './page-boundary'

/**
 * `lazy` expects a default export, so the named one is wrapped.
 */
const SettingsPage = lazy(async () => ({ default: (await import('@/settings/settings-page')).SettingsPage }))
const NotificationsTab = lazy(async () => ({
  default: (await import('@/notifications/notifications-tab')).NotificationsTab,
}))

interface SettingsDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
}

/** The settings over whatever page shows. */
export const SettingsDialog = (props: SettingsDialogProps) => (
  <BareDialog {...props} focusesFields={false} title="Settings" className="h-[92vh] max-w-320">
    <PageBoundary loading={null}>
      <SettingsPage notifications={<NotificationsTab />} />
    </PageBoundary>
  </BareDialog>
)
