/*
 * Draws the settings menu in two forms from the same entries: a list with headings and labels, or
 * a strip of icons. Personal sections come first, then the workspace sections that the user's
 * permissions allow, with help and sign-out in a separate block at the foot. Links and the
 * sign-out button go through the same Entry, EntryLabel and entryClass, so both forms are decided
 * by one flag passed down.
 */
import { LogOut } from 'lucide-react'
import type { ReactElement } from 'react'
import { Link, useMatch } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { usePermissions } from '@/core/permissions'
import {
  findSettingsSection,
  PERSONAL_SETTINGS_NAV,
  type SettingsSectionDef,
  settingsPath,
  visibleWorkspaceSettingsSections,
} from '@/workspace/settings-sections'
import { cn } from '@/ui/cn'
import { SidebarDivider } from '@/ui/sidebar-list'
import { navItemActiveClass, navItemIdleClass } from '@/ui/text-styles'
import { Tooltip } from '@/ui/tooltip'

/** For the strip that a collapsed sidebar leaves, every entry is its icon. */
export function SettingsNavigation({ iconsOnly = false }: { iconsOnly?: boolean }) {
  const { logout } = useAuth()
  // When this is empty, the divider and the "Workspace" heading are dropped along with the links.
  const workspaceSections = visibleWorkspaceSettingsSections(usePermissions().permissions)
  // The assertion relies on a section with the id "help" being defined; whoever renames that id
  // has to change it here too.
  const help = findSettingsSection('help')!
  const list = (sections: readonly SettingsSectionDef[]) =>
    sections.map((section) => <SectionLink key={section.id} section={section} iconOnly={iconsOnly} />)
  return (
    <>
      <nav aria-label="Settings" className="flex min-h-0 flex-1 flex-col gap-px scroll-list py-2 pl-2">
        {!iconsOnly && <Heading>Personal</Heading>}
        {list(PERSONAL_SETTINGS_NAV)}
        {workspaceSections.length > 0 && (
          <>
            <SidebarDivider />
            {!iconsOnly && <Heading>Workspace</Heading>}
            {list(workspaceSections)}
          </>
        )}
      </nav>
      <div className="flex flex-col gap-px border-t p-2">
        <SectionLink section={help} iconOnly={iconsOnly} />
        <Entry label="Sign out" iconOnly={iconsOnly}>
          <button
            type="button"
            onClick={() => {
              // The click handler doesn't wait for the promise, so a failure is caught here and
              // logged; otherwise it would surface as an unhandled rejection.
              logout().catch((error: unknown) => console.error('Logout failed:', error))
            }}
            className={cn(entryClass(iconsOnly), navItemIdleClass, iconsOnly && 'text-danger')}
          >
            <LogOut />
            <EntryLabel iconOnly={iconsOnly}>Sign out</EntryLabel>
          </button>
        </Entry>
      </div>
    </>
  )
}

/**
 * Left out of the icon strip, where the divider alone separates the two groups.
 */
const Heading = ({ children }: { children: string }) => (
  <h2 className="flex h-7 items-center px-2 text-xs font-semibold text-faint-foreground">{children}</h2>
)

/**
 * Shared by links and the sign-out button so that they line up. In the strip an entry becomes a
 * centred square of fixed size.
 */
const entryClass = (iconOnly: boolean): string =>
  cn(
    'flex min-h-7 items-center gap-2 rounded-md px-2 py-1 text-left select-none focus-visible:-outline-offset-2',
    iconOnly && 'size-9 justify-center self-center',
  )

function SectionLink({
  section: { id, label, Icon },
  iconOnly,
}: {
  section: SettingsSectionDef
  iconOnly: boolean
}) {
  const path = settingsPath(id)
  // A string pattern has to match the whole path, so an address below this section's own doesn't
  // mark it as open. The result sets aria-current for screen readers as well as the colours.
  const isOpen = useMatch(path) !== null
  return (
    <Entry label={label} iconOnly={iconOnly}>
      <Link
        to={path}
        aria-current={isOpen ? 'page' : undefined}
        className={cn(entryClass(iconOnly), isOpen ? navItemActiveClass : navItemIdleClass)}
      >
        <Icon className={isOpen ? undefined : 'text-muted-foreground'} />
        <EntryLabel iconOnly={iconOnly}>{label}</EntryLabel>
      </Link>
    </Entry>
  )
}

/**
 * In the strip the label is hidden from sight only: it stays in the document, so a screen reader
 * can still name the link or button.
 */
const EntryLabel = ({ iconOnly, children }: { iconOnly: boolean; children: string }) => (
  <span className={iconOnly ? 'sr-only' : 'truncate'}>{children}</span>
)

/** An icon alone has its name in a tooltip. */
const Entry = ({ label, iconOnly, children }: { label: string; iconOnly: boolean; children: ReactElement }) =>
  iconOnly ? (
    <Tooltip label={label} side="right" sideOffset={10} delay={0}>
      {children}
    </Tooltip>
  ) : (
    children
  )
