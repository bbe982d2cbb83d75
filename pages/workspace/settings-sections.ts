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
  section: 'personal' | 'workspace'
  /** Reached by a link of its own, not from the list of sections. */
  hideFromNav?: boolean
}

const PERSONAL_SETTINGS_SECTIONS: readonly SettingsSectionDef[] = [
  {
    id: 'account',
    label: 'Account',
    description: 'Manage your personal information and preferences',
    Icon: User,
    section: 'personal',
  },
  {
    id: 'appearance',
    label: 'Appearance',
    description: 'Customize how the application looks',
    Icon: Palette,
    section: 'personal',
  },
  {
    id: 'security',
    label: 'Security',
    description: 'Protect your account with security settings',
    Icon: Shield,
    section: 'personal',
  },
  {
    id: 'mcp',
    label: 'MCP Connections',
    description: 'Connect AI apps like Claude and Cursor to Orvel',
    Icon: Plug,
    section: 'personal',
  },
  {
    id: 'notifications',
    label: 'Notifications',
    description: 'Choose how and when you get notified',
    Icon: Bell,
    section: 'personal',
  },
  {
    id: 'help',
    label: 'Help & Support',
    description: 'Contact the Orvel team with questions or feedback',
    Icon: CircleQuestionMark,
    section: 'personal',
    hideFromNav: true,
  },
]

const WORKSPACE_SETTINGS_SECTIONS: readonly SettingsSectionDef[] = [
  {
    id: 'workspace-details',
    label: 'Details',
    description: 'Manage your workspace name and identity',
    Icon: Building2,
    section: 'workspace',
  },
  {
    id: 'team-members',
    label: 'Team Members',
    description: 'Manage workspace members and invitations',
    Icon: Users,
    section: 'workspace',
  },
  {
    id: 'groups',
    label: 'Groups',
    description: 'Organize members into groups for access and mentions',
    Icon: UsersRound,
    section: 'workspace',
  },
  {
    id: 'secrets',
    label: 'Secrets',
    description: 'Store environment variables securely for your workspace',
    Icon: KeyRound,
    section: 'workspace',
  },
  {
    id: 'memory-groups',
    label: 'Memory Systems',
    description: "Let related projects search each other's memory",
    Icon: Network,
    section: 'workspace',
  },
  {
    id: 'usage',
    label: 'Usage',
    description: 'Monitor token consumption across your workspace',
    Icon: ChartColumn,
    section: 'workspace',
  },
  {
    id: 'audit-logs',
    label: 'Audit Logs',
    description: 'View login, group, membership and other important workspace actions',
    Icon: ScrollText,
    section: 'workspace',
  },
]

const ADMIN_SECTIONS = ['workspace-details', 'usage', 'audit-logs']
const MEMBER_SECTIONS = ['team-members', 'groups', 'memory-groups']

export function settingsSectionVisible(id: string, permissions: PermissionFlags): boolean {
  const { isOrgAdmin, isOrgMember, isSuperAdmin, canViewSecrets } = permissions
  if (ADMIN_SECTIONS.includes(id)) return isOrgAdmin || isSuperAdmin
  if (MEMBER_SECTIONS.includes(id)) return isOrgMember || isSuperAdmin
  return id !== 'secrets' || canViewSecrets
}

export const PERSONAL_SETTINGS_NAV = PERSONAL_SETTINGS_SECTIONS.filter(({ hideFromNav }) => !hideFromNav)

export const visibleWorkspaceSettingsSections = (permissions: PermissionFlags): SettingsSectionDef[] =>
  WORKSPACE_SETTINGS_SECTIONS.filter(({ id }) => settingsSectionVisible(id, permissions))

export const navigableSettingsSections = (permissions: PermissionFlags): SettingsSectionDef[] => [
  ...PERSONAL_SETTINGS_NAV,
  ...visibleWorkspaceSettingsSections(permissions),
]

export const findSettingsSection = (id: string): SettingsSectionDef | undefined =>
  [...PERSONAL_SETTINGS_SECTIONS, ...WORKSPACE_SETTINGS_SECTIONS].find((section) => section.id === id)

export const settingsPath = (id: string): string => `${ROUTES.SETTINGS}/${id}`
