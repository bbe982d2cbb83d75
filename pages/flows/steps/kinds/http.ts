/*
 * Describes the step that sends a web request: its card, its starting config, its check and the
 * shape of the response that later steps can read.
 */
import { Globe } from 'lucide-react'
import { textValue } from '@/core/json-record'
import { isBlank, outputObject, type StepKind } from '../step-kind'

export const httpStep: StepKind = {
  type: 'HTTP',
  name: 'HTTP Request',
  look: { icon: Globe, accent: 'bg-hue-sky/12 text-hue-sky', label: 'HTTP' },
  card: {
    kind: 'utilityNode',
    hidesOutput: true,
    // Empty parts fall out, so "post" without a URL reads "POST" with no trailing space. A missing
    // method reads as GET.
    subtitle: ({ method, url }) =>
      [(textValue(method) ?? 'GET').toUpperCase(), textValue(url)].filter(Boolean).join(' '),
  },
  offer: {
    id: 'http',
    description: 'Call any URL with method, headers, and body',
    category: 'utility',
    config: () => ({ url: '', method: 'GET', headers: {}, body: '', timeout_seconds: 30 }),
  },
  // The URL is the one thing checked here; method, headers, body and timeout pass as they are.
  check: ({ config }) => (isBlank(config.url) ? ['URL is required — enter a URL in the step settings'] : []),
  outputSchema: outputObject({
    status_code: { type: 'integer', description: 'HTTP response status code.' },
    body: { description: 'Parsed JSON body, or raw string when not JSON.' },
    headers: { type: 'object', description: 'Response headers.', isOptional: true },
    response_time_ms: { type: 'integer', description: 'Round-trip time in milliseconds.', isOptional: true },
  }),
}
