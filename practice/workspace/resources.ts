/** Every call that the practice workspace answers, one file per resource. */
import { agent } from './resources/agent'
import { agentTurns } from './resources/agent-turns'
import { canvasShares } from './resources/canvas-shares'
import { canvasCalls } from './resources/canvases'
import { connectService } from './resources/connect-service'
import { discussions } from './resources/discussions'
import { dms } from './resources/dms'
import { flows } from './resources/flows'
import { gitProviders } from './resources/git-providers'
import { identityProvider } from './resources/identity-provider'
import { integrations } from './resources/integrations'
import { jams } from './resources/jams'
import { keys } from './resources/keys'
import { logs } from './resources/logs'
import { mcpServers } from './resources/mcp-servers'
import { me } from './resources/me'
import { memory } from './resources/memory'
import { messages } from './resources/messages'
import { nango } from './resources/nango'
import { notifications } from './resources/notifications'
import { oauth } from './resources/oauth'
import { orgs } from './resources/orgs'
import { passkeyCalls } from './resources/passkeys'
import { pii } from './resources/pii'
import { projectFiles } from './resources/project-files'
import { projectGit } from './resources/project-git'
import { projectTools } from './resources/project-tools'
import { projects } from './resources/projects'
import { scheduleCalls } from './resources/schedules'
import { search } from './resources/search'
import { signIn } from './resources/sign-in'
import { signUp } from './resources/sign-up'
import { workspaceSkills } from './resources/skills'
import { slack } from './resources/slack'
import { support } from './resources/support'
import { taskCalls } from './resources/tasks'
import { threads } from './resources/threads'
import { toolCalls } from './resources/tool-calls'
import { topicWebhooks } from './resources/topic-webhooks'
import { topics } from './resources/topics'
import { unread } from './resources/unread'
import { uploadCalls } from './resources/uploads'
import { usage } from './resources/usage'
import { users } from './resources/users'

/**
 * Every resource exports a list of calls, and spreading them gives one flat array in the order
 * written here. Importing a list is not enough: its calls join the array only through a spread
 * below. No prefix is added at this point, since each call already carries its full path. That is
 * why lists may share a beginning: `canvasShares` holds '/canvases/:id/shares' while `canvasCalls`
 * holds '/canvases/:id', and `discussions` has a path under '/threads'. To add a resource, import
 * its list and spread it here; the spread needs an iterable, so export an array.
 */
export const resources = [
  ...agent,
  ...agentTurns,
  ...canvasShares,
  ...canvasCalls,
  ...connectService,
  ...discussions,
  ...dms,
  ...flows,
  ...gitProviders,
  ...identityProvider,
  ...integrations,
  ...jams,
  ...keys,
  ...logs,
  ...mcpServers,
  ...me,
  ...memory,
  ...messages,
  ...nango,
  ...notifications,
  ...oauth,
  ...orgs,
  ...passkeyCalls,
  ...pii,
  ...projectFiles,
  ...projectGit,
  ...projectTools,
  ...projects,
  ...scheduleCalls,
  ...search,
  ...signIn,
  ...signUp,
  ...workspaceSkills,
  ...slack,
  ...support,
  ...taskCalls,
  ...threads,
  ...toolCalls,
  ...topicWebhooks,
  ...topics,
  ...unread,
  ...uploadCalls,
  ...usage,
  ...users,
]
