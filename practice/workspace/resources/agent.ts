/** What the desktop host asks for on behalf of a local agent. */
import { randomBytes } from 'node:crypto'

import { endHeartbeat, noteHeartbeat } from '../agent-hosts'
import { del, get, post } from '../call'
import { requireCompany } from '../people'

const KEY_LIFETIME = 3600_000

export const agent = [
  get('/agent/config', (context) => {
    requireCompany(context)
    const expiresAt = new Date(context.world.now().getTime() + KEY_LIFETIME)
    return {
      workspace_token: randomBytes(32).toString('base64url'),
      litellm_api_key: randomBytes(24).toString('base64url'),
      litellm_api_key_expires_at: expiresAt.toISOString(),
    }
  }),

  post('/agent/heartbeat', (context) =>
    noteHeartbeat(context.world, requireCompany(context), context.userId),
  ),

  del('/agent/heartbeat', (context) => endHeartbeat(context.world, requireCompany(context), context.userId)),
]
