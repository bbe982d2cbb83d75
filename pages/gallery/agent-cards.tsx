/** What agents ask of people, and what they did, in every state. Nothing answers here: decisions end in an error. */
import { type ReactNode, useState } from 'react'
import { AskCard } from '@/chat/cards/ask-card'
import { AgentStreamTree } from '@/chat/cards/agent-stream-tree'
import { SubagentProgressCard } from '@/chat/cards/subagent-progress-card'
import { ToolApprovalCard } from '@/chat/cards/tool-approval-card'
import { ToolDetailsPanel } from '@/chat/cards/tool-details-panel'
import type { AgentTraceStep, SubagentRun, ToolDetail } from '@/chat/engine/message/chat-message'
import { AuthContext, type AuthContextValue } from '@/core/accounts/auth-provider'
import type { Task } from '@/core/endpoints/tasks'
import { AtomRegistryProvider } from '@/core/atom-registry'
import { PermissionsProvider } from '@/core/permissions'
import { queryClient } from '@/core/query/query-cache'
import type { QueryKey } from '@/core/query/query-engine'
import { queryKeys } from '@/core/query/query-keys'
import { WebSocketProvider } from '@/core/realtime/web-socket-provider'
import type { OrgUser, Project, ToolCallPolicy } from '@/core/records'
import { Approvals } from '@/conversations/approvals'
import { Chapter, Specimen } from './specimen'

/**
 * The id is what ties the samples together: decisions, the mention in QUESTIONS and the membership
 * proposals all refer to `kim`, so it can't be changed here alone.
 */
const KIM = { id: 'kim', zitadel_user_id: 'z', name: 'Kim Sato', email: 'kim@x.example', role: 'member' }
/**
 * Checked with satisfies, so a field that OrgUser requires and this sample lacks is a type error.
 * The casts used for other samples would let it pass.
 */
const USERS = [{ ...KIM, groups: [], deactivated: false }] satisfies OrgUser[]

/**
 * The workspace id must be the one fillCache puts into its keys, or the cached records belong to
 * another workspace. The cast lets the other fields of the context go unset, so a component that
 * begins to read one of them gets undefined here.
 */
const account = {
  activeWorkspaceId: 'gallery',
  isSwitchingWorkspace: false,
  isSuperAdmin: false,
  company: { id: 'gallery', name: 'Gallery' },
  dbUser: { id: 'me', role: 'member' },
} as AuthContextValue

/**
 * Fields shared by both catalogue entries; unique_key and display_name are added to each and tell
 * them apart.
 */
const SERVICE = { provider: 'github', auth_mode: 'OAUTH2', logo: '' }
/**
 * One task with one pending approval, whose task_id repeats the id of the task around it. Both
 * must change together.
 */
const TASKS: Task[] = [
  {
    id: 't',
    title: 'Send the April newsletter',
    status: 'in_progress',
    position: 0,
    pending_approvals: [
      {
        id: 'a',
        task_id: 't',
        title: 'Send it to 8,412 people?',
        description:
          'The list leaves out everyone who unsubscribed in March.\nIt goes out on Thursday at nine.',
        status: 'pending',
        created_at: '2026-09-15T08:12:00Z',
      },
    ],
  },
]

/** What the cards would read of a workspace. */
function fillCache() {
  // Takes the data as unknown, so the compiler doesn't compare a sample with what its key stands
  // for. A record whose shape changes has to be followed up here by hand.
  const fill = (key: QueryKey, data: unknown) => queryClient.setQueryData(key, data)
  // The same workspace id as in `account` goes into every key that takes one; the integration
  // catalogue alone has a key without it.
  fill(queryKeys.org.users('gallery'), USERS)
  fill(queryKeys.org.groups('gallery'), [])
  fill(queryKeys.discuss.topics('gallery'), [{ id: 'c', title: 'launch' }])
  // The proposals in ASKS carry the project id `p`, which is the first of these.
  fill(queryKeys.projects.all('gallery'), [
    { id: 'p', name: 'Storefront', status: 'active', file_system_type: 'regular' },
    { id: 'q', name: 'Newsletter', status: 'active', file_system_type: 'regular' },
  ] as Project[])
  // Holds the name used by the ask "secret, already set". PAYMENT_API_KEY is left out, so the
  // plain "secret" ask names one that isn't there yet.
  fill(queryKeys.secrets.list('gallery'), ['MAPS_KEY'])
  // Gives the Approvals specimen at the end of the page its task.
  fill(queryKeys.approvals.tasks('gallery'), TASKS)
  // Lists two apps, while the viewer's own connections below hold just the first. The apps ask
  // names both, and so meets one that is connected and one that isn't.
  fill(queryKeys.integrations.catalog(), [
    { ...SERVICE, unique_key: 'github', display_name: 'GitHub' },
    { ...SERVICE, unique_key: 'google-drive', display_name: 'Google Drive' },
  ])
  fill(queryKeys.integrations.connections('gallery'), [])
  fill(queryKeys.integrations.mine('gallery'), [{ id: 'g', provider: 'github', relationship: 'owner' }])
  // One server, neither enabled nor trusted. The apps ask also names `mcp:linear` and `mcp:?`,
  // which have no entry here.
  fill(queryKeys.integrations.mcpServers('gallery'), [
    {
      id: 's',
      name: 'sentry',
      config: { transport: 'stdio', command: 'npx' },
      enabled: false,
      trusted: false,
    },
  ])
}

/**
 * Builds a paused call on which the viewer may take all four actions. The given fields are spread
 * last, so they replace the defaults, and an explicit null does too: the computer_app sample
 * clears the arguments that way.
 */
const policy = (id: string, fields: Partial<ToolCallPolicy>): ToolCallPolicy => ({
  tool_call_id: id,
  status: 'paused',
  revision: 1,
  viewer_actions: ['allow', 'allow_always', 'reject', 'respond'],
  summary: 'Publish the branch checkout-speed to the preview server',
  integration_provider: 'vercel',
  arguments_canonical: JSON.stringify({ branch: 'checkout-speed', target: 'preview' }),
  ...fields,
})

/**
 * Holds just the differences from the defaults in `policy`. The empty object is therefore the
 * plain paused call, and the one after it is the same call for a viewer who may not decide.
 */
const APPROVALS: Partial<ToolCallPolicy>[] = [
  {},
  { viewer_actions: [] },
  { kind: 'computer_app', summary: 'Operate Numbers on this computer', arguments_canonical: null },
  { status: 'executing' },
  { status: 'completed', decision_by_user_id: 'kim' },
  { status: 'denied', decision_by_user_id: 'kim' },
  { status: 'failed', error_message: 'The preview server is full.' },
]

/**
 * Own words are allowed for every kind but `text`: single_select gives allow_custom true, text
 * gives false. Without options the list is empty, not undefined.
 */
const question = (text: string, kind: string, options: string[] = []) => ({
  question: text,
  kind,
  options,
  allow_custom: kind !== 'text',
})

/**
 * One question of each kind, shared by six of the asks, so that these differ in status or viewer
 * actions and not in what is asked. The first carries a mention that points to the user id `kim`.
 */
const QUESTIONS = {
  questions: [
    question('What matters most to you here, <<user:kim>>?', 'single_select', [
      'That it is quick',
      'That it lasts',
    ]),
    question('Who should hear of it?', 'multi_select', ['The team', 'Our customers', 'The press']),
    question('Is there anything else to know?', 'text'),
  ],
}

/**
 * Wraps a proposal the way the ask payloads carry it. What name and content hold depends on the
 * kind: for channel_members the name is the topic id `c` and the content is a list of ids parted
 * by spaces, of which `kim` is cached and `somebody` is not.
 */
const proposal = (kind: string, name: string, content: string, description = '') => ({
  project_id: 'p',
  proposal: { kind, name, description, content },
})

/**
 * A text question that gives the reason for the ask, passed in the same `questions` field as real
 * questions.
 */
const REASON = [question('The test shop needs the key of the payment service.', 'text')]

/**
 * The key serves three times: as the specimen's title, as its React key and as the tool call's id.
 * The payload is kept apart from the policy fields because it has to become JSON text first. The
 * answered sample has a string for the single choice, an array for the multiple one and no entry
 * for the third question; the unreadable one holds a question with no fields at all.
 */
const ASKS: Record<string, Partial<ToolCallPolicy> & { payload: object }> = {
  questions: { payload: QUESTIONS },
  'questions, not for the viewer': { payload: QUESTIONS, viewer_actions: [] },
  'questions, sent': { payload: QUESTIONS, status: 'executing' },
  'questions, answered': {
    payload: QUESTIONS,
    status: 'completed',
    result_summary: JSON.stringify([
      { question: 'What matters most to you here?', answer: 'That it lasts' },
      { question: 'Who should hear of it?', answer: ['The team', 'Our customers'] },
    ]),
  },
  'questions, dismissed': { payload: QUESTIONS, status: 'denied' },
  'questions, failed': { payload: QUESTIONS, status: 'failed' },
  unreadable: { payload: { questions: [{}] } },
  secret: { payload: { secret_name: 'PAYMENT_API_KEY', questions: REASON } },
  'secret, already set': { payload: { secret_name: 'MAPS_KEY' } },
  apps: {
    payload: {
      connector_ids: ['integration:github', 'integration:google-drive', 'mcp:sentry', 'mcp:linear', 'mcp:?'],
      questions: [question('With these I can read the issues myself.', 'single_select')],
    },
  },
  skill: {
    payload: proposal(
      'skill',
      'release-notes',
      '# Release notes\n\n1. Begin with what customers notice.',
      'How we write release notes',
    ),
  },
  instructions: { payload: proposal('project_instructions', '', 'Write in British English.') },
  'channel members': { payload: proposal('channel_members', 'c', 'kim somebody') },
  channel: { payload: proposal('channel_create', 'summer-launch', '') },
  'project members': { payload: proposal('project_members', '', 'kim') },
  thread: { payload: proposal('project_thread', 'Size chart', 'Rename the columns of the size chart.') },
}

/**
 * Calls made from it share the run id and the action name and differ in id and number, so the
 * panel gets three calls of one kind from one run. The id is used for the detail and for its
 * policy alike.
 */
const issue = (id: string, number: number): ToolDetail => ({
  id,
  name: 'run_tool',
  policy: policy(id, {
    summary: `Close issue ${number}`,
    integration_action_name: 'close_issue',
    tool_access_run_id: 'run',
  }),
})

/**
 * Uses the tool's name as the id, so a list built with it must not hold the same tool twice. Extra
 * fields come last and may replace the result `Done`.
 */
const call = (name: string, input: object, more: Partial<ToolDetail> = {}): ToolDetail => ({
  id: name,
  name,
  arguments: JSON.stringify(input),
  result: 'Done',
  ...more,
})

/**
 * Three ends of a call: a plain one, one marked as an error, and one whose service and action
 * stand in runTool and not in its arguments.
 */
const USED = [
  call('read', { path: 'src/checkout/page.tsx' }),
  call('bash', { command: 'npm test' }, { isError: true }),
  call('run_tool', {}, { runTool: { provider: 'github', actionName: 'list_issues' } }),
]

/**
 * Sets the start 75 seconds before the module is loaded, not before the page is shown. The session
 * id is made from the name, as in `researcher-4f2a81c0`, unless the fields bring another.
 */
const run = (name: string, fields: Partial<SubagentRun>): SubagentRun => ({
  sessionId: `${name}-4f2a81c0`,
  name,
  status: 'running',
  startedAt: Date.now() - 75_000,
  ...fields,
})

/**
 * A finish is also counted back from loading: the analyst started 75 seconds before and ended 30
 * seconds before, so it worked for about 45 seconds. The tester stopped after about 15. The writer
 * replaces its session id with one that begins with `pending`.
 */
const RUNS = [
  run('researcher', { title: 'Prices of other shops', latestActivity: 'Searching for “rain jacket price”' }),
  run('analyst', {
    status: 'done',
    finishedAt: Date.now() - 30_000,
    result: '212 rain jackets in **week 14**.',
  }),
  run('writer', { sessionId: 'pending-2-writer' }),
  run('tester', { status: 'error', finishedAt: Date.now() - 60_000, latestActivity: 'The shop is closed' }),
]

/**
 * Makes the id from the name and the input together, so a tool may occur twice as long as its
 * inputs differ, as the two run_tool steps do. A step counts as completed in 1240 ms unless its
 * fields say otherwise.
 */
const step = (name: string, input: object, fields: Partial<AgentTraceStep> = {}): AgentTraceStep => ({
  id: `${name}-${JSON.stringify(input)}`,
  type: 'tool_call',
  name,
  arguments: JSON.stringify(input),
  status: 'completed',
  durationMs: 1240,
  ...fields,
})

/**
 * An edit in marker form: the old line stands above the row of equals signs and the new one below
 * it. The escaped line breaks matter, since each marker has to stand on a line of its own.
 */
const BLOCK =
  '<<<<<<< SEARCH\nconst total = sum(items)\n=======\nconst total = useMemo(() => sum(items), [items])\n>>>>>>> REPLACE'

/**
 * The results differ in form on purpose of the samples: git_project returns JSON text, flows
 * returns lines of `key: value`, and the first run_tool returns a bare phrase. The second run_tool
 * has a policy with the defaults, and so is a paused call. The two running steps show the trace
 * while work goes on.
 */
const TRACE: AgentTraceStep[] = [
  { id: 'thought', type: 'thought', content: 'Four seconds are too long for a list of items.' },
  { id: 'message', type: 'message', content: 'Let me measure the page first.' },
  step('bash', { command: 'npm run profile -- --page checkout' }),
  step('grep', { pattern: 'recalculateTotals', path: 'src/checkout' }),
  step('read', { path: 'src/checkout/page.tsx' }),
  step('edit', { path: 'src/checkout/page.tsx', block: BLOCK }, { status: 'running', startedAt: Date.now() }),
  step(
    'git_project',
    { action: 'prs.get', number: 42 },
    {
      content: JSON.stringify({ pull_request: { number: 42, title: 'Faster checkout', state: 'open' } }),
    },
  ),
  step(
    'flows',
    { action: 'update' },
    { content: 'id: f1\nname: Monday digest\napplied: true\npublished: false' },
  ),
  step('run_tool', { provider: 'github', name: 'list_issues' }, { content: '12 issues' }),
  step('run_tool', { provider: 'vercel', name: 'deploy' }, { policy: policy('d', {}) }),
  step('custom_tool', { query: 'unknown to the pages' }, { status: 'failed' }),
  step('dispatch_subagents', {}, { status: 'running' }),
]

/**
 * Provides the account outside the permissions and the socket, so both providers are rendered
 * within the sample account.
 */
function Workspace({ children }: { children: ReactNode }) {
  // The initializer runs while Workspace first renders, before its children do, so the cache is
  // full when a card first reads it. An effect would come too late for that first read. The state
  // itself is undefined and unused; running the initializer twice just writes the same records
  // again.
  useState(fillCache)
  return (
    <AtomRegistryProvider>
      <AuthContext value={account}>
        <PermissionsProvider>
          <WebSocketProvider>{children}</WebSocketProvider>
        </PermissionsProvider>
      </AuthContext>
    </AtomRegistryProvider>
  )
}

/**
 * Where the parent is a flex row, min-w-0 lets the column become narrower than its content, so a
 * long command or path can't push it wider.
 */
const Column = ({ children }: { children: ReactNode }) => (
  <div className="w-full max-w-160 min-w-0">{children}</div>
)

/**
 * Takes the payload out of each ask before the rest is spread into the policy, so it arrives as
 * JSON text in arguments_canonical and not as a field of its own. The approvals use their place as
 * key, which is enough for a list that never changes order.
 */
export function AgentCards() {
  return (
    <Workspace>
      <Chapter title="Agent cards">
        <Specimen name="ToolApprovalCard">
          {APPROVALS.map((fields, place) => (
            <Column key={place}>
              <ToolApprovalCard policy={policy(`approval-${place}`, fields)} />
            </Column>
          ))}
        </Specimen>
        {Object.entries(ASKS).map(([name, { payload, ...fields }]) => (
          <Specimen key={name} name={`AskCard: ${name}`}>
            <Column>
              <AskCard
                policy={policy(name, {
                  kind: 'ask',
                  arguments_canonical: JSON.stringify(payload),
                  ...fields,
                })}
              />
            </Column>
          </Specimen>
        ))}
        <Specimen name="ToolDetailsPanel">
          <Column>
            <ToolDetailsPanel toolDetails={[issue('1', 12), issue('2', 15), issue('3', 31)]} />
          </Column>
          <Column>
            <ToolDetailsPanel timestamp={new Date('2026-09-15T08:12:00Z')} toolDetails={USED} />
          </Column>
          <Column>
            <ToolDetailsPanel
              toolDetails={[
                {
                  name: 'chrome',
                  policy: policy('chrome', { status: 'waiting_client', summary: 'Open the delivery page' }),
                },
              ]}
            />
          </Column>
        </Specimen>
        <Specimen name="SubagentProgressCard">
          <Column>
            <SubagentProgressCard runs={RUNS} />
          </Column>
        </Specimen>
        <Specimen name="AgentStreamTree">
          <Column>
            <AgentStreamTree trace={TRACE} />
          </Column>
        </Specimen>
        <Specimen name="Approvals">
          <Approvals />
        </Specimen>
      </Chapter>
    </Workspace>
  )
}
