/** Sessions that an agent left in the middle of something, each noted in a file of its own. */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

/**
 * Those of the folder's sessions that wait for this user's agent. The checkpoints don't tell whose they are, so a file
 * beside the folder does: what has come since an agent started was left by that one.
 */
export function claimCheckpointSessions(folder: string, user: string): string[] {
  const sessionIds = listCheckpointSessionIds(folder)
  const file = `${folder}-users.json`
  const { latest, owners } = readUsers(file)
  const ownerOf = (id: string) => owners.get(id) ?? latest ?? user
  const waiting = sessionIds.map((id) => [id, ownerOf(id)] as const)
  try {
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, JSON.stringify({ latest: user, owners: waiting }))
  } catch (error) {
    console.warn(`[agent] nobody will know whose sessions wait: ${(error as Error).message}`)
  }
  return waiting.filter(([, owner]) => owner === user).map(([id]) => id)
}

function readUsers(file: string): { latest?: string; owners: Map<string, string> } {
  try {
    const { latest, owners } = JSON.parse(readFileSync(file, 'utf8'))
    return { latest, owners: new Map(owners) }
  } catch {
    return { owners: new Map() } // The first agent here takes up what there is.
  }
}

/** In the order of the folder; a session with two checkpoints is there twice. */
export function listCheckpointSessionIds(folder: string): string[] {
  let names: string[]
  try {
    names = readdirSync(folder)
  } catch {
    return [] // An agent that never left anything has no such folder.
  }
  return names.filter((name) => name.endsWith('.json')).flatMap((name) => sessionIdIn(join(folder, name)))
}

function sessionIdIn(file: string): string[] {
  try {
    const { session_id } = JSON.parse(readFileSync(file, 'utf8'))
    return typeof session_id === 'string' && session_id.trim() ? [session_id.trim()] : []
  } catch {
    return [] // A file that is half written or no checkpoint wakes nobody.
  }
}
