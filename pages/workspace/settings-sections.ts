/** The sections of the settings, and who may open them. */
import {
  Bell,
  Building2,
  ChartColumn,
  CircleQuestionMark,
  KeyRound,
  type LucideIcon,
  Network,
  Palette,
  Plug,
  ScrollText,
  Shield,
  User,
  Users,
  UsersRound,
} from 'lucide-react'
import { ROUTES } from '@/core/paths'
import type { PermissionFlags } from '@/core/permissions'

interface Section<Id> {
  id: Id
  label: string
  description: string
  Icon: LucideIcon
  /** Reached by a link of its own, not from the list of sections. */
  hideFromNav?: boolean
  /** Everybody, where nothing is said. */
  visibleTo?: (permissions: PermissionFlags) => boolean
}

/**
 * Returns the list as it is. The call is there for the types: it checks each entry against Section
 * and infers Id as the union of the literal ids, which a plain Section<string>[] would widen to
 * string.
 */
const sections = <Id extends string>(list: readonly Section<Id>[]) => list

const PERSONAL_SETTINGS_SECTIONS = sections([
  {
    id: 'account',
    label: 'Account',
    description: 'Manage your personal information and preferences',
    Icon: User,
  },
  {
    id: 'appearance',
    label: 'Appearance',
    description: 'Customize how the application looks',
    Icon: Palette,
  },
  {
    id: 'security',
    label: 'Security',
    description: 'Protect your account with security settings',
    Icon: Shield,
  },
  {
    id: 'mcp',
    label: 'MCP Connections',
    description: 'Connect AI apps like Claude and Cursor to Orvel',
    Icon: Plug,
  },
  {
    id: 'notifications',
    label: 'Notifications',
    description: 'Choose how and when you get notified',
    Icon: Bell,
  },
  {
    id: 'help',
    label: 'Help & Support',
    description: 'Contact the Orvel team with questions or feedback',
    Icon: CircleQuestionMark,
    hideFromNav: true,
  },
])

/**
 * A super admin passes this test and the next one even without a role in the organisation.
 */
const admins = ({ isOrgAdmin, isSuperAdmin }: PermissionFlags) => isOrgAdmin || isSuperAdmin
const members = ({ isOrgMember, isSuperAdmin }: PermissionFlags) => isOrgMember || isSuperAdmin

const WORKSPACE_SETTINGS_SECTIONS = sections([
  {
    id: 'workspace-details',
    label: 'Details',
    description: 'Manage your workspace name and identity',
    Icon: Building2,
    visibleTo: admins,
  },
  {
    id: 'team-members',
    label: 'Team Members',
    description: 'Manage workspace members and invitations',
    Icon: Users,
    visibleTo: members,
  },
  {
    id: 'groups',
    label: 'Groups',
    description: 'Organize members into groups for access and mentions',
    Icon: UsersRound,
    visibleTo: members,
  },
  {
    id: 'secrets',
    label: 'Secrets',
    description: 'Store environment variables securely for your workspace',
    Icon: KeyRound,
    // This flag alone decides, so being an admin counts here only as far as canViewSecrets
    // reflects it.
    visibleTo: ({ canViewSecrets }) => canViewSecrets,
  },
  {
    id: 'memory-groups',
    label: 'Memory Systems',
    description: "Let related projects search each other's memory",
    Icon: Network,
    visibleTo: members,
  },
  {
    id: 'usage',
    label: 'Usage',
    description: 'Monitor token consumption across your workspace',
    Icon: ChartColumn,
    visibleTo: admins,
  },
  {
    id: 'audit-logs',
    label: 'Audit Logs',
    description: 'View login, group, membership and other important workspace actions',
    Icon: ScrollText,
    visibleTo: admins,
  },
])

const ALL_SECTIONS = [...PERSONAL_SETTINGS_SECTIONS, ...WORKSPACE_SETTINGS_SECTIONS]

export type SettingsSectionDef = (typeof ALL_SECTIONS)[number]
/**
 * Follows from the lists above, so a section added there extends this union by itself.
 */
export type SettingsSectionId = SettingsSectionDef['id']

/**
 * Takes any string, and gives undefined for one that names no section.
 */
export const findSettingsSection = (id: string): SettingsSectionDef | undefined =>
  ALL_SECTIONS.find((section) => section.id === id)

/**
 * The fallback covers a section without visibleTo and also an id that no section has, so true
 * doesn't prove that the section exists. A false from visibleTo stays false, as ?? replaces only
 * null and undefined.
 */
export const settingsSectionVisible = (id: string, permissions: PermissionFlags): boolean =>
  findSettingsSection(id)?.visibleTo?.(permissions) ?? true

/**
 * Can be worked out once, on loading, because no personal section depends on permissions. 'help'
 * is left out here but findSettingsSection still finds it.
 */
export const PERSONAL_SETTINGS_NAV = PERSONAL_SETTINGS_SECTIONS.filter(({ hideFromNav }) => !hideFromNav)

/**
 * Goes by permissions alone and doesn't look at hideFromNav, which no workspace section sets.
 */
export const visibleWorkspaceSettingsSections = (permissions: PermissionFlags): SettingsSectionDef[] =>
  WORKSPACE_SETTINGS_SECTIONS.filter(({ id }) => settingsSectionVisible(id, permissions))

/**
 * Personal sections come first. Someone with only isOrgMember gets those five, then
 * 'team-members', 'groups' and 'memory-groups'.
 */
export const navigableSettingsSections = (permissions: PermissionFlags): SettingsSectionDef[] => [
  ...PERSONAL_SETTINGS_NAV,
  ...visibleWorkspaceSettingsSections(permissions),
]

/**
 * The id isn't checked against the sections.
 */
export const settingsPath = (id: string): string => `${ROUTES.SETTINGS}/${id}`
