/** What the desktop host asks for on behalf of a local agent. */
import { issueCredential } from '../agents/agent-credentials'
import { endHeartbeat, noteHeartbeat } from '../agents/agent-hosts'
import { del, get, post } from '../http/call'
import { callAgain } from '../agents/local-turns'
import { requireCompany } from '../people/people'

export const agent = [
  get('/agent/config', (context) => {
    const companyId = requireCompany(context)
    // The two credentials are not interchangeable: the calls on sessions and turns require
    // 'workspace', the model gateway requires 'model'. Only the model's key is sent with its
    // expiry.
    const modelKey = issueCredential(context, companyId, 'model')
    return {
      workspace_token: issueCredential(context, companyId, 'workspace').secret,
      litellm_api_key: modelKey.secret,
      litellm_api_key_expires_at: modelKey.expiresAt,
    }
  }),

  post('/agent/heartbeat', (context) => {
    const { world, userId } = context
    const companyId = requireCompany(context)
    // The heartbeat is noted first, so that the host already counts as present when `callAgain`
    // runs for the same company and person.
    noteHeartbeat(world, companyId, userId)
    callAgain(world, companyId, userId)
  }),

  del('/agent/heartbeat', (context) => endHeartbeat(context.world, requireCompany(context), context.userId)),
]
