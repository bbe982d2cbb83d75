/**
 * A small local agent for the practice workspace. The desktop host starts it, tells it what to do in lines on
 * standard input, and ends it. It ends by itself when its host has gone.
 */
import { createInterface } from 'node:readline'

import { createCheckpoints } from './checkpoints'
import { Credential } from './credential'
import { faults } from './faults'
import { gitStatus } from './git-status'
import type { GitStatusQuestion } from './git-status'
import { createHands } from './hands'
import { connectService } from './service'
import { createSessions } from './sessions'

/**
 * A line without a `type` wakes the session that it names.
 */
type HostMessage =
  | { type?: undefined; session_id: string }
  | { type: 'stop'; session_id: string }
  | { type: 'set_workspace_token'; token: string }
  | { type: 'set_llm_key'; key: string }
  | ({ type: 'git_status' } & GitStatusQuestion)

/**
 * Events are single lines of JSON on standard output. At log level `info`, plain log lines go to
 * the same stream.
 */
const say = (event: object) => console.log(JSON.stringify(event))

async function start({
  WORKSPACE_TOKEN = '',
  WORKSPACE_ROOT = '',
  WORKSPACE_RPC_ADDR = '',
  SECURE,
  LITELLM_API_KEY = '',
  OPENAI_BASE_URL = '',
  AGENT_LOG_LEVEL,
}: NodeJS.ProcessEnv) {
  const log = (line: string) => {
    if (AGENT_LOG_LEVEL === 'info') console.log(line)
  }
  // Each credential has its own event and its own message for renewal. A call refused with 401
  // sends the event, then waits until `receive` hands the new value to `renew`.
  const workspaceToken = new Credential(WORKSPACE_TOKEN, () => say({ type: 'workspace_token_expired' }))
  const modelKey = new Credential(LITELLM_API_KEY, () => say({ type: 'llm_key_expired' }))
  // Only the exact word `false` gives http; when SECURE is not set, the address begins with https.
  const address = `${SECURE === 'false' ? 'http' : 'https'}://${WORKSPACE_RPC_ADDR}/api`
  const workspace = connectService(address, workspaceToken)
  const model = connectService(OPENAI_BASE_URL, modelKey)
  const checkpoints = createCheckpoints(WORKSPACE_ROOT)
  const sessions = createSessions({
    workspace,
    model,
    workspaceRoot: WORKSPACE_ROOT,
    checkpoints,
    hands: createHands(process.env),
    log,
  })

  // Lines are not handled in a queue: a slow `git_status` does not hold back the `stop` or the new
  // token that comes after it.
  async function receive(line: string) {
    const message: HostMessage = JSON.parse(line)
    switch (message.type) {
      case 'set_workspace_token':
        workspaceToken.renew(message.token)
        break
      case 'set_llm_key':
        modelKey.renew(message.key)
        break
      case 'stop':
        await sessions.stop(message.session_id)
        break
      case 'git_status': {
        const { request_id } = message
        say({ type: 'git_status_result', request_id, ...(await gitStatus(WORKSPACE_ROOT, message)) })
        break
      }
      default:
        sessions.wake(message.session_id)
    }
  }

  // Reading must begin before the first call to the workspace. If that call is refused, it waits
  // for `set_workspace_token`, which can arrive only through this reader.
  createInterface(process.stdin)
    .on('line', (line) => {
      // A line that can't be parsed, or a stop that fails, is told on standard error, and the
      // agent goes on.
      receive(line).catch((failure: Error) => console.error(`error: ${failure.message}`))
    })
    .on('close', () => process.exit(0))

  const waiting = await workspace<string[]>('GET', '/agent/sessions')
  log(`ready; ${waiting.length} session(s) wait`)
  // Sessions that were waiting before this start are taken up again without a message from the
  // host.
  for (const sessionId of waiting) sessions.wake(sessionId)
}

const fault = faults[process.env.ORVEL_PRACTICE_FAULT ?? '']
if (fault) fault()
else
  start(process.env).catch((failure: Error) => {
    console.error(`error: this agent needs a practice workspace: ${failure.message}`)
    process.exit(1)
  })
