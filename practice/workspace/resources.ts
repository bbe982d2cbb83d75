/** Every call that the practice workspace answers, one file per resource. */
import { agent } from './resources/agent'
import { identityProvider } from './resources/identity-provider'
import { keys } from './resources/keys'
import { logs } from './resources/logs'
import { me } from './resources/me'
import { notifications } from './resources/notifications'
import { orgs } from './resources/orgs'
import { passkeyCalls } from './resources/passkeys'
import { pii } from './resources/pii'
import { projects } from './resources/projects'
import { search } from './resources/search'
import { signIn } from './resources/sign-in'
import { signUp } from './resources/sign-up'
import { support } from './resources/support'
import { unread } from './resources/unread'
import { uploadCalls } from './resources/uploads'
import { usage } from './resources/usage'
import { users } from './resources/users'

export const resources = [
  ...agent,
  ...identityProvider,
  ...keys,
  ...logs,
  ...me,
  ...notifications,
  ...orgs,
  ...passkeyCalls,
  ...pii,
  ...projects,
  ...search,
  ...signIn,
  ...signUp,
  ...support,
  ...unread,
  ...uploadCalls,
  ...usage,
  ...users,
]
