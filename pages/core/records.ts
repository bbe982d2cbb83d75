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
  timezone?: Maybe<string>
  profile_image_url?: Maybe<string>
  groups: OrgGroup[]
  deactivated: boolean
  /** Made the workspace. */
  is_org_creator?: Maybe<boolean>
  /** When the user joined. */
  created_at?: Maybe<IsoTime>
}

export interface OrgGroup {
  id: string
  name: string
  description?: Maybe<string>
}

// Projects, threads and git sessions

/** What was chosen for a project; the rest follows from its id. */
export interface ProjectMeta {
  icon?: Maybe<string>
  color?: Maybe<string>
}

export interface Project {
  id: string
  name: string
  description?: Maybe<string>
  is_personal: boolean
  /** "git" for a repository; any other value is a file-store project. */
  file_system_type: string
  git_binding?: Maybe<{
    repo_full_name?: string
    default_branch?: Maybe<string>
    provisioning_status: 'ready' | 'pending' | 'failed'
  }>
  meta?: Maybe<ProjectMeta>
  /** The thread that a new project opens with. */
  onboarding_thread_id?: Maybe<string>
  /** "active" or "archived"; absent for one that is active. */
  status?: Maybe<string>
  created_at?: Maybe<IsoTime>
  updated_at?: Maybe<IsoTime>
}

export interface AgentThread {
  id: string
  project_id: string
  title: string
  description?: Maybe<string>
  /** The thread's chat session on the realtime socket. */
  session_id: string
  /** Where the agent runs: on somebody's desktop or in the backend. */
  agent_type: 'local' | 'cloud'
  thread_type: 'agent' | 'topic' | 'dm' | 'discussion'
  /** The git session of another thread that this one continues. */
  reuse_git_session_id?: Maybe<string>
  created_by: string
  created_at: IsoTime
  updated_at: IsoTime
  /** None before the first message. */
  last_message_at?: Maybe<IsoTime>
  archived_at?: Maybe<IsoTime>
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
  pr_title?: Maybe<string>
  pr_url?: Maybe<string>
  base_commit_sha?: Maybe<string>
  head_commit_sha?: Maybe<string>
  changed_files_count?: Maybe<number>
}

export interface GitActionAnswer {
  ok: boolean
  result?: Maybe<{ status?: string; conflicts?: unknown[] } & Record<string, unknown>>
  error?: Maybe<string>
}

// Channels, direct messages and calls

export interface Topic {
  id: string
  title: string
  description?: Maybe<string>
  member_count: number
  /** Of a channel that belongs to a project. */
  project_id?: Maybe<string>
  thread_type?: AgentThread['thread_type']
  created_by?: Maybe<string>
  session_id?: Maybe<string>
  last_message_at?: Maybe<IsoTime>
  updated_at?: Maybe<IsoTime>
  created_at?: Maybe<IsoTime>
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
  /** Only when somebody named the conversation. */
  title?: Maybe<string>
  session_id?: Maybe<string>
  last_message_at?: Maybe<IsoTime>
  updated_at?: Maybe<IsoTime>
  created_at?: Maybe<IsoTime>
}

/** Somebody in a call. Services tell more or less of them. */
export interface JamParticipant {
  user_id: string
  /** "host" for whoever has started the call. */
  role?: Maybe<string>
  name?: Maybe<string>
  profile_image_url?: Maybe<string>
  audio_enabled?: Maybe<boolean>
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
  participants: JamParticipant[]
  sfu_provider: string
  sfu_room_name: string
  /** The secret of the call's link. */
  join_token?: Maybe<string>
}

// Canvases, skills and integrations

export interface Canvas {
  id: string
  name: string
  description?: Maybe<string>
  project_id?: Maybe<string>
  owner_user_id: string
  visibility: 'private' | 'project' | 'workspace'
  metadata?: Maybe<{ icon?: Maybe<string> }>
  /** The chat session in which an agent made it. */
  created_session_id?: Maybe<string>
  archived_at?: Maybe<IsoTime>
  can_manage: boolean
  can_edit: boolean
  current_version?: Maybe<number>
  updated_at: IsoTime
}

export interface WorkspaceSkill {
  /** Category and name: "writing/release-notes". */
  slug: string
  name: string
  category?: Maybe<string>
  description?: Maybe<string>
  content?: Maybe<string>
  files?: Maybe<unknown[]>
  version?: Maybe<string>
  /** "builtin" or absent for a skill that nobody here may change. */
  source?: Maybe<string>
}

export interface NangoCatalogEntry {
  unique_key: string
  provider: string
  display_name: string
  logo: string
  auth_mode: string
  categories?: Maybe<string[]>
  credentials?: Maybe<Record<string, unknown>>
  connection_config?: Maybe<Record<string, unknown>>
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
  project_name?: Maybe<string>
  last_run_at?: Maybe<IsoTime>
  next_run_at?: Maybe<IsoTime>
}

export interface ScheduleRun {
  id: string
  status: 'running' | 'completed' | 'failed'
  started_at: IsoTime
  completed_at?: Maybe<IsoTime>
  prompt?: Maybe<string>
  result?: Maybe<string>
  error_message?: Maybe<string>
  /** The agent's reply, once there is one. */
  assistant_message_id?: Maybe<string>
  /** The chat session on which the run streams. */
  session_key?: Maybe<string>
}

/** A tool call as the cards see it: who may decide, and what came of it. */
export interface ToolCallPolicy {
  tool_call_id: string
  status: string
  /** Grows with every change of the record. */
  revision: number
  /** "ask", "client_tool" or "computer_app"; absent for an action of an integration. */
  kind?: Maybe<string>
  /** The agent's message that made the call. */
  chat_message_id?: Maybe<string>
  integration_provider?: Maybe<string>
  integration_action_name?: Maybe<string>
  connection_id?: Maybe<string>
  connection_label?: Maybe<string>
  /** JSON text. */
  arguments_canonical?: Maybe<string>
  summary?: Maybe<string>
  result_summary?: Maybe<string>
  error_message?: Maybe<string>
  /** What the viewer may do: "allow", "allow_always", "reject", "respond". */
  viewer_actions: string[]
  decision_by_user_id?: Maybe<string>
  requested_by_user_id?: Maybe<string>
  tool_access_run_id?: Maybe<string>
  created_at?: Maybe<IsoTime>
}

export interface McpServerConfig {
  id: string
  name: string
  /** Headers and client secrets name workspace secrets as "${NAME}"; they never hold the value. */
  config:
    | {
        transport: 'remote'
        url: string
        headers?: Record<string, string>
        auth?: 'oauth'
        oauth_client_id?: string
        oauth_client_secret?: string
      }
    | { transport: 'stdio'; command: string; args?: string[]; env?: Record<string, string> }
  enabled: boolean
  trusted: boolean
  /** Absent for a server that nobody signs in to; `source` "own" is the viewer's own account. */
  oauth?: Maybe<{
    connected: boolean
    source?: Maybe<string>
    owner_id?: Maybe<string>
    owner_name?: Maybe<string>
  }>
  /** The id of whoever added it. */
  created_by?: Maybe<string>
  created_at?: Maybe<IsoTime>
}

export interface IntegrationConnection {
  id: string
  provider: string
  connection_id: string
  label?: Maybe<string>
  is_active: boolean
  created_at?: Maybe<IsoTime>
  updated_at?: Maybe<IsoTime>
}
