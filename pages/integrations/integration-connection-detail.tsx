/** One connection to an outside service: what agents may do with it, and who may use it. */
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { type IntegrationRecord, integrationsApi } from '@/core/endpoints/integrations'
import { outdate, tellOtherWindows } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import type { ShareRecord } from '@/core/records'
import { useSharedForm } from '@/core/use-shared-edit'
import { Button } from '@/ui/button'
import { ChangedElsewhereNotes } from '@/ui/changed-elsewhere'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { SettingsSection } from '@/ui/settings-rows'
import { FailureNote } from '@/ui/states'
import { useWork } from '@/ui/use-work'
import { AppDetailHeader, AppDetailTabs, DangerZone, DangerZoneAction } from './app-detail'
import { AccessRequestRow } from './connected-apps-list'
import { actionToggleEntry, formatToolName, type ToolAccess } from './connection-helpers'
import { CONNECTION_LABEL_MAX } from './credential-fields'
import { ShareRecipientsPicker } from './share-recipients-picker'
import { LoadedTools } from './tool-permission-list'
import { invalidateIntegrationConnections } from './use-integration-connections'
import type { IntegrationsPage } from './use-integrations-page'

/** With the changed tools blocked or allowed, and nothing else touched. */
const withBlocked = (
  known: readonly string[] | null | undefined,
  ids: readonly string[],
  isBlocked: boolean,
): string[] => {
  // Taking the ids out before adding them back keeps the list free of repeats. Known ['a', 'b']
  // with ids ['b', 'c'] gives ['a', 'b', 'c'] when blocking and ['a'] when allowing; a null or
  // undefined list counts as empty.
  const others = (known ?? []).filter((id) => !ids.includes(id))
  return isBlocked ? [...others, ...ids] : others
}

/**
 * Holds the detail reading of one connection and the writes that act on it. Each write awaits the
 * server first and touches cached data only afterwards, so a refused request leaves what is shown
 * as it was. Tools, sharing and disconnecting go through `run` and share one running state and one
 * failure; renaming stays outside it, because the name form reports its own.
 */
function useConnection(page: IntegrationsPage, record: IntegrationRecord) {
  const { id } = record
  const detail = useWorkspaceQuery({
    queryKey: (companyId) => queryKeys.integrations.connection(companyId, id),
    queryFn: () => integrationsApi.get(id),
    staleTime: 0,
  })
  const work = useWork<'tools' | 'share' | 'disconnect'>()
  // The header shows this hook's failure first and falls back to the page's connect error.
  // Clearing that error before a step keeps an old message from standing there as if the new step
  // had caused it.
  const run: typeof work.run = (...step) => {
    page.connect.setError(null)
    return work.run(...step)
  }

  const setToolsBlocked = (ids: readonly string[], isBlocked: boolean) => {
    // Tools that are already in the wanted state drop out. Allowing a group in which only 'a' is
    // blocked leaves ['a'], and a group that needs no change sends no request at all. Until the
    // detail has loaded, the list is empty and nothing is sent either.
    const changed = (detail.data?.tools ?? [])
      .filter((tool) => ids.includes(tool.integration_action_id) && tool.disabled !== isBlocked)
      .map((tool) => tool.integration_action_id)
    if (changed.length === 0) return
    const step = async () => {
      // Only the entries that change are sent, not the whole list of blocked ids, so this request
      // says nothing about the other tools.
      await integrationsApi.patch(id, {
        disabled_action_ids: changed.map((tool) => actionToggleEntry(tool, isBlocked)),
      })
      // The detail states the same fact twice, as a flag on each tool and as a list of ids, and
      // both have to move together. Working from `known` instead of the data seen at the click
      // keeps what other updates have written in the meantime.
      queryClient.patch(detail.queryKey, (known) => ({
        ...known,
        tools: known.tools.map((tool) =>
          changed.includes(tool.integration_action_id) ? { ...tool, disabled: isBlocked } : tool,
        ),
        disabled_action_ids: withBlocked(known.disabled_action_ids, changed, isBlocked),
      }))
      // The page's own record has a separate copy of the blocked ids, so it needs the same change
      // to agree with the open detail.
      page.patchRecord(id, (known) => ({
        ...known,
        disabled_action_ids: withBlocked(known.disabled_action_ids, changed, isBlocked),
      }))
      // Comes after the write has succeeded, and names both readings that were patched here: this
      // connection's detail and the list of integrations.
      tellOtherWindows(detail.queryKey, queryKeys.integrations.mine(detail.companyId))
    }
    void run('tools', step, 'Failed to update tools.')
  }

  // A rejected request is left to reach the caller. The form awaits this promise, and swallowing
  // the failure here would make a refused name look saved.
  const renameConnection = async (label: string) => {
    await integrationsApi.patch(id, { label })
    page.patchRecord(id, (known) => ({ ...known, label }))
    tellOtherWindows(queryKeys.integrations.mine(detail.companyId))
    invalidateIntegrationConnections()
  }

  const shareConnection = (subject_type: ShareRecord['subject_type'], subjectId: string) => {
    // An id of nothing but spaces ends here, before any request is made.
    const subject_id = subjectId.trim()
    if (!subject_id) return
    const step = async () => {
      await integrationsApi.createShare(id, { subject_type, subject_id })
      // The list of shares is read again rather than patched by hand, since revoking needs the id
      // that the server gives the new share. The await keeps the step going until that is dealt
      // with.
      await outdate(detail.queryKey)
    }
    void run('share', step, 'Failed to share.')
  }

  const revokeConnectionShare = (shareId: string) => {
    const step = async () => {
      await integrationsApi.revokeShare(id, shareId)
      await outdate(detail.queryKey)
    }
    void run('share', step, 'Failed to revoke share.')
  }

  const disconnectConnection = () => {
    const step = async () => {
      // Everything below depends on this succeeding. If the deletion is refused, the requests stay
      // listed and the view stays open to show the failure.
      await integrationsApi.delete(id)
      // Nobody can be let in any more.
      queryClient.patch(queryKeys.integrations.accessRequests(detail.companyId), (known) =>
        known.filter((request) => request.integration_connection_id !== id),
      )
      // Closes the view before the list is read again, so nobody waits in front of a connection
      // that has ended. `page` is the one from the render whose button was pressed, so a view
      // opened while the deletion was running is not closed by mistake.
      page.leave()
      invalidateIntegrationConnections()
      await page.refresh()
    }
    void run('disconnect', step, 'Failed to disconnect.')
  }

  return {
    detail,
    error: work.failure,
    work: work.running,
    setToolsBlocked,
    renameConnection,
    shareConnection,
    revokeConnectionShare,
    disconnectConnection,
  }
}

interface IntegrationConnectionDetailProps {
  page: IntegrationsPage
  /** As it was when the view opened. */
  record: IntegrationRecord
}

/**
 * Managers and other people get the same view with different parts filled in. Without the right to
 * manage, `settings` is false and the tools get no change handler, which leaves a list that can
 * only be read.
 */
export function IntegrationConnectionDetail({ page, record: opened }: IntegrationConnectionDetailProps) {
  // Prefers the page's current record, so that a new name or owner appears while the view is open.
  // The record it was opened with takes over when the list doesn't hold the id, as before the list
  // has loaded or after the connection has gone.
  const record = page.records.find(({ id }) => id === opened.id) ?? opened
  const { id, provider, relationship, owner } = record
  const connection = useConnection(page, record)
  const { detail, error, work } = connection
  const isManager = page.mayManage(record)
  // Asked for only on behalf of someone who may decide. For others the query stays disabled, so
  // unless it already holds data the requests are an empty list and the count is 0.
  const asked = useWorkspaceQuery({
    queryKey: (companyId) => queryKeys.integrations.connectionAccessRequests(companyId, id),
    queryFn: () => integrationsApi.listAccessRequests(id),
    enabled: isManager,
    staleTime: 0,
  })
  const requests = asked.data ?? []
  const service = page.serviceOf(provider)
  // An empty display name also falls through to the provider key, which `??` would not do.
  const serviceName = service?.display_name || provider
  const addedBy = relationship === 'owner' ? 'you' : owner?.name?.trim() || 'a teammate'

  // `value` is true for a blocked tool, matching the flag that `setToolsBlocked` receives. A tool
  // without a name is labelled from its id.
  const tools = (
    <LoadedTools
      query={detail}
      failure="Failed to load integration."
      note={
        isManager
          ? 'Choose which tools agents can use with this connection.'
          : 'The owner chooses which tools agents can use with this connection.'
      }
      tools={(detail.data?.tools ?? []).map((tool) => ({
        id: tool.integration_action_id,
        name: formatToolName(tool.name || tool.integration_action_id),
        description: tool.description,
        access: tool.permission as ToolAccess | undefined,
        value: tool.disabled,
      }))}
      busy={work === 'tools'}
      onChange={isManager ? connection.setToolsBlocked : undefined}
    />
  )
  return (
    <AppDetailHeader
      logo={service?.logo}
      name={record.label?.trim() || serviceName}
      subtitle={`${serviceName} · Added by ${addedBy}`}
      onBack={page.goBack}
      loading={detail.isFetching}
      failure={(error ?? page.connect.error) && <FailureNote>{error ?? page.connect.error}</FailureNote>}
    >
      <AppDetailTabs
        tools={tools}
        requestCount={requests.length}
        settings={
          isManager && (
            <>
              <NameForm
                label={record.label?.trim() ?? ''}
                read={async () => (await page.readRecord(id))?.label?.trim() ?? ''}
                onSave={connection.renameConnection}
              />
              {requests.length > 0 && (
                <SettingsSection heading="h3" title="Access requests">
                  <ul className="divide-y divide-border">
                    {requests.map((request) => (
                      <AccessRequestRow
                        key={request.id}
                        request={request}
                        isDeciding={page.decidingId === request.id}
                        onDecide={(decision) =>
                          void page.decideConnectionAccessRequest(
                            { ...request, integration_connection_id: id },
                            decision,
                          )
                        }
                      />
                    ))}
                  </ul>
                </SettingsSection>
              )}
              <SettingsSection
                heading="h3"
                title="Sharing"
                description="People you share with can use this connection in their agents."
              >
                <ShareRecipientsPicker
                  query={detail}
                  shares={detail.data?.shares}
                  onShare={connection.shareConnection}
                  onRevoke={connection.revokeConnectionShare}
                />
              </SettingsSection>
              <DangerZone>
                <DangerZoneAction
                  title="Disconnect"
                  description="Removes this connection for you and everyone it's shared with."
                  label="Disconnect"
                  busy={work === 'disconnect'}
                  onClick={connection.disconnectConnection}
                />
              </DangerZone>
            </>
          )
        }
      />
    </AppDetailHeader>
  )
}

interface NameFormProps {
  label: string
  /**
   * Reads the name as it is stored now, trimmed in the same way as `label`, so that outer spaces
   * alone never look like somebody else's change.
   */
  read: () => Promise<string>
  onSave: (label: string) => Promise<void>
}

/**
 * Edits the name against the saved one and tells of changes made elsewhere in the meantime.
 * `label` is the last name known here, while `read` fetches the current one.
 */
function NameForm({ label, read, onSave }: NameFormProps) {
  const { value, change, hasChanges, conflicts, isBusy, error, submit } = useSharedForm({
    saved: { label },
    read: async () => ({ label: await read() }),
    // Spaces are cut only on saving, so they can still be typed: ' Work ' is sent as 'Work'. A
    // blank field is sent as an empty name, and the header then shows the service's name instead.
    write: ({ label }) => onSave(label.trim()),
    unexplained: 'Failed to update connection name',
  })
  return (
    <form
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        // The button is not marked disabled while a save is running, so the handler has to turn
        // away a second submit on its own. It also ignores a submit that changes nothing.
        if (!isBusy && hasChanges) submit()
      }}
      className="flex flex-col gap-1.5"
    >
      <ChangedElsewhereNotes conflicts={conflicts} names={{ label: 'the name' }} />
      <Field label="Connection name" error={error}>
        <div className="flex items-center gap-2 [&>div]:flex-1">
          <Input
            maxLength={CONNECTION_LABEL_MAX}
            value={value.label}
            onChange={({ target }) => change({ label: target.value })}
          />
          <Button type="submit" busy={isBusy} disabled={!isBusy && !hasChanges}>
            Save
          </Button>
        </div>
      </Field>
    </form>
  )
}
