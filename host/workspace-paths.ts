/** Ids of the pages and the backend become folder names, so each is checked before it touches the disk. */
const SAFE_ID = /^[A-Za-z0-9][A-Za-z0-9_-]{0,127}$/

/** Answers the trimmed id; throws "invalid workspaceId" and the like. */
export function assertSafeId(kind: 'workspaceId' | 'projectId' | 'sessionId', id: unknown): string {
  const trimmed = typeof id === 'string' ? id.trim() : ''
  if (!SAFE_ID.test(trimmed)) throw new Error(`invalid ${kind}`)
  return trimmed
}
