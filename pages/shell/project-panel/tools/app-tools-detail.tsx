/*
 * Shows one app of a project: a header, a switch for the whole app, its tools, and the skills of
 * an MCP server. The two kinds of app part ways here. An integration brings its tools along in the
 * app object and each gets an approval choice, while an MCP server's tools are loaded through a
 * query of their own and listed without choices. Changes go out through the shared project tools
 * object, and the app comes back in as a prop, so the view keeps no copy of what is on or allowed.
 */
import { ArrowLeft, MessageCircleQuestion, Server, ShieldCheck, Wrench } from 'lucide-react'
import { toolAccessStatus } from './project-tools'
import { useMcpServerTools } from '@/core/data/mcp'
import type { ProjectTool } from '@/core/endpoints/project-tools'
import { AppDetailEmptyState, McpSkillList, ToolsLoadingBar } from '@/integrations/app-detail'
import { formatToolName, mcpToolListItem } from '@/integrations/connection-helpers'
import { IntegrationLogo, IntegrationSectionHeading } from '@/integrations/integration-logo'
import {
  LoadedTools,
  type ToolChoices,
  type ToolListItem,
  ToolPermissionList,
} from '@/integrations/tool-permission-list'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { FailureNote } from '@/ui/states'
import type { ProjectToolApp } from './project-tool-apps'
import { ToolSwitch } from './tool-switch'
import { ToolsWarningNote } from './tools-notes'
import type { ProjectTools } from './use-project-tools'

/**
 * These name the two values of a tool's pre_approved: Ask first stands for false, Always allow for
 * true.
 */
const TOOL_APPROVAL_CHOICES: ToolChoices = [
  { label: 'Ask first', icon: MessageCircleQuestion },
  { label: 'Always allow', icon: ShieldCheck },
]

interface AppToolsDetailProps {
  app: ProjectToolApp
  /**
   * One object serves the app's switch, the approval choices and the error note under the header,
   * so a failed change of either kind can show up in the same place.
   */
  tools: ProjectTools
  /**
   * Adds a warning above an integration's tools and nothing more: the approval choices are still
   * rendered from pre_approved. An MCP app gets no such warning, since its tools have no choices
   * to skip.
   */
  hasFullAccess: boolean
  onBack: () => void
}

/** One app of a project, with what agents may do in it. */
export function AppToolsDetail({ app, tools, hasFullAccess, onBack }: AppToolsDetailProps) {
  // Without a connectionId there is nothing for setEnabled to address, so the row with the switch
  // is left out.
  const { kind, name, provider, logo, enabled, connectionId, summary } = app
  const isMcp = kind === 'mcp'
  // The hook has to run on every render, so the case is chosen in its argument: null for an app
  // that is off, the server's id for an MCP app that is on, and undefined for an integration,
  // which has no serverId.
  const server = useMcpServerTools(enabled ? app.serverId : null)
  // For an MCP app the count is undefined, not 0, until its data has arrived. An integration's
  // count is known at once and includes the tools its owner has blocked.
  const count = isMcp ? server.data?.tools.length : app.tools.length
  // The empty list covers both an unanswered query and an integration, and keeps the Skills
  // section hidden, as that needs at least one skill.
  const skills = server.data?.skills ?? []
  return (
    <div className="flex flex-col gap-4 p-3">
      <header className="relative -mx-3 -mt-3 flex items-center gap-2 border-b px-2 py-3">
        <IconButton label="Back to apps" onClick={onBack}>
          <ArrowLeft />
        </IconButton>
        <IntegrationLogo
          size="sm"
          src={logo}
          fallback={isMcp ? <Server /> : <Wrench />}
          className={cn(!enabled && 'opacity-50 grayscale')}
        />
        <div className="min-w-0 flex-1">
          <h3 className="truncate font-semibold">{name}</h3>
          <p className="truncate text-sm text-muted-foreground">
            {[provider, isMcp ? 'MCP server' : summary].filter(Boolean).join(' · ')}
          </p>
        </div>
        {server.isFetching && <ToolsLoadingBar />}
      </header>
      {tools.error && <FailureNote className="text-sm">{tools.error}</FailureNote>}
      {connectionId && (
        <div className="flex items-center gap-3">
          <div className="min-w-0 flex-1">
            <p className="font-medium">Enable for this project</p>
            <p className="text-sm text-muted-foreground">
              {`Agents in this project ${enabled ? 'can' : "can't"} use ${name}.`}
            </p>
          </div>
          <ToolSwitch
            label={`Use ${name} in this project`}
            checked={enabled}
            onCheckedChange={(isOn) => tools.setEnabled(connectionId, isOn)}
          />
        </div>
      )}
      <section>
        <IntegrationSectionHeading title="Tools" count={count} />
        <p className="mb-3 text-sm text-muted-foreground">
          {isMcp
            ? 'MCP tools run without asking for approval.'
            : 'Ask first pauses the agent for your approval. Always allow lets it run right away.'}
        </p>
        {!isMcp && hasFullAccess && (
          <ToolsWarningNote>
            Full access is on, so agents skip these approvals until it&apos;s turned off.
          </ToolsWarningNote>
        )}
        {!enabled ? (
          <AppDetailEmptyState icon={<Wrench />} title={`${name} is off`}>
            Turn it on to let agents use its tools in this project.
          </AppDetailEmptyState>
        ) : isMcp ? (
          <McpToolsView server={server} />
        ) : (
          <IntegrationTools tools={app.tools} project={tools} />
        )}
      </section>
      {enabled && skills.length > 0 && (
        <section>
          <IntegrationSectionHeading title="Skills" count={skills.length} />
          <p className="mb-1 text-sm text-muted-foreground">
            {`Instructions ${name} provides. Agents load one when a task matches it.`}
          </p>
          <McpSkillList skills={skills} />
        </section>
      )}
    </div>
  )
}

/**
 * The keys are the two statuses from toolAccessStatus that take the choice away. listItem tests
 * for exactly these before it looks one up, so a new locking status needs an entry here and a test
 * there.
 */
const LOCKED = { disabled: 'Blocked by owner', no_access: 'No access' } as const

/**
 * Turns a project tool into a row of the permission list. The row's id is the
 * integration_action_id, which is what setAlwaysAllowed gets back when a choice is made. A
 * permission other than read or write leaves access undefined. Example: send_message with
 * pre_approved true becomes "Send message" with value true and no lock.
 */
function listItem(tool: ProjectTool): ToolListItem {
  const { integration_action_id: id, name, description, permission, pre_approved } = tool
  const status = toolAccessStatus(tool)
  return {
    id,
    name: formatToolName(name),
    description,
    access: permission === 'read' || permission === 'write' ? permission : undefined,
    value: pre_approved,
    locked: status === 'disabled' || status === 'no_access' ? LOCKED[status] : undefined,
  }
}

/**
 * Gets the tools from the app but the busy flag and the change handler from the project, so one
 * running change marks the whole list as busy.
 */
function IntegrationTools({ tools, project }: { tools: readonly ProjectTool[]; project: ProjectTools }) {
  if (tools.length === 0)
    return (
      <AppDetailEmptyState icon={<Wrench />} title="No tools yet">
        This app doesn&apos;t have any tools agents can use.
      </AppDetailEmptyState>
    )
  return (
    <ToolPermissionList
      tools={tools.map(listItem)}
      choices={TOOL_APPROVAL_CHOICES}
      busy={project.isChangingAllowed}
      onChange={project.setAlwaysAllowed}
    />
  )
}

/**
 * Takes the whole query result, not just its data, because LoadedTools is given the query as well
 * as the list.
 */
function McpToolsView({ server }: { server: ReturnType<typeof useMcpServerTools> }) {
  const { data } = server
  // This has to come before the list: a server that reports itself unavailable would otherwise
  // fall through to the ordinary tool view, and its explanation would never be shown.
  if (data?.unavailable)
    return (
      <AppDetailEmptyState icon={<Server />} title="Tools not listed yet">
        {data.unavailable}
      </AppDetailEmptyState>
    )
  return (
    <LoadedTools
      query={server}
      name="this app's tools"
      empty={<AppDetailEmptyState icon={<Server />} title="No tools yet" />}
      tools={(data?.tools ?? []).map(mcpToolListItem)}
    />
  )
}
