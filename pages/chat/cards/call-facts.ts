/** What a tool call was given, in a few short lines: enough to see what allowing it would change. */
import { cutText } from '@/core/cut-text'
import { hideSecret, printWithoutSecrets } from '@/core/hidden-secrets'
import { isRecord, parseJsonRecord } from '@/core/json-record'
import { parseRunToolArguments } from '../engine/steps/tool-arguments'

interface CallFact {
  name: string
  value: string
}

const MOST_FACTS = 5
const LONGEST_VALUE = 160

const writtenOut = (value: unknown): string => {
  if (typeof value === 'string') return value.trim()
  if (Array.isArray(value) && value.every((entry) => typeof entry !== 'object')) return value.join(', ')
  return printWithoutSecrets(value) ?? '…'
}

export function callFacts(argumentsText: string | null | undefined): {
  facts: CallFact[]
  moreCount: number
} {
  const call = parseRunToolArguments(argumentsText)
  const input = call ? call.input : parseJsonRecord(argumentsText)
  const facts = Object.entries(isRecord(input) ? input : {}).flatMap(([key, value]) => {
    const text = value === null || value === undefined ? '' : writtenOut(value)
    if (text === '') return []
    const name = key.replaceAll(/[_-]+/g, ' ').trim()
    // Cut first: the text may be endless.
    return { name, value: hideSecret(key, cutText(text, LONGEST_VALUE)) }
  })
  return { facts: facts.slice(0, MOST_FACTS), moreCount: Math.max(0, facts.length - MOST_FACTS) }
}
