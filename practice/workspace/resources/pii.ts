import { post, texts } from '../http/call'
import { personalData } from '../talks/personal-data'
import { requireCompany } from '../people/people'

export const pii = [
  /** The values behind the placeholders that the workspace's own messages carry. */
  post<{ pii: Record<string, string> }>('/pii/reveal', (context) => {
    const companyId = requireCompany(context)
    const known = personalData(context.world)
    const found = texts(context.body.tokens).map((token) => [token, known.get(`${companyId} ${token}`)])
    return { pii: Object.fromEntries(found.filter(([, value]) => value !== undefined)) }
  }),
]
