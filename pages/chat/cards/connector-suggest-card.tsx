/** Apps that an agent would like to use: each with the one step that brings it closer. */
import { Check, Plug } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { integrationsApi } from '@/core/endpoints/integrations'
import { projectToolsApi } from '@/core/endpoints/project-tools'
import { outdate } from '@/core/query/other-windows'
import type { QueryKey } from '@/core/query/query-engine'
import { queryKeys } from '@/core/query/query-keys'
import { IntegrationLogo } from '@/integrations/integration-logo'
import { useIntegrationConnect } from '@/integrations/use-integration-connect'
import { invalidateIntegrationConnections } from '@/integrations/use-integration-connections'
import { useIntegrationCatalog } from '@/integrations/use-integration-logos'
import { useMcpConnections } from '@/integrations/mcp/use-mcp-connections'
import { Button } from '@/ui/button'
import { LoadingNote } from '@/ui/states'
import type { ToolCallPolicy } from '../engine/message/chat-message'
import { useAskSteps } from './ask-answer'
import { AskCardShell } from './ask-card-shell'
import type { ConnectorSuggestion } from './ask-payloads'
import {
  type ConnectorRequirementRow,
  hasReadyConnector,
  hasUnavailableConnector,
  type RequirementAction,
  resolveConnectorRequirements,
  shouldAutoContinueConnectors,
} from './connector-requirements'
import { usePolicyAnnouncement } from './use-policy-announcement'

/**
 * These words are the answer that the agent gets, and not just labels on buttons.
 */
const CONNECTOR_DONE_ANSWER = 'Done'
const CONNECTOR_SKIP_ANSWER = 'Not now'

/**
 * One shared list, so that missing data doesn't make a new array on every render.
 */
const NONE: never[] = []

/**
 * Gathers the catalog, the user's connections and the project's profile, along with the ways to
 * change and reload them. `projectId` is '' when the suggestion names no project.
 */
function useConnectorSuggestionData(projectId: string) {
  const { activeWorkspaceId } = useAuth()
  const catalog = useIntegrationCatalog()
  const mine = useWorkspaceQuery({
    queryKey: queryKeys.integrations.mine,
    queryFn: integrationsApi.list,
  })
  // Stays off without a project. `profile` is then undefined, and the resolver turns to the user's
  // own connections.
  const profile = useWorkspaceQuery({
    queryKey: (company) => queryKeys.projects.toolsProfile(company, projectId),
    queryFn: () => projectToolsApi.getProfile(projectId),
    enabled: projectId !== '',
  })
  // Both lists must be marked, since a new connection can show in the user's list as well as in
  // the project's profile.
  const refresh = async () => {
    invalidateIntegrationConnections()
    const keys: QueryKey[] = [queryKeys.integrations.mine(activeWorkspaceId)]
    if (projectId) keys.push(queryKeys.projects.toolsProfile(activeWorkspaceId, projectId))
    await outdate(...keys)
  }
  // Resolves only after the refresh, so that the step counts as running until then. It needs a
  // project, which holds because 'activate' comes only from a profile.
  const activate = async (connectionId: string) => {
    await projectToolsApi.setIntegrationEnabled(projectId, connectionId, true)
    await refresh()
  }
  return {
    catalog: catalog.data ?? NONE,
    mine: mine.data ?? NONE,
    profile: profile.data,
    loaded: !catalog.isLoading && !mine.isLoading && !profile.isLoading,
    refresh,
    activate,
  }
}

/**
 * Only for the kinds that carry no label of their own; 'mcp-setup' and 'mcp-sign-in' bring theirs
 * along.
 */
const LABELS = { activate: 'Activate', nango: 'Connect', 'mcp-enable': 'Turn on', 'mcp-trust': 'Connect' }

/**
 * What a button can do. The two kinds left out are shown as plain text in the row.
 */
type OpenAction = Exclude<RequirementAction, { kind: 'active' | 'blocked' }>

/**
 * A new kind with neither a `label` nor an entry in `LABELS` is caught here by the type check.
 */
const labelOf = (action: OpenAction): string => ('label' in action ? action.label : LABELS[action.kind])

interface RowProps {
  row: ConnectorRequirementRow
  busy: boolean
  /**
   * Called only for rows with a button, so the handler never meets 'active' or 'blocked'.
   */
  onAct: (action: OpenAction) => void
}

function RequirementRow({ row: { name, detail, logo, action }, busy, onAct }: RowProps) {
  return (
    <li className="flex min-h-11 items-center gap-2.5 py-1.5">
      <IntegrationLogo src={logo} size="sm" />
      <span className="min-w-0 flex-1">
        <span className="block truncate font-medium">{name}</span>
        {detail && <span className="block truncate text-sm text-muted-foreground">{detail}</span>}
      </span>
      {action.kind === 'active' && (
        <span className="flex items-center gap-1 text-sm text-success">
          <Check aria-hidden className="size-3.5" />
          Ready
        </span>
      )}
      {action.kind === 'blocked' && (
        <span className="max-w-48 text-right text-sm text-muted-foreground">{action.note}</span>
      )}
      {action.kind !== 'active' && action.kind !== 'blocked' && (
        <Button aria-label={`${labelOf(action)} ${name}`} disabled={busy} onClick={() => onAct(action)}>
          {labelOf(action)}
        </Button>
      )}
    </li>
  )
}

interface ConnectorSuggestCardProps {
  policy: ToolCallPolicy
  suggestion: ConnectorSuggestion
}

/**
 * Resolves the suggested ids into rows, starts the step that a row's button stands for, and
 * answers the agent. The answer comes from "Not now", from "Continue", or from the card itself
 * once the user has acted and nothing is left to do.
 */
export function ConnectorSuggestCard({ policy, suggestion }: ConnectorSuggestCardProps) {
  const { connectorIds, reason, projectId } = suggestion
  const data = useConnectorSuggestionData(projectId)
  const mcp = useMcpConnections(policy.tool_call_id)
  // The names already used by the user's connections and by the tool servers are passed on as
  // taken.
  const connect = useIntegrationConnect({
    takenNames: [
      ...data.mine.map(({ label, provider }) => label || provider),
      ...mcp.list.map(({ name }) => name),
    ],
    // Without this the row would go on offering "Connect" from the old lists.
    onConnected: () => void data.refresh(),
  })
  // `running` names the step under way, so that the buttons can tell an activation from an answer.
  const { running, error, run, answer } = useAskSteps<'activate' | 'answer'>(policy)
  // Whoever comes back to a form goes on with what they had begun.
  const [hasActed, setActed] = useState(mcp.isSettingUp)
  usePolicyAnnouncement(policy, `Waiting for your answer: ${reason || 'the agent suggests apps to turn on'}`)

  // Built anew on each render, so the rows follow any change in the queries without being kept in
  // state.
  const context = {
    profile: data.profile,
    nangoCatalog: data.catalog,
    myIntegrations: data.mine,
    mcpServers: mcp.list,
    canAddMcp: mcp.canManage,
    canEditMcp: mcp.canEdit,
  }
  // Waits for all the sources. Resolving from half of them could briefly call an app unavailable
  // or offer to connect one that is already there.
  const isLoaded = data.loaded && mcp.query.status !== 'pending'
  const rows = isLoaded ? resolveConnectorRequirements(connectorIds, context) : NONE

  const respond = (word: string) => void run('answer', () => answer(word))

  // `hasActed` keeps a card whose apps are all ready from the start from answering before the user
  // has done anything. `!running` waits for an activation and its refresh to end.
  const isDone = isLoaded && !running && shouldAutoContinueConnectors(rows, hasActed)
  // A ref and not state: it has to hold at once and needs no render.
  const hasAnsweredItself = useRef(false)
  // Without a dependency list this runs after every render, so the ref is what limits it to one
  // answer. The ref isn't reset if that answer fails; "Continue" is then still there to send it by
  // hand.
  useEffect(() => {
    if (!isDone || hasAnsweredItself.current) return
    hasAnsweredItself.current = true
    respond(CONNECTOR_DONE_ANSWER)
  })

  const act = (action: OpenAction) => {
    // Set when a step starts and not when it succeeds. Giving up halfway does no harm, as the row
    // then still has an open action and holds the automatic answer back.
    setActed(true)
    // Activation runs as a step of this card, with its own error text. The other kinds are handed
    // to the hooks for integrations and tool servers, which bring their own dialogs and errors.
    if (action.kind === 'activate') {
      const activate = () => data.activate(action.connectionId)
      void run('activate', activate, 'Could not activate it for this project.')
    } else if (action.kind === 'nango') connect.connect(action.integration)
    else if (action.kind === 'mcp-setup') mcp.openCatalogEntry(action.entry)
    else if (action.kind === 'mcp-enable') void mcp.setEnabled(action.server, true)
    else mcp.connect(action.server)
  }

  // Any step under way disables the buttons of all rows. "Not now" isn't bound to this and stays
  // usable during an activation.
  const isBusy = running !== undefined || mcp.busy || connect.connecting !== null
  const body = () => {
    // The height reserves 11 spacing units for each id, like `min-h-11` on a row: three ids make
    // 33.
    if (!isLoaded)
      return (
        // As high as its rows will be.
        <div style={{ minHeight: `calc(var(--spacing) * ${11 * connectorIds.length})` }}>
          <LoadingNote>Checking your connections</LoadingNote>
        </div>
      )
    // Here not one of the ids gave a row. Where only some are missing, the list is shown with a
    // remark below it.
    if (rows.length === 0)
      return <p className="text-muted-foreground">This isn't available in this workspace.</p>
    return (
      <>
        <ul className="divide-y divide-border">
          {rows.map((row) => (
            <RequirementRow key={row.key} row={row} busy={isBusy} onAct={act} />
          ))}
        </ul>
        {hasUnavailableConnector(connectorIds, context) && (
          <p className="mt-1 text-sm text-muted-foreground">
            Some apps mentioned here aren't available in this workspace.
          </p>
        )}
      </>
    )
  }
  return (
    <AskCardShell
      tone="app"
      icon={<Plug />}
      title={reason}
      subtitle="Orvel can only use apps that are on for this project."
      waiting
      note="Paused until you continue or skip"
      error={error ?? connect.error ?? mcp.error}
      // "Continue" takes the place at which "Not now" would have stood alone.
      actions={
        isLoaded && (
          <>
            <Button
              variant="quiet"
              disabled={running === 'answer'}
              onClick={() => respond(CONNECTOR_SKIP_ANSWER)}
            >
              Not now
            </Button>
            {hasReadyConnector(rows) && (
              <Button
                variant="primary"
                busy={running === 'answer'}
                onClick={() => respond(CONNECTOR_DONE_ANSWER)}
              >
                Continue
              </Button>
            )}
          </>
        )
      }
    >
      <div className="mt-3">{body()}</div>
      {mcp.dialogs}
      {connect.dialogs}
    </AskCardShell>
  )
}
