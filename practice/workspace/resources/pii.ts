import { post, texts } from '../http/call'
import { requireCompany } from '../people/people'
import { worldPart } from '../world'

/** What stands behind the placeholders in stored messages, by workspace and placeholder. */
export const personalData = worldPart(() => new Map<string, string>())

export const pii = [
  /** The values behind the placeholders that the workspace's own messages carry. */
  post<{ pii: Record<string, string> }>('/pii/reveal', (context) => {
    const companyId = requireCompany(context)
    const known = personalData(context.world)
    const found = texts(context.body.tokens).map((token) => [token, known.get(`${companyId} ${token}`)])
    return { pii: Object.fromEntries(found.filter(([, value]) => value !== undefined)) }
  }),
]
