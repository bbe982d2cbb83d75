/** Reads what people want of a flow: one thing after the other, and whom to tell. */
import { replaceMentions } from '@/core/markup/mentions'

/** Somebody, or a channel, that can be told something. */
export interface Receiver {
  kind: 'person' | 'channel'
  id: string
  /** Without a sign before it. */
  name: string
}

type Deed = 'tell' | 'wait' | 'search' | 'read' | 'think'

export interface Wish {
  deed: Deed
  /** All of it, with names in place of mentions. */
  words: string
  /** The same as a heading. */
  name: string
  receivers: Receiver[]
  /** What people are to be told word for word, where somebody has said so. */
  says?: string
}

/** Stands for a name or a quotation while the words around it are read: one letter that nobody types. */
const MARK = '[\uE000-\uF8FF]'
const FIRST_MARK = 0xe000
const MOST_MARKS = 0x1900

const DEEDS: readonly (readonly [Deed, RegExp])[] = [
  [
    'tell',
    new RegExp(
      String.raw`\b(?:tell|post|send|share|announce|notify|inform|remind|ping|say|(?:let|ask|message|write)(?: to)?(?= ${MARK}))\b`,
      'i',
    ),
  ],
  ['wait', /\b(?:wait|delay|pause)\b/i],
  ['search', /\bsearch\b/i],
  ['read', /\b(?:read|get|fetch|load)\b/i],
  ['think', /\b(?:sum|summari[sz]e|write|draft|decide|explain|compare|check|translate|list|ask)\b/i],
]

/** Before a name that stands there without a sign: "in support" is a place, "support tickets" are none. */
const LEADS_TO_A_NAME =
  /(?:,|\b(?:to|in|into|on|tell|send|notify|inform|remind|ping|message|ask|let|and))\s+(?:the\s+)?(?:channel\s+)?$/i

const startOf = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1)

const MOST_LETTERS = 40
const asHeading = (words: string): string =>
  startOf(words.length > MOST_LETTERS ? `${words.slice(0, MOST_LETTERS).replace(/\s+\S*$/, '')}…` : words)

/** Names under which nobody else is known; people go by their first names too. */
function knownNames(receivers: readonly Receiver[]): Map<string, Receiver | null> {
  const known = new Map<string, Receiver | null>()
  for (const receiver of receivers) {
    const sign = receiver.kind === 'channel' ? '#' : '@'
    for (const name of new Set([receiver.name, ...(sign === '@' ? [receiver.name.split(' ')[0]!] : [])])) {
      const key = sign + name.toLowerCase()
      known.set(key, known.has(key) ? null : receiver)
    }
  }
  return known
}

/** As people speak of them. */
const signed = ({ kind, name }: Receiver): string => (kind === 'channel' ? `#${name}` : name.split(' ')[0]!)

class MarkedText {
  private readonly marks: { text: string; receiver?: Receiver; quoted?: string }[] = []
  readonly text: string

  constructor(written: string, receivers: readonly Receiver[]) {
    const mark = (text: string, found: { receiver?: Receiver; quoted?: string }): string => {
      if (this.marks.length === MOST_MARKS) return text
      return String.fromCharCode(FIRST_MARK + this.marks.push({ text, ...found }) - 1)
    }
    const receive = (receiver: Receiver, text = signed(receiver)) => mark(text, { receiver })
    const quoted = written
      .replaceAll(new RegExp(MARK, 'g'), '')
      .replaceAll(/["“„]([^"“”„]+)["”“]/g, (text, quoted: string) => mark(text, { quoted }))
    const mentioned = replaceMentions(quoted, (token) => {
      const kind = token.type === 'user' ? 'person' : token.type
      const receiver = receivers.find((one) => one.kind === kind && 'id' in token && one.id === token.id)
      if (receiver) return receive(receiver)
      return 'path' in token ? token.path : startOf(token.type.replace('_', ' '))
    })
    const known = knownNames(receivers)
    const names = [...new Set([...known.keys()].map((key) => key.slice(1)))]
      .toSorted((one, other) => other.length - one.length)
      .map((name) => name.replaceAll(/[^\p{L}\p{N} ]/gu, String.raw`\$&`))
    const name = new RegExp(
      String.raw`(?<![\p{L}\p{N}#@-])([#@]?)(${names.join('|')})(?![\p{L}\p{N}-])`,
      'giu',
    )
    this.text = mentioned.replaceAll(name, (text, sign: string, name: string, at: number) => {
      if (!sign && !LEADS_TO_A_NAME.test(mentioned.slice(0, at))) return text
      const signs = sign ? [sign] : ['#', '@']
      const receiver = signs.map((one) => known.get(one + name.toLowerCase())).find(Boolean)
      return receiver ? receive(receiver, sign ? undefined : text) : text
    })
  }

  private found = (text: string) =>
    Array.from(
      text.matchAll(new RegExp(MARK, 'g')),
      ([letter]) => this.marks[letter.charCodeAt(0) - FIRST_MARK]!,
    )

  receivers = (text: string): Receiver[] => this.found(text).flatMap(({ receiver }) => receiver ?? [])
  quoted = (text: string): string | undefined => this.found(text).find(({ quoted }) => quoted)?.quoted
  plain = (text: string): string =>
    text.replaceAll(new RegExp(MARK, 'g'), (letter) => this.marks[letter.charCodeAt(0) - FIRST_MARK]!.text)
  /** What was quoted is too long for it. */
  heading = (text: string): string =>
    asHeading(
      this.plain(
        text.replaceAll(new RegExp(`${MARK} ?`, 'g'), (found) =>
          this.quoted(found) === undefined ? found : '',
        ),
      ).trim(),
    )
}

/** "tell … that the shop is open", "remind … to count the jackets", "post in …: we are back", "say hello to …". */
const WORD_FOR_WORD = [
  new RegExp(String.raw`(?::|\bthat|\bsaying|${MARK} to|\bask ${MARK})\s+(.+)$`, 'i'),
  new RegExp(String.raw`^say\s+(.+?)\s+(?:to|in) ${MARK}`, 'i'),
]

const SENT = new RegExp(`\\bto ${MARK}`, 'i')

const telling = (receivers: Receiver[]): Wish => {
  const words = `tell ${receivers.map(signed).join(' ')}`
  return { deed: 'tell', words, name: asHeading(words), receivers }
}

export function readWishes(written: string, receivers: readonly Receiver[]): Wish[] {
  const marked = new MarkedText(written, receivers)
  const wishes: Wish[] = []
  for (const part of marked.text.split(/[,.;!?]+(?:\s+|$)|\n+|\s+(?:and|then)\s+/i)) {
    const [first] = DEEDS.flatMap(([deed, words]) => {
      const at = part.search(words)
      return at < 0 ? [] : [{ deed, at }]
    }).toSorted((one, other) => one.at - other.at)
    const last = wishes.at(-1)
    const to = marked.receivers(part)
    if (first) {
      const asked = part.slice(first.at).trim()
      const words = marked.plain(asked)
      const says = marked.quoted(asked) ?? WORD_FOR_WORD.map((words) => words.exec(asked)?.[1]).find(Boolean)
      wishes.push({
        deed: first.deed,
        words,
        name: marked.heading(asked),
        receivers: to,
        ...(says && first.deed === 'tell' && { says: startOf(marked.plain(says)) }),
      })
      // "Write a greeting to #support"
      if (first.deed === 'think' && SENT.test(asked)) wishes.push(telling(to))
      // "Tell Mina and #support"
    } else if (last?.deed === 'tell' && to.length > 0) wishes.push({ ...last, ...telling(to) })
  }
  return wishes
}
