/*
 * Connects Slack and links single users to it. An install starts at the address from
 * `getInstallUrl` and ends when `completeInstall` posts the code and state. A link is keyed by its
 * token: `getLink` reads the names involved, and `confirmLink` posts to the same path.
 */
import { at, clientMarker, del, free, get, post } from './operation'

interface SlackStatus {
  connected: boolean
  team_name?: string | null
}

export interface SlackLinkInfo {
  slack_user_name: string
  slack_team_name: string
  user_email: string
  company_name: string
}

export const slackApi = {
  getInstallUrl: async () => {
    // Some services answer the bare address.
    const answer = await get<{ install_url: string } | string>(at`/slack/install`, clientMarker())
    return typeof answer === 'string' ? answer : answer.install_url
  },
  getStatus: () => get<SlackStatus>(at`/slack/status`),
  disconnect: () => del(at`/slack`),
  completeInstall: (code: string, state: string) => post(at`/slack/oauth/complete`, { code, state }),
  getLink: (token: string) => get<SlackLinkInfo>(at`/slack/link/${free(token)}`),
  confirmLink: (token: string) => post(at`/slack/link/${free(token)}`),
}
