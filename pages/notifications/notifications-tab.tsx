/** The section of the settings for what notifies the user, and how. */
import { BellRing } from 'lucide-react'
import { Fragment, useState } from 'react'
import { desktopBridge } from '@/core/desktop/bridge'
import { messageOf } from '@/core/message-of'
import { useWindowEvent } from '@/core/use-window-event'
import { Button } from '@/ui/button'
import { Switch } from '@/ui/choice'
import {
  SettingsCard,
  SettingsNotice,
  SettingsRow,
  SettingsSection,
  SettingsSectionStack,
} from '@/ui/settings-rows'
import { TableSkeleton } from '@/ui/skeleton'
import { FailureLine, FailureNote } from '@/ui/states'
import {
  isDesktopNotificationsEnabled,
  type Permission,
  requestNotificationPermission,
  setDesktopNotificationsPref,
  syncNotificationPermission,
} from './native-notification'
import { settingOf } from './notification-kinds'
import {
  type Channels,
  groupPreferences,
  NOTIFICATION_CHANNELS,
  type NotificationPreference,
  useChannelsChange,
  useNotificationPreferences,
} from './notification-preferences'

export function NotificationsTab() {
  // Passed as a function, so React reads the stored choice for the first render and not on each
  // one.
  const [isDesktopOn, setDesktopOn] = useState(isDesktopNotificationsEnabled)
  // Another window may have changed it.
  useWindowEvent('storage', () => setDesktopOn(isDesktopNotificationsEnabled()))
  const { preferences, error, isLoading, retry } = useNotificationPreferences()
  const changeDesktop = (isOn: boolean) => {
    // The switch moves at once and stays there. If the desktop application can't be told, that is
    // logged and the choice is not taken back.
    setDesktopOn(isOn)
    // Stored before the desktop application is told. In a plain browser there is no bridge, and
    // the optional chain then skips the call together with its `catch`.
    setDesktopNotificationsPref(isOn)
    // The host notifies while no page shows.
    desktopBridge()
      ?.setDesktopNotificationsEnabled?.(isOn)
      .catch((failure: unknown) => console.error('[notifications] the desktop app was not told', failure))
  }
  // Preferences are tested first, so a list that is there stays on screen even while it loads
  // again or after a later failure. The permission card stands outside that choice because it
  // needs nothing from the inbox service.
  return (
    <SettingsSectionStack>
      <DesktopPermissionCard isOn={isDesktopOn} />
      {preferences ? (
        <>
          <ChannelPreferencesCard
            preference={preferences.find(({ level }) => level === 'global')}
            isDesktopOn={isDesktopOn}
            onDesktopChange={changeDesktop}
          />
          <NotificationTypeGroups preferences={preferences.filter(({ level }) => level === 'template')} />
        </>
      ) : isLoading ? (
        <>
          <TableSkeleton label="Loading notification channels" rows={2} />
          <TableSkeleton label="Loading notification types" rows={2} />
        </>
      ) : (
        <FailureNote action={{ label: 'Retry', onClick: retry }}>
          <span className="block font-medium">Couldn't load notification preferences</span>
          {messageOf(error, 'Something went wrong.')}
        </FailureNote>
      )}
    </SettingsSectionStack>
  )
}

/**
 * A permission without an entry here counts as no problem, and the card stays away.
 */
const PERMISSION_TEXTS: Partial<Record<Permission, { title: string; text: string }>> = {
  default: {
    title: 'Desktop notifications need your permission',
    text: 'Allow them, and you hear of what needs you while you work elsewhere.',
  },
  denied: {
    title: 'Desktop notifications are blocked',
    text: 'Allow them for this site in the settings of your browser.',
  },
}

/** Says what stands between the user and the notifications that they have turned on. */
function DesktopPermissionCard({ isOn }: { isOn: boolean }) {
  const [permission, setPermission] = useState(syncNotificationPermission)
  // People come back from the settings of their browser.
  useWindowEvent('focus', () => setPermission(syncNotificationPermission()))
  const problem = PERMISSION_TEXTS[permission]
  // The desktop application shows them by itself.
  if (!isOn || !problem || desktopBridge()?.showNotification) return null
  // The answer goes straight into the state. When the user refuses, the card changes to the text
  // for `denied`, which has no button.
  const ask = () => void requestNotificationPermission().then(setPermission)
  // The button is offered for `default` alone, since a browser doesn't ask again once the user has
  // blocked notifications.
  return (
    <SettingsNotice
      icon={<BellRing />}
      title={problem.title}
      text={problem.text}
      action={permission === 'default' && <Button onClick={ask}>Allow notifications</Button>}
    />
  )
}

interface ToggleRowProps {
  label: string
  description?: string | undefined
  checked: boolean
  disabled?: boolean
  /**
   * Gets the state that the user wants, not the present one.
   */
  onChange: (isOn: boolean) => void
  failure?: string | null
}

/**
 * Without a description and a failure the row gets no second line. The hidden text names the
 * switch after its row, as in "Toggle Mentions", so that screen readers can tell the switches
 * apart.
 */
const ToggleRow = ({ label, description, failure, ...toggle }: ToggleRowProps) => (
  <SettingsRow
    label={label}
    description={
      (description || failure) && (
        <>
          {description}
          {failure && (
            <span role="alert" className="block text-danger">
              {failure}
            </span>
          )}
        </>
      )
    }
  >
    <Switch checked={toggle.checked} disabled={toggle.disabled} onCheckedChange={toggle.onChange}>
      <span className="sr-only">Toggle {label}</span>
    </Switch>
  </SettingsRow>
)

interface ChannelPreferencesCardProps {
  preference: NotificationPreference | undefined
  isDesktopOn: boolean
  onDesktopChange: (isOn: boolean) => void
}

function ChannelPreferencesCard({ preference, isDesktopOn, onDesktopChange }: ChannelPreferencesCardProps) {
  const { mutate, isPending, variables, error } = useChannelsChange(preference)
  // While a change is on its way, the channels sent lie over the stored ones: `{ in_app: true,
  // push: false }` with `{ push: true }` shows both as on. Once it settles, the preference counts
  // alone again, so a refused change goes back without extra code. Without a preference every
  // channel reads as off.
  const shown: Channels = { ...preference?.channels, ...(isPending && variables) }
  // The channel switches share one mutation, so both are disabled while either is being changed.
  // Each press sends just its own key.
  return (
    <SettingsSection
      title="Channels"
      description="Choose how you receive notifications across all notification types."
    >
      <SettingsCard>
        {NOTIFICATION_CHANNELS.map(({ key, label, description }) => (
          <Fragment key={key}>
            <ToggleRow
              label={label}
              description={description}
              checked={shown[key] ?? false}
              disabled={!preference || isPending}
              onChange={(isOn) => mutate({ [key]: isOn })}
            />
            {key === 'in_app' && (
              <DesktopNotificationsRow
                isOn={isDesktopOn}
                isInAppOn={shown.in_app ?? false}
                onChange={onDesktopChange}
              />
            )}
          </Fragment>
        ))}
      </SettingsCard>
      {error && <FailureLine>Couldn't update channel preference. Reverted.</FailureLine>}
    </SettingsSection>
  )
}

interface DesktopNotificationsRowProps {
  isOn: boolean
  /**
   * Comes from the channels as shown, so the desktop row reacts while a change to the in-app
   * channel is still under way.
   */
  isInAppOn: boolean
  onChange: (isOn: boolean) => void
}

/**
 * The row shows the stored choice and the in-app channel combined. Switching in-app off leaves the
 * stored choice alone, so the row comes back as it was once in-app is on again.
 */
const DesktopNotificationsRow = ({ isOn, isInAppOn, onChange }: DesktopNotificationsRowProps) => (
  <ToggleRow
    label="Desktop notifications"
    description="Show pop-up alerts on this computer. Applies to this device only."
    checked={isOn && isInAppOn}
    disabled={!isInAppOn}
    onChange={onChange}
  />
)

function NotificationTypeGroups({ preferences }: { preferences: readonly NotificationPreference[] }) {
  // Happens when the list was read but holds no entry of the level `template`.
  if (preferences.length === 0)
    return (
      <SettingsSection title="Notification types" description="Choose which events trigger a notification.">
        <SettingsCard>
          <SettingsRow
            label="No notification types yet"
            description="Notification types will appear here as they become available."
          />
        </SettingsCard>
      </SettingsSection>
    )
  // Falls back to the position as key for a preference whose workflow is missing.
  return groupPreferences(preferences).map(({ title, members }) => (
    <SettingsSection key={title} title={title}>
      <SettingsCard>
        {members.map((preference, place) => (
          <WorkflowPreferenceRow key={preference.workflow?.id ?? place} preference={preference} />
        ))}
      </SettingsCard>
    </SettingsSection>
  ))
}

function WorkflowPreferenceRow({ preference }: { preference: NotificationPreference }) {
  // Each row has its own mutation, so it waits alone and shows its failure beneath its own label.
  const { mutate, isPending, variables, error } = useChannelsChange(preference)
  const { channels, workflow } = preference
  // What is sent replaces the channels here instead of lying over them. That works because
  // `onChange` below sends a value for each channel of the preference.
  const shown = (isPending && variables) || channels
  // One switch stands for all channels of a kind and is on when at least one of them is. `{
  // in_app: false, push: true }` shows as on; a press sends false for both, and the next press
  // sends true for both.
  return (
    <ToggleRow
      label={workflow?.name || 'Notification'}
      description={settingOf(workflow?.identifier)?.description}
      checked={Object.values(shown).some(Boolean)}
      disabled={isPending}
      onChange={(isOn) => mutate(Object.fromEntries(Object.keys(channels).map((name) => [name, isOn])))}
      failure={error && "Couldn't update preference. Reverted."}
    />
  )
}
