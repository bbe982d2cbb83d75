/**
 * The backend's records as the pages carry them: JSON objects with snake-case members, decoded as they come.
 * A member that may be missing may also be null. Members that no screen reads travel along unnamed.
 */
export type { GitSessionStatus } from '@host/bridge'

/** An ISO-8601 time. */
export type IsoTime = string
type Maybe<Value> = Value | null | undefined

// Accounts and people

/** A workspace: the interface's word for what the backend calls a company. */
export interface Company {
  id: string
  name: string
  image_url?: Maybe<string>
  created_at: IsoTime
  suspended: boolean
}

export type OrgRole = 'owner' | 'admin' | 'member'

export interface OrgMembership {
  company_id: string
  company: Company
  role: string
  deactivated: boolean
}

export interface CurrentUser {
  id: string
  zitadel_user_id: string
  email: string
  name: string
  timezone?: Maybe<string>
  profile_image_url?: Maybe<string>
  role?: Maybe<string>
  company_id?: Maybe<string>
  is_super_admin?: Maybe<boolean>
  is_org_creator?: Maybe<boolean>
}

export interface CurrentUserAnswer {
  user: CurrentUser
  company: Company | null
}

export interface OrgUser {
  id: string
  zitadel_user_id: string
  email: string
  name?: Maybe<string>
  role: string
  profile_image_url?: Maybe<string>
  groups: OrgGroup[]
  deactivated: boolean
}

export interface OrgGroup {
  id: string
  name: string
  [member: string]: unknown
}

// Projects, threads and git sessions

export interface Project {
  id: string
  name: string
  is_personal: boolean
  /** "git" for a repository; any other value is a file-store project. */
  file_system_type: string
  git_binding?: Maybe<{ default_branch: string; provisioning_status: 'ready' | 'pending' | 'failed' }>
  meta?: Maybe<{ icon?: Maybe<string>; color?: Maybe<string> }>
  onboarding_thread_id?: Maybe<string>
  archived_at?: Maybe<IsoTime>
}

export interface AgentThread {
  id: string
  project_id: string
  title: string
  session_id: string
  agent_type: 'local' | 'cloud'
  thread_type: 'agent' | 'topic' | 'dm' | 'discussion'
  reuse_git_session_id?: Maybe<string>
  created_by: string
  created_at: IsoTime
  updated_at: IsoTime
  last_message_at: IsoTime
}

export type GitSessionState =
  | 'active'
  | 'merged'
  | 'discarded'
  | 'pending_worktree'
  | 'completed_pending_merge'
  | 'pr_open'
  | 'conflict'

export interface GitSession {
  session_id: string
  status: GitSessionState
  branch_name: string
  pr_number?: Maybe<number>
  pr_state?: Maybe<'open' | 'closed' | 'merged'>
}

export interface GitActionAnswer {
  ok: boolean
  result: { status?: string; conflicts?: unknown[] } & Record<string, unknown>
  error?: Maybe<string>
}

// Channels, direct messages and calls

export interface Topic {
  id: string
  title: string
  description?: Maybe<string>
  member_count: number
}

export interface TopicNotificationPref {
  topic_id: string
  level: 'all' | 'mentions' | 'none'
  paused_until: IsoTime | null
}

export interface DmConversation {
  id: string
  display_name: string
  participant_user_ids: string[]
  title?: Maybe<string>
  last_message_at?: Maybe<IsoTime>
}

export interface Jam {
  id: string
  company_id: string
  anchor_type: 'topic' | 'dm'
  anchor_id: string
  /** "active" while the call runs. */
  status: string
  started_by: string
  started_at: IsoTime
  created_at: IsoTime
  participant_count: number
  participants: { user_id: string; [member: string]: unknown }[]
  sfu_provider: string
  sfu_room_name: string
}

// Canvases, skills and integrations

export interface Canvas {
  id: string
  name: string
  project_id?: Maybe<string>
  owner_user_id: string
  visibility: 'private' | 'project' | 'workspace'
  metadata?: Maybe<{ icon?: Maybe<string> }>
  archived_at?: Maybe<IsoTime>
  can_manage: boolean
  can_edit: boolean
  updated_at: IsoTime
}

export interface WorkspaceSkill {
  /** Category and name: "writing/release-notes". */
  slug: string
  name: string
  category: string
  description: string
  content: string
  files: unknown[]
}

export interface NangoCatalogEntry {
  unique_key: string
  provider: string
  display_name: string
  logo: string
  auth_mode: string
  connection_config: Record<string, unknown>
}

export interface ShareRecord {
  id: string
  subject_type: 'user' | 'org_group'
  subject_id: string
  subject_name: string
}

export interface Schedule {
  id: string
  schedule_type: 'flow' | 'prompt'
  project_id?: Maybe<string>
  name: string
  description?: Maybe<string>
  /** Five fields. */
  cron_expression: string
  timezone: string
  message?: Maybe<string>
  enabled: boolean
  flow_id?: Maybe<string>
}

export interface ScheduleRun {
  id: string
  status: 'running' | 'completed' | 'failed'
  started_at: IsoTime
  finished_at?: Maybe<IsoTime>
  prompt?: Maybe<string>
  result?: Maybe<string>
  error_message?: Maybe<string>
  session_key?: Maybe<string>
}

export interface ToolCallPolicy {
  tool_call_id: string
  status: string
  revision: number
  viewer_actions: string[]
  arguments_canonical?: Maybe<string>
  result_summary?: Maybe<string>
}

export interface McpServerConfig {
  id: string
  name: string
  config:
    | { command: string; args?: string[]; env?: Record<string, string> }
    | { url: string; headers?: Record<string, string>; oauth?: unknown }
  enabled: boolean
  trusted: boolean
}

export interface IntegrationConnection {
  id: string
  provider: string
  connection_id: string
  label?: Maybe<string>
  is_active: boolean
}
