/*
 * Describes the step that searches the web and hands on a ranked list of hits. The card and the
 * check both read `query`, and later steps find the hits under `results`.
 */
import { Search } from 'lucide-react'
import { textValue } from '@/core/json-record'
import { isBlank, outputObject, type StepKind } from '../step-kind'

export const webSearchStep: StepKind = {
  type: 'WEBSEARCH',
  name: 'Web Search',
  look: { icon: Search, accent: 'bg-hue-violet/12 text-hue-violet', label: 'Web Search' },
  card: { kind: 'utilityNode', subtitle: ({ query }) => textValue(query) ?? 'Enter a query' },
  offer: {
    id: 'websearch',
    description: 'Search the web with Exa (title, URL, snippet)',
    category: 'utility',
    config: () => ({ query: '', num_results: 10, category: 'general' }),
  },
  // Only the query is checked; `num_results` and `category` pass whatever they hold. A query of
  // mere spaces is reported like a missing one.
  check: ({ config }) =>
    isBlank(config.query) ? ['Search query is required — enter a query in the step settings'] : [],
  outputSchema: outputObject({
    results: {
      type: 'array',
      description: 'Ranked search hits from Exa.',
      items: outputObject({
        title: { type: 'string', description: 'Result title.' },
        url: { type: 'string', description: 'Result URL.' },
        snippet: { type: 'string', description: 'Short text snippet from the page.', isOptional: true },
      }),
    },
  }),
}
