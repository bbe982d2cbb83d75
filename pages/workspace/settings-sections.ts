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

export type SettingsSectionId =
  | 'account'
  | 'appearance'
  | 'security'
  | 'mcp'
  | 'notifications'
  | 'help'
  | 'workspace-details'
  | 'team-members'
  | 'groups'
  | 'secrets'
  | 'memory-groups'
  | 'usage'
  | 'audit-logs'

export interface SettingsSectionDef {
  id: SettingsSectionId
  label: string
  description: string
  Icon: LucideIcon
  /** Reached by a link of its own, not from the list of sections. */
  hideFromNav?: boolean
}

const PERSONAL_SETTINGS_SECTIONS: readonly SettingsSectionDef[] = [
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
]

type MayOpen = (permissions: PermissionFlags) => boolean
const admins: MayOpen = ({ isOrgAdmin, isSuperAdmin }) => isOrgAdmin || isSuperAdmin
const members: MayOpen = ({ isOrgMember, isSuperAdmin }) => isOrgMember || isSuperAdmin

const WORKSPACE_SETTINGS_SECTIONS: readonly (SettingsSectionDef & { visibleTo: MayOpen })[] = [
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
]

export const settingsSectionVisible = (id: string, permissions: PermissionFlags): boolean =>
  WORKSPACE_SETTINGS_SECTIONS.find((section) => section.id === id)?.visibleTo(permissions) ?? true

export const PERSONAL_SETTINGS_NAV = PERSONAL_SETTINGS_SECTIONS.filter(({ hideFromNav }) => !hideFromNav)

export const visibleWorkspaceSettingsSections = (permissions: PermissionFlags): SettingsSectionDef[] =>
  WORKSPACE_SETTINGS_SECTIONS.filter(({ visibleTo }) => visibleTo(permissions))

export const navigableSettingsSections = (permissions: PermissionFlags): SettingsSectionDef[] => [
  ...PERSONAL_SETTINGS_NAV,
  ...visibleWorkspaceSettingsSections(permissions),
]

export const findSettingsSection = (id: string): SettingsSectionDef | undefined =>
  [...PERSONAL_SETTINGS_SECTIONS, ...WORKSPACE_SETTINGS_SECTIONS].find((section) => section.id === id)

export const settingsPath = (id: string): string => `${ROUTES.SETTINGS}/${id}`
