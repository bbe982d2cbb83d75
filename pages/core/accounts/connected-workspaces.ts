/** Which workspaces each account keeps open here, in which order, and which one a window shows. */
import { isFilledText } from '../json-record'
import { readStored, readStoredList, writeStoredValue } from '../page-storage'
import type { OrgMembership } from '../records'
import { ACTIVE_KEY, getActiveCustomAuthSessionId, getCustomAuth } from './sessions'
import { notePlace, readPlace, writePlace } from './window-place'

const connectedKey = (sessionId: string) => `orvel_connected_workspace_ids:${sessionId}`
const activeKey = (sessionId: string) => `orvel_active_workspace_id:${sessionId}`
const orderKey = (sessionId: string) => `orvel_workspace_order:${sessionId}`

/** The window's account; a fixed name for one that the identity provider alone knows. */
export const sessionKey = (): string => getActiveCustomAuthSessionId() ?? '__oidc__'

/** Null when none was ever stored, which is not the same as an empty list. */
export const readConnectedWorkspaceIds = (sessionId: string): string[] | null =>
  readStored('localStorage', connectedKey(sessionId)) === null
    ? null
    : readStoredList('localStorage', connectedKey(sessionId)).filter(isFilledText)

export const writeConnectedWorkspaceIds = (sessionId: string, workspaceIds: readonly string[]): void =>
  writeStoredValue('localStorage', connectedKey(sessionId), workspaceIds)

export const getConnectedWorkspaceIds = (): string[] => readConnectedWorkspaceIds(sessionKey()) ?? []

export const readActiveWorkspaceId = (sessionId = sessionKey()): string | null =>
  readPlace(activeKey(sessionId)) || null

export const writeActiveWorkspaceId = (companyId: string | null, sessionId = sessionKey()): void =>
  writePlace(activeKey(sessionId), companyId || null)

/** For the desktop's host, which opens a window in this one's place. */
export function placeToHand(): string {
  const account = getActiveCustomAuthSessionId()
  const workspace = readActiveWorkspaceId()
  return new URLSearchParams({
    ...(account && { [ACTIVE_KEY]: account }),
    ...(workspace && { [activeKey(sessionKey())]: workspace }),
  }).toString()
}

/** The user is in this window: others begin there. Nobody begins with an account that is signed out. */
export function noteLatestPlace(): void {
  if (getCustomAuth() === null) return
  notePlace(ACTIVE_KEY)
  notePlace(activeKey(sessionKey()))
}

export const getWorkspaceOrder = (sessionId: string): string[] =>
  readStoredList('localStorage', orderKey(sessionId)).filter((id) => typeof id === 'string')

export const setWorkspaceOrder = (sessionId: string, workspaceIds: readonly string[]): void =>
  writeStoredValue('localStorage', orderKey(sessionId), workspaceIds)

export function connectWorkspaceId(
  connected: readonly string[],
  companyId: string,
  mode: 'append' | 'replace' = 'append',
): readonly string[] {
  if (mode === 'replace') return [companyId]
  return connected.includes(companyId) ? connected : [...connected, companyId]
}

export const filterByConnectedWorkspaces = (
  memberships: readonly OrgMembership[],
  workspaceIds: readonly string[] | null,
): readonly OrgMembership[] =>
  workspaceIds ? memberships.filter(({ company_id }) => workspaceIds.includes(company_id)) : memberships

/** The workspaces that the account may enter. */
export const usableWorkspaceIds = (memberships: readonly OrgMembership[]): string[] =>
  memberships.filter(({ deactivated }) => !deactivated).flatMap(({ company_id }) => company_id || [])

/**
 * Brings the stored list in line with what the account may enter. After a fresh sign-in an account with
 * several workspaces starts without any, so that its user chooses; any other load connects all when nothing
 * is stored.
 */
export function reconcileConnectedWorkspaces(
  sessionId: string,
  workspaceIds: readonly string[],
  mode: 'fresh-signin' | 'bootstrap',
): string[] {
  const stored = readConnectedWorkspaceIds(sessionId)
  const kept = (stored ?? []).filter((id) => workspaceIds.includes(id))
  const isFresh = mode === 'fresh-signin'
  const isChosen = isFresh ? kept.length > 0 : stored !== null
  const unchosen = isFresh && workspaceIds.length > 1 ? [] : [...workspaceIds]
  const connected = isChosen ? kept : unchosen
  // Another window may have stored its user's choice this moment, which this one doesn't see yet.
  if (String(connected) !== String(stored)) writeConnectedWorkspaceIds(sessionId, connected)
  return connected
}

/** The preferred workspace if it is connected, else the one connected last. */
export const pickActiveWorkspace = (
  connected: readonly string[],
  preferredId: string | null | undefined,
): string | null => connected.find((id) => id === preferredId) ?? connected.at(-1) ?? null
