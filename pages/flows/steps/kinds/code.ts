/*
 * Describes the step that runs a script of the user. The card and the check both read the script
 * through codeOf, so one stored in the older, deeper place counts as written. What later steps may
 * read comes from output_kind and output_schema.
 */
import { CodeXml } from 'lucide-react'
import { isRecord, type JsonRecord } from '@/core/json-record'
import { isBlank, outputObject, type StepKind } from '../step-kind'

const STARTER = 'function code(input) {\n  return { ...input };\n}\n'

/** Older steps keep their text one level deeper. */
const codeOf = ({ code, sourceCode }: JsonRecord): unknown =>
  isBlank(code) && isRecord(sourceCode) ? sourceCode.code : code

/** Whatever the script returns. */
export const FREE_OUTPUT = outputObject({
  result: {
    description:
      'Primary value when the script returns a primitive or a single-field object; otherwise the full returned object is the step output.',
  },
})

export const codeStep: StepKind = {
  type: 'CODE',
  name: 'Code',
  look: { icon: CodeXml, accent: 'bg-hue-orange/12 text-hue-orange', label: 'Code' },
  card: {
    kind: 'utilityNode',
    // A missing script is told first, whatever the output kind.
    subtitle(config) {
      if (isBlank(codeOf(config))) return 'Write code'
      return config.output_kind === 'structured' ? 'structured' : 'JS'
    },
  },
  offer: {
    id: 'code',
    description: 'Run JavaScript on upstream data with optional structured output',
    category: 'utility',
    isHighlight: true,
    // Starts with a script that hands its input on, so a new step passes the check at once.
    config: () => ({ code: STARTER, output_kind: 'text' }),
  },
  check: ({ config }) =>
    isBlank(codeOf(config)) ? ['Code is required — write a JavaScript function in the step settings'] : [],
  // The schema counts only with "structured". If it is missing there, FREE_OUTPUT steps in, as it
  // does for "text".
  outputSchema: ({ output_kind, output_schema }) =>
    (output_kind === 'structured' ? output_schema : undefined) ?? FREE_OUTPUT,
}
