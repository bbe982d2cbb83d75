/** How outside AI apps reach the workspace, and which of them may. */
import { type ReactNode, useState } from 'react'
import { useConnectedApps } from '@/auth/outside-apps'
import { MCP_BASE_URL } from '@/core/config'
import type { OAuthGrant } from '@/core/endpoints/oauth-consent'
import { formatDate } from '@/core/time-text'
import { Button } from '@/ui/button'
import { CopyButton, CopySnippet } from '@/ui/copy-snippet'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import {
  SettingsCard,
  SettingsRow,
  SettingsRowIcon,
  SettingsSection,
  SettingsSectionStack,
  SettingsSegmentedTabs,
} from '@/ui/settings-rows'
import { LoadedList } from '@/ui/loaded-list'
import { Skeleton } from '@/ui/skeleton'
import { FailureLine } from '@/ui/states'

/**
 * The two sections share no state: the guide is fixed text, and the list below it loads its own
 * data.
 */
export const McpTab = () => (
  <SettingsSectionStack>
    <ConnectAiAppCard />
    <ConnectedAppsSection />
  </SettingsSectionStack>
)

/**
 * The value names the guide and its tab. A step is either plain text or text with a snippet to
 * copy beneath it; step texts and the note may both use the two marks that marked() understands,
 * but a snippet is shown as it is.
 */
interface AiAppGuide {
  value: string
  label: string
  steps: readonly (string | { text: string; snippet: { label: string; value: string } })[]
  note?: string
}

/** "**Plugins**" stands out, and "`/mcp`" is typed. */
const marked = (text: string): ReactNode =>
  text.split(/(\*\*.+?\*\*|`.+?`)/).map((part, place) => {
    // The split pattern has a capturing group, so the marked pieces stay in the result: "open
    // **Plugins**, select" gives "open ", "**Plugins**" and ", select". slice(2, -2) then leaves
    // "Plugins". The lazy match ends at the nearest closing mark, so two bold words in one step
    // stay separate.
    if (part.startsWith('**'))
      return (
        <span key={place} className="font-medium text-foreground">
          {part.slice(2, -2)}
        </span>
      )
    // One mark is cut from each end, so "`/mcp`" shows as /mcp. Any other piece, including the
    // empty strings that split leaves beside a mark at the start or end, is returned as text.
    return part.startsWith('`') ? (
      <code key={place} className="rounded-sm bg-muted px-1 font-mono text-xs">
        {part.slice(1, -1)}
      </code>
    ) : (
      part
    )
  })

/**
 * Begins in lower case because each guide puts it after words of its own, as in "When prompted,
 * sign in to Orvel…".
 */
const SIGN_IN_STEP_TEXT = 'sign in to Orvel and choose a workspace.'

/**
 * The order is that of the tabs, and the first entry is the one shown on opening. The array is
 * also handed to the tabs as their options, which is why each entry needs a value and a label, and
 * why no value may occur twice. Both snippets are built from the same configured address that the
 * card shows, so they can't drift apart from it.
 */
const AI_APP_GUIDES: readonly AiAppGuide[] = [
  {
    value: 'claude',
    label: 'Claude',
    steps: [
      'Open **Settings > Connectors** and select **Add custom connector**.',
      'Paste the server URL and add the connector.',
      `Connect it, then ${SIGN_IN_STEP_TEXT}`,
    ],
    note: 'On Team and Enterprise plans, an owner adds the connector first in **Admin settings > Connectors**.',
  },
  {
    value: 'chatgpt',
    label: 'ChatGPT',
    steps: [
      'On the web, open **Plugins**, select **+**, then **Add custom MCP server**.',
      'Name it `Orvel` and paste the server URL.',
      `Choose OAuth if asked, then ${SIGN_IN_STEP_TEXT}`,
    ],
    note: 'Full MCP support needs a Business, Enterprise or Edu plan.',
  },
  {
    value: 'cursor',
    label: 'Cursor',
    steps: [
      {
        text: 'Add this to `~/.cursor/mcp.json`.',
        snippet: {
          label: 'Cursor configuration',
          value: JSON.stringify({ mcpServers: { orvel: { url: MCP_BASE_URL } } }, null, 2),
        },
      },
      'Open **Customize** and turn on Orvel.',
      `When prompted, ${SIGN_IN_STEP_TEXT}`,
    ],
  },
  {
    value: 'vscode',
    label: 'VS Code',
    steps: [
      'Run **MCP: Add Server** from the Command Palette.',
      'Choose **HTTP**, paste the server URL, and enter `orvel` as the server ID.',
      `When prompted, ${SIGN_IN_STEP_TEXT}`,
    ],
  },
  {
    value: 'claude-code',
    label: 'Claude Code',
    steps: [
      {
        text: 'Run this in your terminal.',
        snippet: {
          label: 'Claude Code command',
          value: `claude mcp add --transport http orvel ${MCP_BASE_URL}`,
        },
      },
      `In a Claude Code session, run \`/mcp\`, then ${SIGN_IN_STEP_TEXT}`,
    ],
  },
]

function ConnectAiAppCard() {
  // The array is a constant with entries in it, so the first one is there.
  const [app, setApp] = useState(AI_APP_GUIDES[0]!.value)
  // The value comes either from the first guide or from a tab made from the same array, so find
  // has a match. Setting it from anywhere else, such as a stored choice, would need a fallback,
  // since destructuring undefined throws.
  const { steps, note } = AI_APP_GUIDES.find(({ value }) => value === app)!
  // Focusing the address selects all of it, ready to copy by keyboard. The steps can use their
  // position as key because the lists are fixed and not reordered. The drawn number is hidden from
  // screen readers, as the ordered list already conveys the position.
  return (
    <SettingsSection
      title="Connect an AI app"
      description="Add Orvel's server to your AI app, then sign in and choose a workspace in your browser."
    >
      <SettingsCard>
        <div className="flex items-end gap-2 border-b p-4">
          <Field label="Server URL" className="min-w-0 flex-1">
            <Input
              readOnly
              className="font-mono"
              value={MCP_BASE_URL}
              onFocus={({ target }) => target.select()}
            />
          </Field>
          <div className="flex h-8 items-center">
            <CopyButton value={MCP_BASE_URL} label="server URL" />
          </div>
        </div>
        <div className="flex flex-col gap-4 p-4">
          <SettingsSegmentedTabs label="AI app" value={app} onChange={setApp} options={AI_APP_GUIDES} />
          <ol className="flex flex-col gap-3">
            {steps.map((step, place) => (
              <li key={place} className="flex gap-3">
                <span
                  aria-hidden
                  className="grid size-5 shrink-0 place-items-center rounded-full bg-selected text-2xs font-semibold tabular-nums"
                >
                  {place + 1}
                </span>
                <div className="flex min-w-0 flex-1 flex-col gap-2 text-muted-foreground">
                  <p>{marked(typeof step === 'string' ? step : step.text)}</p>
                  {typeof step !== 'string' && <CopySnippet {...step.snippet} />}
                </div>
              </li>
            ))}
          </ol>
          {note && <p className="pl-8 text-sm text-muted-foreground">{marked(note)}</p>}
        </div>
      </SettingsCard>
    </SettingsSection>
  )
}

/**
 * One mutation serves all rows, so while one app is being disconnected the buttons of the others
 * are disabled too, and a failure appears once, below the list.
 */
function ConnectedAppsSection() {
  const { apps, disconnect, ...query } = useConnectedApps()
  // Array.from splits the name by code points, where indexing the string could cut an emoji in
  // half. A name of only spaces has no first character, and the optional call then leaves the icon
  // empty.
  return (
    <SettingsSection
      title="Connected apps"
      description="AI apps you've connected to a workspace through Orvel's MCP server."
    >
      <LoadedList
        query={query}
        name="the connected apps"
        items={apps}
        loading={<Skeleton className="h-17" />}
        empty={
          <SettingsCard className="px-4 py-6 text-center text-muted-foreground">
            No connected apps yet. They'll appear here once you connect one.
          </SettingsCard>
        }
      >
        <SettingsCard>
          {apps.map((app) => (
            <SettingsRow
              key={app.id}
              label={app.client_name}
              description={grantText(app)}
              lead={
                <SettingsRowIcon className="font-semibold">
                  {Array.from(app.client_name.trim())[0]?.toUpperCase()}
                </SettingsRowIcon>
              }
            >
              <Button disabled={disconnect.isPending} onClick={() => disconnect.mutate(app.id)}>
                Disconnect
              </Button>
            </SettingsRow>
          ))}
        </SettingsCard>
      </LoadedList>
      <FailureLine>{disconnect.failure}</FailureLine>
    </SettingsSection>
  )
}

/**
 * Builds the line under an app's name, leaving out whatever is missing. A grant for Acme without
 * the approvals scope that hasn't been used yet reads "Acme · Can't approve actions · Connected"
 * and the date. Missing scopes count as not being able to approve.
 */
const grantText = ({ company_name, scopes, created_at, last_used_at }: OAuthGrant): string =>
  [
    company_name,
    scopes?.includes('orvel:approvals') ? 'Can approve actions' : "Can't approve actions",
    created_at && `Connected ${formatDate(created_at)}`,
    last_used_at && `Last used ${formatDate(last_used_at)}`,
  ]
    .filter(Boolean)
    .join(' · ')
