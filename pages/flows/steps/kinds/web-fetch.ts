/*
 * Describes the step that turns the page at a URL into markdown, with `url` as its one setting,
 * which the card shows and the check requires.
 */
import { FileText } from 'lucide-react'
import { textValue } from '@/core/json-record'
import { isBlank, outputObject, type StepKind } from '../step-kind'

export const webFetchStep: StepKind = {
  type: 'WEBFETCH',
  name: 'Web Fetch',
  look: { icon: FileText, accent: 'bg-hue-indigo/12 text-hue-indigo', label: 'Web Fetch' },
  card: { kind: 'utilityNode', subtitle: ({ url }) => textValue(url) ?? 'Enter a URL' },
  offer: {
    id: 'webfetch',
    description: 'Fetch a page as markdown via Exa',
    category: 'utility',
    config: () => ({ url: '' }),
  },
  // An address of nothing but spaces counts as missing, but the form of the URL isn't checked
  // here.
  check: ({ config }) => (isBlank(config.url) ? ['URL is required — enter a URL in the step settings'] : []),
  outputSchema: outputObject({
    url: { type: 'string', description: 'The URL that was fetched.' },
    title: { type: 'string', description: 'Page title when available.', isOptional: true },
    markdown: { type: 'string', description: 'Main page content as markdown.' },
  }),
}
