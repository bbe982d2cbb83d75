/**
 * The records that lists are made of, as the pages count on them, whatever the service answers or tells: a record
 * without its key is none, and a member that is missing or of another kind has a stand-in.
 */
import { isFilledText, isRecord, recordsOf, withoutNulls } from './json-record'
import type {
  AgentThread,
  Canvas,
  DmConversation,
  Jam,
  McpServerConfig,
  NangoCatalogEntry,
  OrgGroup,
  OrgUser,
  Project,
  Schedule,
  Topic,
} from './records'

export function kindOf<Row extends object>(standIns: Partial<Row>, key = 'id') {
  const one = (value: unknown): Row | undefined => {
    if (!isRecord(value) || !isFilledText(value[key])) return undefined
    const changes = Object.entries(standIns).flatMap<[string, unknown]>(([name, standIn]) => {
      const sound = isSameKind(value[name], standIn) ? withoutNulls(value[name]) : standIn
      return sound === value[name] ? [] : [[name, sound]]
    })
    return (changes.length > 0 ? { ...value, ...Object.fromEntries(changes) } : value) as unknown as Row
  }
  return {
    one,
    /** The answer to a request for one. */
    answered: (answer: unknown): Row => {
      const row = one(answer)
      if (!row) throw new TypeError('The answer is no record.')
      return row
    },
    list: (answer: unknown): Row[] => recordsOf(answer as unknown[]).flatMap((value) => one(value) ?? []),
  }
}

/** An empty name is none, where there is a word for that. */
const isSameKind = (value: unknown, other: unknown): boolean =>
  typeof value === typeof other &&
  value !== null &&
  Array.isArray(value) === Array.isArray(other) &&
  (typeof value !== 'string' || value.trim() !== '' || other === '')

export const soundProject = kindOf<Project>({ name: 'Untitled project', is_personal: false })
export const soundThread = kindOf<AgentThread>({ title: '' })
export const soundTopic = kindOf<Topic>({ title: 'Untitled channel' })
export const soundDm = kindOf<DmConversation>({ display_name: '', participant_user_ids: [] })
export const soundJam = kindOf<Jam>({ participants: [] })
export const soundUser = kindOf<OrgUser>({ name: '', email: '', role: 'member', groups: [] })
export const soundGroup = kindOf<OrgGroup>({ name: 'Untitled group' })
export const soundCanvas = kindOf<Canvas>({ name: 'Untitled canvas' })
export const soundSchedule = kindOf<Schedule>({ name: '', enabled: false })
export const soundMcpServer = kindOf<McpServerConfig>({
  name: '',
  config: { transport: 'remote', url: '' },
  enabled: false,
  trusted: false,
})
export const soundCatalogEntry = kindOf<NangoCatalogEntry>(
  { provider: '', display_name: '', logo: '' },
  'unique_key',
)
