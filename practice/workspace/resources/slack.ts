/** The link between a workspace and its Slack workspace, and between people and their Slack users. */
import type { SlackLinkInfo } from '@/core/endpoints/slack'

import { del, get, post, publicGet, Refusal, Reply, text } from '../http/call'
import type { CallContext } from '../http/call'
import { accountOf, companyOf, requireAdmin, requireCompany } from '../people/people'
import { newId, stableId, worldPart } from '../world'

const CALLBACK = '/app/integrations/slack/callback'

/** The team's name by workspace, and the installations under way by their state. */
const teams = worldPart(() => new Map<string, string>())
/**
 * Maps each state to the company that began the installation. An entry lasts until the
 * installation is completed.
 */
const installs = worldPart(() => new Map<string, string>())

/** Slack users who wait for somebody to say “that's me”, by the token of their link. */
const links = worldPart(
  () =>
    new Map([['practice-link', { slack_user_name: 'yara.o', company_id: stableId('workspace northwind') }]]),
)

/**
 * Both link routes use this, so a token that has been used is refused in the same way as an
 * unknown one.
 */
function requireLink(context: CallContext) {
  const link = links(context.world).get(context.params.token ?? '')
  if (!link) throw new Refusal(404, 'This link has expired. Send the agent a new message in Slack.')
  return link
}

export const slack = [
  get<{ connected: boolean; team_name?: string | null }>('/slack/status', (context) => {
    // Being connected simply means having an entry in teams; there is no separate flag that could
    // disagree with it.
    const team_name = teams(context.world).get(requireCompany(context)) ?? null
    return { connected: team_name !== null, team_name }
  }),
  get<{ install_url: string }>('/slack/install', (context) => {
    requireAdmin(context)
    // The prefix travels within the state through the redirect and back, and it is part of the
    // key, so the state must be returned unaltered.
    const state = (context.query.get('client') === 'desktop' ? 'desktop.' : '') + newId()
    installs(context.world).set(state, context.companyId)
    return { install_url: `http://${context.headers.host}/api/slack/oauth/authorize?state=${state}` }
  }),
  /** Stands for Slack's own page, which sends people back at once. */
  publicGet('/slack/oauth/authorize', ({ world, query }) => {
    // URLSearchParams encodes the values, so the state survives the trip unchanged.
    const back = new URLSearchParams({ code: newId(), state: query.get('state') ?? '' })
    return new Reply(302, undefined, { Location: `${world.pagesUrl}${CALLBACK}?${back}` })
  }),
  post('/slack/oauth/complete', (context) => {
    const state = text(context.body.state)
    const companyId = installs(context.world).get(state)
    // The state must have been issued to the caller's own company, so one workspace cannot finish
    // an installation begun by another.
    if (!companyId || companyId !== context.companyId || !text(context.body.code))
      throw new Refusal(400, 'This installation has expired. Start it again.')
    // Makes the state good for one completion; sending it again gets the refusal above.
    installs(context.world).delete(state)
    const team_name = companyOf(context.world, companyId).name
    teams(context.world).set(companyId, team_name)
    return { connected: true, team_name }
  }),
  del('/slack', (context) => {
    requireAdmin(context)
    // Installations under way are not touched, only the established link.
    teams(context.world).delete(context.companyId)
  }),

  get<SlackLinkInfo>('/slack/link/:token', (context) => {
    const { slack_user_name, company_id } = requireLink(context)
    const { name } = companyOf(context.world, company_id)
    const user_email = accountOf(context.world, context.userId).email
    return { slack_user_name, slack_team_name: name, user_email, company_name: name }
  }),
  post('/slack/link/:token', (context) => {
    requireLink(context)
    // Confirming uses the link up, so a second visit ends in requireLink's 404.
    links(context.world).delete(context.params.token ?? '')
  }),
]
