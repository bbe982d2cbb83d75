/** Sessions that an agent left in the middle of something, each noted in a file of its own. */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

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
