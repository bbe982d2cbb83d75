/** What the search is narrowed to. */
import type { SearchOptions } from '@/core/endpoints/search'

export type ResultKind = 'topics' | 'agents' | 'messages' | 'people'

export interface SearchFilters {
  result: 'all' | ResultKind
  fromMe: boolean
  last7Days: boolean
  projectId: string | null
  projectName: string | null
}

export const NO_FILTERS: SearchFilters = {
  result: 'all',
  fromMe: false,
  last7Days: false,
  projectId: null,
  projectName: null,
}

/** Two filters with one text are the same. */
export const filtersText = ({ result, fromMe, last7Days, projectId, projectName }: SearchFilters): string =>
  JSON.stringify({ result, fromMe, last7Days, projectId, projectName })

export const isFiltered = (filters: SearchFilters): boolean =>
  filtersText(filters) !== filtersText(NO_FILTERS)

const OF_RESULT: Readonly<Record<SearchFilters['result'], SearchOptions>> = {
  all: {},
  topics: { types: ['thread'], threadType: 'topic' },
  agents: { types: ['thread'], threadType: 'agent' },
  messages: { types: ['message'] },
  people: { types: ['user'] },
}

/** What the service is asked for. Only messages have a sender, so "from me" finds nothing else. */
export function searchOptions(
  { result, fromMe, last7Days, projectId }: SearchFilters,
  currentUserId: string | null,
  now: Date,
): SearchOptions {
  const options = { ...OF_RESULT[result] }
  if (fromMe && currentUserId) Object.assign(options, { types: ['message'], senderUserId: currentUserId })
  if (last7Days) {
    const since = new Date(now)
    since.setDate(since.getDate() - 7)
    options.since = since.toISOString()
  }
  if (projectId) {
    options.projectId = projectId
    // People belong to no project.
    options.types ??= ['thread', 'message']
  }
  return options
}
