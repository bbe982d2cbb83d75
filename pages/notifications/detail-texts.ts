/** What the details of a notification say, and where they lead. */
import type { InboxItemDetails } from '@/core/endpoints/notifications'
import { hideSecretsInText, printWithoutSecrets } from '@/core/hidden-secrets'
import { parseJsonRecord, textValue } from '@/core/json-record'
import { ROUTES } from '@/core/paths'
import type { ToolCallPolicy } from '@/core/records'
import { isJamItem } from './inbox-item'
import { MARKER_LINE } from './notification-body'
import { conversationPath, threadPath } from './notification-routes'

type Text = string | null | undefined

/** What becomes of a tool call, by its status. */
export function buildStatusText(status: Text, errorMessage?: Text): string | null {
  switch (status) {
    case 'paused':
    case 'waiting_approval':
      return 'This tool call requires approval from a project member with access.'
    case 'executing':
      return 'Request approved. Running tool...'
    case 'completed':
    case 'succeeded':
      return 'Approved.'
    case 'denied':
      return 'Denied.'
    case 'failed':
      return errorMessage || 'Tool execution failed after approval.'
    default:
      return null
  }
}

/** Arguments as people read them, without secrets. They may come as a record or as text. */
export function formatArguments(raw: unknown): string | null {
  if (raw === undefined || raw === null) return null
  if (typeof raw !== 'string') return printWithoutSecrets(raw, 2)
  if (!raw.trim()) return null
  try {
    return printWithoutSecrets(JSON.parse(raw), 2)
  } catch {
    // It is no JSON, and stands for itself.
    return hideSecretsInText(raw)
  }
}

/** What a body says to people; nothing for a record, whose parts are shown in their own places. */
export function stripParserMarkers(text: string): string {
  if (text.trim().endsWith('}') && typeof parseJsonRecord(text)?.v === 'number') return ''
  const isMarker = (line: string) => MARKER_LINE.test(line.trim()) && !/^\s*ActorUser/i.test(line)
  return text
    .split('\n')
    .filter((line) => !isMarker(line))
    .join('\n')
    .trim()
}

type Connection = Pick<ToolCallPolicy, 'connection_label' | 'connection_id' | 'integration_provider'>

export const resolveConnectionName = ({ connection_label, integration_provider }: Connection): Text =>
  textValue(connection_label) ?? integration_provider

/** The label alone may be that of several connections. */
export const showConnectionId = ({ connection_label, connection_id }: Connection): boolean =>
  Boolean(connection_label && connection_id)

export const isMention = ({ kind, workflow_key }: InboxItemDetails): boolean =>
  kind === 'message' && workflow_key === 'topic-mention'

export const runStatus = ({ run, payload }: InboxItemDetails): Text => run?.status || payload?.status

/** Where the thing takes place. */
export const targetOf = ({ run, payload }: InboxItemDetails) =>
  run?.target_type && run.target_id
    ? { type: run.target_type, id: run.target_id }
    : { type: payload?.target_type, id: payload?.target_id }

export const GRANTED = 'integration-access-approved'

export const accessStatus = ({ access_request, workflow_key }: InboxItemDetails): string =>
  access_request?.status || (workflow_key === GRANTED ? 'approved' : 'pending')

/** The integration and the request that a decision would be about; nothing when there is none to make. */
export function openAccessRequest(details: InboxItemDetails): { integrationId: string; id: string } | null {
  const { kind, workflow_key, access_request, payload } = details
  const integrationId = access_request?.integration_id || payload?.integration_id
  const id = access_request?.id || payload?.request_id
  const isOpen =
    kind === 'integration_access' && workflow_key !== GRANTED && accessStatus(details) === 'pending'
  return isOpen && integrationId && id ? { integrationId, id } : null
}

/** `projectId`: that of the thread, where the details name none. */
export function detailLink(
  details: InboxItemDetails,
  projectId?: Text,
): { path: string; label: string } | null {
  const { kind, thread_id, run, payload } = details
  if (kind === 'integration_access') return { path: ROUTES.INTEGRATIONS, label: 'Open integrations' }
  const { type, id } = targetOf(details)
  const isTalk = type === 'topic' || type === 'dm'
  const isMessage = kind === 'message'
  const isJam = isJamItem(details)
  const leadsThere = (isMessage && type === 'thread') || (isTalk && (isMessage || isJam || kind === 'run'))
  const path =
    (leadsThere && conversationPath(type, id)) ||
    threadPath(payload?.project_id || run?.project_id || projectId, thread_id || run?.thread_id)
  return path ? { path, label: isMessage || isJam ? 'Open conversation' : 'Open thread' } : null
}
