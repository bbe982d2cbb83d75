/** What a new account is asked about itself, and how its goals are saved. */
interface Choice {
  /**
   * What gets stored and compared; the title is what the saved goals text contains.
   */
  id: string
  title: string
}

/** Ids with their titles. */
const choices = (titles: Record<string, string>): Choice[] =>
  Object.entries(titles).map(([id, title]) => ({ id, title }))

/**
 * Shown in the order written here, since Object.entries keeps insertion order for such keys. An id
 * that looks like a whole number would jump to the front.
 */
export const ONBOARDING_ROLES = choices({
  executive: 'Executive',
  operations: 'Operations',
  product: 'Product',
  engineering: 'Engineering',
  sales: 'Sales',
  marketing: 'Marketing',
  'customer-success': 'Customer Success',
  finance: 'Finance',
  hr: 'HR / People',
  other: 'Other',
})

/**
 * Spread into each role's list at the end, but into the general list at the start. The position
 * matters, because the saved text follows it.
 */
const SHARED_GOALS = { automate: 'Automate busywork', summarize: 'Research and summarize' }

/**
 * Keyed by the ids of ONBOARDING_ROLES. 'other' has no entry on purpose of the lookup in
 * goalsForRole, which then falls back to the general list.
 */
const ROLE_GOALS: Record<string, Choice[]> = {
  executive: choices({
    briefings: 'Leadership briefings',
    decisions: 'Decision follow-through',
    coordination: 'Cross-team coordination',
    strategy: 'Strategy research',
    ...SHARED_GOALS,
  }),
  operations: choices({
    workflows: 'Recurring workflows',
    status: 'Status without chasing',
    playbooks: 'Playbooks and handoffs',
    exceptions: 'Handle exceptions',
    ...SHARED_GOALS,
  }),
  product: choices({
    specs: 'Specs and updates',
    feedback: 'User feedback themes',
    competitive: 'Competitive research',
    roadmap: 'Keep the roadmap current',
    ...SHARED_GOALS,
  }),
  engineering: choices({
    triage: 'Triage issues and PRs',
    docs: 'Docs and runbooks',
    incidents: 'Investigate incidents',
    review: 'Review code changes',
    ...SHARED_GOALS,
  }),
  sales: choices({
    accounts: 'Account research',
    outreach: 'Outreach drafts',
    prep: 'Call prep',
    pipeline: 'Pipeline updates',
    ...SHARED_GOALS,
  }),
  marketing: choices({
    campaigns: 'Campaign drafts',
    repurpose: 'Repurpose content',
    audience: 'Audience research',
    performance: 'Performance recaps',
    ...SHARED_GOALS,
  }),
  'customer-success': choices({
    replies: 'Customer replies',
    risk: 'Spot at-risk accounts',
    followups: 'Follow-up drafts',
    resolutions: 'Capture resolutions',
    ...SHARED_GOALS,
  }),
  finance: choices({
    reports: 'Pull reports together',
    explain: 'Explain the numbers',
    close: 'Close checklists',
    collections: 'Collections follow-up',
    ...SHARED_GOALS,
  }),
  hr: choices({
    questions: 'Answer employee questions',
    onboarding: 'Onboarding checklists',
    updates: 'People updates',
    policies: 'Find the right policy',
    ...SHARED_GOALS,
  }),
}

/**
 * Used for 'other', for a role that was never stored and for an id without a list of its own.
 */
const GENERAL_GOALS = choices({
  ...SHARED_GOALS,
  draft: 'Draft writing and replies',
  coordinate: 'Coordinate the team',
  reporting: 'Reporting and analysis',
  support: 'Customer responses',
})

/**
 * Has the same keys as ROLE_GOALS; a role missing here gets the general sentence from
 * goalNoteExample.
 */
const GOAL_NOTE_EXAMPLES: Record<string, string> = {
  executive: 'e.g. Brief me on every project before the Monday meeting',
  operations: 'e.g. Collect the weekly status from all teams',
  product: 'e.g. Sort new feedback into themes each Friday',
  engineering: 'e.g. Triage the backlog before standup',
  sales: 'e.g. Prepare me for each customer call',
  marketing: 'e.g. Turn every webinar into three posts',
  'customer-success': 'e.g. Draft answers to common tickets',
  finance: 'e.g. Explain what changed since last month',
  hr: 'e.g. Walk new colleagues through their first week',
}

/** What the stored answer of the first question makes of the last one. Anything unknown counts as "other". */
export const goalsForRole = (role: string | null): Choice[] => ROLE_GOALS[role ?? ''] ?? GENERAL_GOALS

export const goalNoteExample = (role: string | null): string =>
  GOAL_NOTE_EXAMPLES[role ?? ''] ?? 'A sentence about what you want to get done'

/**
 * Gives 'Sales' for 'sales', but undefined for 'other', null and unknown ids, so callers need a
 * wording that does without a role.
 */
export const goalRoleLabel = (role: string | null): string | undefined =>
  role === 'other' ? undefined : ONBOARDING_ROLES.find(({ id }) => id === role)?.title

/**
 * Applies to the trimmed note alone, counted in UTF-16 units as `slice` does; the limit below is
 * for goals and note together.
 */
export const MOST_NOTE_CHARACTERS = 500
const MOST_SAVED_CHARACTERS = 1000

/** The chosen goals in the order of their list, then the note. */
export const composeGoalsText = (
  goals: readonly Choice[],
  chosen: readonly string[],
  note: string,
): string => {
  // Filtering the goals rather than the chosen ids gives list order, counts a repeated id once and
  // ignores ids from another role's list. For sales, ['prep', 'automate'] gives "Call prep;
  // Automate busywork" in either order.
  const titles = goals.filter(({ id }) => chosen.includes(id)).map(({ title }) => title)
  // Trimmed before it is cut, so that leading blanks don't use up the limit: two blanks and 501
  // letters leave 500 letters.
  const words = note.trim().slice(0, MOST_NOTE_CHARACTERS)
  // Dropping empty parts avoids a stray ". " when there are only goals or only a note. The titles
  // come first, so the final cut would take the end of the note. All six sales goals make 105
  // characters, and with a full note 105 + 2 + 500 = 607, well within the limit.
  return [titles.join('; '), words].filter(Boolean).join('. ').slice(0, MOST_SAVED_CHARACTERS)
}
