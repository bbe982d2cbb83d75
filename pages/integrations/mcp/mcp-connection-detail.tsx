/** One tool server, configured or only on offer: its tools, its skills, and who may change what. */
import { Plug, Server, Wrench } from 'lucide-react'
import type { ReactNode } from 'react'
import { useMcpServerTools } from '@/core/data/mcp'
import type { McpServerConfig } from '@/core/records'
import { Button } from '@/ui/button'
import { Switch } from '@/ui/choice'
import { SettingsCard, SettingsSection } from '@/ui/settings-rows'
import { FailureNote } from '@/ui/states'
import {
  AppDetailEmptyState,
  AppDetailHeader,
  AppDetailTabs,
  DangerZone,
  DangerZoneAction,
  McpSkillList,
} from '../app-detail'
import { McpStatusMark } from '../connected-apps-list'
import { mcpToolListItem } from '../connection-helpers'
import { type McpCatalogEntry, matchMcpCatalogEntry } from '../mcp-catalog'
import { connectAgainLabel } from './mcp-status'
import { McpShareSettings } from './mcp-share-settings'
import { LoadedTools } from '../tool-permission-list'
import type { McpDetailTarget } from '../use-integrations-page'
import type { McpConnections } from './use-mcp-connections'

/**
 * Gives one line of text for display: the address of a remote server, or for a local one its
 * command and arguments joined by spaces, so "npx" with ["-y", "tool"] reads "npx -y tool".
 * Arguments that contain spaces aren't quoted, so the text can't be split back into the same list.
 * Headers and environment variables are left out.
 */
const configurationOf = ({ config }: McpServerConfig): string =>
  config.transport === 'remote' ? config.url : [config.command, ...(config.args ?? [])].join(' ')

interface HeaderActionProps {
  mcp: McpConnections
  /**
   * Undefined while the app is on offer but not configured.
   */
  server: McpServerConfig | undefined
  /**
   * Undefined for a server that matches nothing in the catalogue.
   */
  entry: McpCatalogEntry | undefined
}

/**
 * Picks at most one action for the header. Without a server it offers the catalogue entry; with
 * one it offers a sign-in or trust step first, and setting it up again only where no such step
 * applies.
 */
function HeaderAction({ mcp, server, entry }: HeaderActionProps) {
  // Catalogue actions also wait for the list of servers, because until it has loaded an app that
  // is already configured looks as if it had no server.
  const isWaiting = mcp.busy || !mcp.loaded
  if (!server) {
    // Neither is known when the id of the target isn't in the list, for example after its removal.
    if (!entry) return null
    if (mcp.entryState(entry).blocked)
      return <span className="text-sm text-muted-foreground">Ask an admin to set this up</span>
    return (
      <Button variant="primary" disabled={isWaiting} onClick={() => mcp.openCatalogEntry(entry)}>
        Connect
      </Button>
    )
  }
  const { enabled, trusted, oauth } = server
  // An enabled server needs the user while it is untrusted, or while it signs in by OAuth and the
  // account in use isn't their own. With oauth { connected: true, source: 'own' } and trust this
  // is false. With a connected account of another source it is true, and the button reads as
  // connecting again instead of "Connect".
  if (enabled && (!trusted || (oauth && oauth.source !== 'own'))) {
    return (
      <Button variant="primary" disabled={mcp.busy} onClick={() => mcp.connect(server)}>
        {trusted && oauth?.connected ? connectAgainLabel(server) : 'Connect'}
      </Button>
    )
  }
  // Reached by disabled servers and by those that need no sign-in from this user. If one of the
  // conditions fails, the expression yields undefined or false, which React renders as nothing.
  return (
    entry &&
    mcp.canManage &&
    mcp.entryState(entry).connected && (
      <Button disabled={isWaiting} onClick={() => mcp.openCatalogEntry(entry)}>
        {connectAgainLabel(server)}
      </Button>
    )
  )
}

interface McpConnectionDetailProps {
  mcp: McpConnections
  /**
   * Holds either a serverId or a catalogue entry; the key that is present decides how the server
   * is looked up.
   */
  target: McpDetailTarget
  onBack?: (() => void) | undefined
  /**
   * Runs only once mcp.remove has resolved to true, so a removal that is called off leaves the
   * page open.
   */
  onRemoved: () => void
}

export function McpConnectionDetail({ mcp, target, onBack, onRemoved }: McpConnectionDetailProps) {
  // Looked up again on each render instead of being kept in state, so a changed list shows at
  // once, and a removed server turns into undefined here.
  const server =
    'serverId' in target ? mcp.list.find(({ id }) => id === target.serverId) : mcp.serverFor(target.entry)
  // A target given by id gets its logo and description from the catalogue if its server matches an
  // entry; otherwise the header uses its fallbacks.
  const entry = 'entry' in target ? target.entry : server && matchMcpCatalogEntry(server)
  // Hooks must run in the same order on every render, so this one is called even without a server
  // and is then given undefined.
  const read = useMcpServerTools(server?.id)

  // The order of the checks matters: without a server there is nothing to read, and a reason for
  // being unavailable must win over "No tools", which would otherwise show for an empty list.
  const tools = () => {
    if (!server) {
      return (
        <AppDetailEmptyState icon={<Plug />} title="Connect to see its tools">
          {`Tools are listed once ${entry?.name ?? 'this app'} is connected to your account.`}
        </AppDetailEmptyState>
      )
    }
    if (read.data?.unavailable) {
      return (
        <AppDetailEmptyState icon={<Wrench />} title="Tools not available yet">
          {read.data.unavailable}
        </AppDetailEmptyState>
      )
    }
    return (
      <LoadedTools
        query={read}
        empty={<AppDetailEmptyState icon={<Wrench />} title="No tools" />}
        note="Agents can use these tools without asking for approval."
        tools={(read.data?.tools ?? []).map(mcpToolListItem)}
      />
    )
  }
  // Null both while nothing has been read and when the list of skills is empty, so the tabs
  // receive no content for it.
  const skills: ReactNode = read.data?.skills?.length ? (
    <>
      <p className="text-muted-foreground">
        Instructions this app provides. Agents load one when a task matches it.
      </p>
      <McpSkillList skills={read.data.skills} />
    </>
  ) : null

  // Independent of the right to edit: somebody may share and disconnect their own account without
  // being able to change the server, and the other way round. The settings appear if at least one
  // of the two holds.
  const isOwn = server?.oauth?.source === 'own'
  const isEditor = server !== undefined && mcp.canEdit(server)
  return (
    <AppDetailHeader
      logo={entry?.logo}
      fallback={<Server />}
      name={server ? mcp.displayName(server) : (entry?.name ?? 'MCP connection')}
      subtitle={server ? <McpStatusMark server={server} /> : entry?.description}
      onBack={onBack}
      loading={read.isFetching}
      failure={mcp.error && <FailureNote>{mcp.error}</FailureNote>}
      actions={<HeaderAction {...{ mcp, server, entry }} />}
    >
      <AppDetailTabs
        tools={tools()}
        skills={skills}
        settings={
          server &&
          (isOwn || isEditor) && (
            <>
              {isOwn && (
                <SettingsSection
                  heading="h3"
                  title="Sharing"
                  description="People you share with use your account for this app."
                >
                  <McpShareSettings serverId={server.id} />
                </SettingsSection>
              )}
              {isEditor && <WorkspaceSettings mcp={mcp} server={server} />}
              <DangerZone>
                {isOwn && (
                  <DangerZoneAction
                    title="Disconnect your account"
                    description="People you shared it with lose access too."
                    label="Disconnect"
                    busy={mcp.busy}
                    onClick={() => void mcp.disconnect(server)}
                  />
                )}
                {isEditor && (
                  <DangerZoneAction
                    title="Remove from workspace"
                    description="Removes it for everyone and signs out every connected account."
                    label="Remove"
                    busy={mcp.busy}
                    onClick={() => void mcp.remove(server).then((isRemoved) => isRemoved && onRemoved())}
                  />
                )}
              </DangerZone>
            </>
          )
        }
      />
    </AppDetailHeader>
  )
}

/**
 * Has no check of its own; the caller renders it only for somebody who may edit the server. The
 * switch shows server.enabled, so it moves when the changed server arrives and not on the click
 * itself.
 */
const WorkspaceSettings = ({ mcp, server }: { mcp: McpConnections; server: McpServerConfig }) => (
  <SettingsSection heading="h3" title="Workspace">
    <SettingsCard className="divide-y divide-border">
      <div className="px-4 py-3 [&_label]:font-medium">
        <Switch
          checked={server.enabled}
          disabled={mcp.busy}
          onCheckedChange={(isOn) => void mcp.setEnabled(server, isOn)}
          hint="Turn off to hide it from every agent in the workspace."
        >
          Available to agents
        </Switch>
      </div>
      <div className="flex items-center gap-4 px-4 py-3">
        <div className="min-w-0 flex-1">
          <p className="font-medium">Configuration</p>
          <code
            title={configurationOf(server)}
            className="block truncate font-mono text-xs text-muted-foreground"
          >
            {configurationOf(server)}
          </code>
        </div>
        <Button disabled={mcp.busy} onClick={() => mcp.edit(server)}>
          Edit
        </Button>
      </div>
    </SettingsCard>
  </SettingsSection>
)
