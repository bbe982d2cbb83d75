/** The one page behind all settings: by itself under an address, or in a dialog over another page. */
import { Settings } from 'lucide-react'
import { type ReactNode, Suspense, useState } from 'react'
import { Navigate, useLocation, useParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { ROUTES } from '@/core/paths'
import { usePermissions } from '@/core/permissions'
import { PageHeader } from '@/ui/page-header'
import { narrowPageContentClass, pagePaddingClass } from '@/ui/page-layout'
import { Tab, TabList, Tabs } from '@/ui/tabs'
import { headerTitleClass } from '@/ui/text-styles'
import { TopBar } from '@/workspace/layout-slots'
import {
  findSettingsSection,
  navigableSettingsSections,
  type SettingsSectionDef,
  type SettingsSectionId,
  settingsPath,
  settingsSectionVisible,
} from '@/workspace/settings-sections'
import { AccountTab } from './personal/account-tab'
import { AppearanceTab } from './personal/appearance-tab'
import { useAccountForm, useSaving, useWorkspaceForm } from './forms'
import { AuditLogsTab } from './audit/audit-logs-tab'
import { HelpTab } from './personal/help-tab'
import { SettingsHeaderActionsHost } from './header-actions'
import { McpTab } from './personal/mcp-tab'
import { MembersTab } from './members/members-tab'
import { MemorySystemsTab } from './memory/memory-systems-tab'
import { SecretsTab } from './secrets/secrets-tab'
import { SecurityTab } from './personal/security-tab'
import { LoadingTab } from './tab-states'
import { UsageTab } from './usage/usage-tab'
import { WorkspaceDetailsTab } from './workspace-details-tab'

/**
 * Both forms of the page fall back to this section, so every viewer must be allowed to see it.
 * Otherwise RoutedSettings would redirect to the address it is already refusing.
 */
const FIRST_SECTION = 'account'

interface SettingsPageProps {
  /** The section of the inbox, which is built on the settings. */
  notifications: ReactNode
}

/**
 * The workspace is the key, so switching to another one mounts the page anew and drops the chosen
 * tab and whatever the forms held for the one before.
 */
export function SettingsPage(props: SettingsPageProps) {
  const { activeWorkspaceId } = useAuth()
  const Page = useLocation().pathname.startsWith(ROUTES.SETTINGS) ? RoutedSettings : EmbeddedSettings
  return <Page key={activeWorkspaceId} {...props} />
}

/** The section that the viewer may see, if it is one. */
function useSection(id: string): SettingsSectionDef | undefined {
  const { permissions } = usePermissions()
  // An unknown section and a forbidden one both give undefined, so the callers can't tell them
  // apart and treat them alike.
  return settingsSectionVisible(id, permissions) ? findSettingsSection(id) : undefined
}

function RoutedSettings({ notifications }: SettingsPageProps) {
  const section = useSection(useParams().tab ?? '')
  // This is decided at each render, so losing a right also moves a viewer who already has the
  // section open. Replacing the history entry keeps the Back button from returning to the refused
  // address and being sent away again.
  if (!section) return <Navigate replace to={settingsPath(FIRST_SECTION)} />
  return (
    <>
      <TopBar>
        <Settings className="text-muted-foreground" />
        <span className={headerTitleClass}>Settings</span>
      </TopBar>
      <SettingsFrame section={section} notifications={notifications} className={narrowPageContentClass} />
    </>
  )
}

function EmbeddedSettings({ notifications }: SettingsPageProps) {
  const { permissions } = usePermissions()
  const [selected, setSelected] = useState(FIRST_SECTION)
  // The selection stays in the state when the right to it is lost, and shows again if the right
  // returns. The tabs below take section.id and not selected, so the marked tab is the section on
  // view.
  const section = useSection(selected) ?? findSettingsSection(FIRST_SECTION)!
  return (
    <SettingsFrame section={section} notifications={notifications} className={pagePaddingClass}>
      <Tabs value={section.id} onValueChange={setSelected}>
        <TabList label="Settings" className="overflow-x-auto border-b">
          {navigableSettingsSections(permissions).map(({ id, label, Icon }) => (
            <Tab
              key={id}
              value={id}
              className="-mb-px h-9 rounded-none border-b-2 border-transparent focus-visible:-outline-offset-2 data-[state=active]:border-primary data-[state=active]:bg-transparent"
            >
              <Icon />
              {label}
            </Tab>
          ))}
        </TabList>
      </Tabs>
    </SettingsFrame>
  )
}

/** Each section begins at its start, also where the one before was scrolled. */
const showFromTop = (page: HTMLElement | null) => {
  // React calls this with the element when it mounts and with null when it goes. It is defined
  // outside the component to stay the same function: one made at each render would be called each
  // time and scroll the page back while somebody types.
  page?.scrollIntoView({ block: 'start' })
}

interface SettingsFrameProps extends SettingsPageProps {
  /**
   * The callers pick it with the viewer's permissions in mind; the frame itself checks none.
   */
  section: SettingsSectionDef
  className: string
  /** Leads to the other sections. */
  children?: ReactNode
}

/**
 * The forms and their saving states are held here, above the element that is keyed by section, so
 * they outlast a move from one section to the next. Called inside the tabs, these hooks would lose
 * their state with each change.
 */
function SettingsFrame({ section, notifications, className, children }: SettingsFrameProps) {
  const { id, label, description } = section
  const accountSaving = useSaving()
  const workspaceSaving = useSaving()
  const accountForm = useAccountForm()
  const workspaceForm = useWorkspaceForm()

  // State and not a ref, because the element exists only after the header has been mounted.
  // Setting it renders again, and the host can then hand the place for buttons to the section's
  // body.
  const [actionsSlot, setActionsSlot] = useState<Element | null>(null)

  // The record type demands a body for each section id, so a new section does not compile without
  // one. Writing them all here mounts nothing: only the one picked by id is rendered and starts to
  // load.
  const bodies: Readonly<Record<SettingsSectionId, ReactNode>> = {
    account: <AccountTab form={accountForm} saving={accountSaving} />,
    appearance: <AppearanceTab />,
    security: <SecurityTab />,
    mcp: <McpTab />,
    notifications,
    help: <HelpTab />,
    'team-members': <MembersTab />,
    groups: <MembersTab view="groups" />,
    secrets: <SecretsTab />,
    'memory-groups': <MemorySystemsTab />,
    usage: <UsageTab />,
    'audit-logs': <AuditLogsTab />,
    'workspace-details': <WorkspaceDetailsTab form={workspaceForm} saving={workspaceSaving} />,
  }
  // The key gives each section a fresh element, which makes showFromTop run again. Suspense wraps
  // only the body, so heading and tabs stay in place while a section loads.
  return (
    <div key={id} ref={showFromTop} className={className}>
      <div className="mb-6 flex flex-col gap-4">
        {/* In a dialog, clear of the button that closes it. */}
        <div className={children ? 'pr-10' : undefined}>
          <PageHeader
            title={label}
            description={description}
            actions={<div ref={setActionsSlot} className="flex flex-wrap items-center gap-2" />}
          />
        </div>
        {children}
      </div>
      <SettingsHeaderActionsHost value={actionsSlot}>
        <Suspense fallback={<LoadingTab />}>{bodies[id]}</Suspense>
      </SettingsHeaderActionsHost>
    </div>
  )
}
