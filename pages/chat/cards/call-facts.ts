/** What a tool call was given, in a few short lines: enough to see what allowing it would change. */
import { cutText } from '@/core/cut-text'
import { isRecord, parseJsonRecord } from '@/core/json-record'
import { parseRunToolArguments } from '../engine/steps/tool-arguments'

interface CallFact {
  name: string
  value: string
}

const MOST_FACTS = 5
const LONGEST_VALUE = 160

/** What such a name holds is for no screen. */
const SECRET_NAME = /secret|token|passw|api_?-?key|credential|authorization|private_?-?key/i

/** The same within a text: a header, an address, a record written as text. */
const SECRET_IN_TEXT =
  /((?:secret|token|passw|api[_-]?key|credential|authorization|private[_-]?key)\w*["'\\]*\s*[:=]\s*["'\\]*(?:(?:bearer|basic|token)\s+)?|\bbearer\s+(?=\S{12}))[^\s"'\\&,;}]+/gi

const writtenOut = (value: unknown): string => {
  if (typeof value === 'string') return value.trim()
  if (Array.isArray(value) && value.every((entry) => typeof entry !== 'object')) return value.join(', ')
  try {
    return JSON.stringify(value, (key, member: unknown) => (SECRET_NAME.test(key) ? '••••' : member))
  } catch {
    // Nested deeper than can be written out, let alone read.
    return '…'
  }
}

/** Cut first: the text may be endless. */
const shown = (text: string): string => cutText(text, LONGEST_VALUE).replaceAll(SECRET_IN_TEXT, '$1••••')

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
    return { name, value: SECRET_NAME.test(key) ? '••••' : shown(text) }
  })
  return { facts: facts.slice(0, MOST_FACTS), moreCount: Math.max(0, facts.length - MOST_FACTS) }
}
