/** What the pages report of the product's use. Durations are whole milliseconds. */
interface Failure {
  /** The failure's message, "unknown" when it has none. */
  error: string
}
/**
 * Shared by the success and the failure event, so that both name the method in the same way and
 * the two can be compared.
 */
interface SignInMethod {
  method: 'password' | 'passkey'
}
interface SignUp {
  method: 'password'
  has_invite: boolean
}
/**
 * Where an agent was addressed. The three agent events build on it, and the two with a duration
 * add their own field.
 */
interface ChatSurface {
  surface: 'agent_thread' | 'dm' | 'topic'
}
/**
 * Narrower than `ChatSurface`: a call has no "agent_thread".
 */
interface CallSurface {
  surface: 'topic' | 'dm'
}
/**
 * The payload of events that say all by their name. They keep a key in the map, so the map still
 * lists every event.
 */
type Nothing = undefined

/**
 * Maps the name of each event to the type of its payload, so that a name and its data can be
 * checked together. These are types alone and nothing is checked at run time. Renaming a key or a
 * field changes what is reported under it.
 */
export interface ProductEvents {
  login_succeeded: SignInMethod
  login_failed: SignInMethod & Failure
  passkey_offer: { action: 'shown' | 'accepted' | 'skipped' | 'opted_out' }
  signup_succeeded: SignUp
  signup_failed: SignUp & Failure

  /**
   * Carries the length of the name and not the name itself.
   */
  onboarding_workspace_created: { name_length: number }
  onboarding_workspace_create_failed: Failure
  onboarding_role_selected: { role: string }
  onboarding_source_selected: { source: string }
  /** `goals` holds the chosen ids, joined by ",". */
  onboarding_goals_selected: { goals: string; has_note: boolean }
  onboarding_invites_sent: { count: number }
  onboarding_invites_failed: Failure
  onboarding_invites_skipped: Nothing
  onboarding_invites_done: Nothing

  workspace_switched: Nothing
  /**
   * The type does not tie the two fields together; whoever reports has to keep `has_results` in
   * step with `result_count`, so that 0 goes with false.
   */
  search_performed: { result_count: number; has_results: boolean }

  project_created: Nothing
  project_archived: Nothing
  project_members_updated: { user_count: number; group_count: number }
  project_file_uploaded: { file_count: number }
  project_mode_changed: { mode: string }
  topic_created: { member_count: number }
  dm_started: { participant_count: number }

  agent_mentioned: ChatSurface
  /** From the first streamed event of the run to its end. */
  agent_replied: ChatSurface & { latency_ms: number }
  /** 0 when nothing had streamed. */
  agent_run_stopped: ChatSurface & { elapsed_ms: number }

  integration_connect_started: { provider: string }
  /**
   * Names the provider like the start event, and adds the message of the failure.
   */
  integration_connect_failed: { provider: string } & Failure
  integration_access_requested: { provider: string }
  skill_created: Nothing
  skill_forked: { slug: string }
  skill_edited: { slug: string }
  schedule_created: { has_project: boolean }
  schedule_deleted: Nothing
  schedule_enabled_toggled: { enabled: boolean }

  jam_started: CallSurface & { video: boolean }
  jam_left: CallSurface

  invite_sent: Nothing
  /**
   * Holds the new role only; the former one is not part of the event.
   */
  member_role_changed: { to_role: string }
  workspace_ownership_transferred: Nothing
}
