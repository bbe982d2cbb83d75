/*
 * Exercises the way of a mention from raw message text to tokens, and from there to labels,
 * markdown links and plain text, then back from a link's address to its target. One set of lookups
 * serves the tables that need names, so a changed entry there shows up in several expectations.
 * Other cases cover bare file references, escaping in link names, tokens that break off at the end
 * of a reply, and the time that a long text takes to read.
 */
import { describe, expect, it } from 'vitest'

import {
  fileLinksToMentions,
  filePathFromHref,
  isAppLinkHref,
  markdownLink,
  transformExternalHref,
} from './links'
import { mentionLabel, type MentionLookups } from './mention-labels'
import { mentionTokensToMarkdown, parseMentionHref } from './mention-links'
import {
  CHANNEL_TRIGGER_PATTERN,
  connectionMentionToken,
  cutPartialMention,
  tokenizeMentions,
} from './mentions'
import type { MentionToken } from './mentions'
import { markupToPlainText } from './plain-text'
import { keepsPace } from './testing'

/**
 * The entries differ on purpose: Mina is found by "z1" as well as by "u1" and her name is trimmed,
 * an empty name gives way to the email, and a blank connection label to a name made from the
 * provider, "Google Mail".
 */
const lookups: MentionLookups = {
  users: [
    { id: 'u1', zitadel_user_id: 'z1', email: 'mina@x.example', name: ' Mina ' },
    { id: 'u2', email: 'jo@x.example', name: '' },
  ],
  groups: [{ id: 'g1', name: 'Shop team' }],
  schedules: [{ id: 's1', name: 'Morning' }],
  connections: [
    { connection_id: 'c1', provider: 'slack', label: 'Support' },
    { connection_id: 'c2', provider: 'google-mail', label: ' ' },
  ],
  channels: [{ id: 'ch1', title: 'launch' }],
}

/**
 * Drops the plain pieces, so a text without mentions gives an empty list.
 */
const mentions = (text: string): MentionToken[] =>
  tokenizeMentions(text).flatMap((segment) => (segment.kind === 'mention' ? [segment.token] : []))

/** Token, label, markdown link. */
it.each([
  ['<<orvel>>', '@orvel', '[@orvel](mention:orvel)'],
  ['<<build_artifact>>', '@canvas', '[@canvas](mention:build_canvas)'],
  ['<<here>>', '@here', '[@here](mention:here)'],
  ['<<user:z1>>', '@Mina', '[@Mina](mention:user:z1)'],
  ['<<user:u2>>', '@jo@x.example', '[@jo@x.example](mention:user:u2)'],
  ['<<user:12345678>>', '@12345678', '[@12345678](mention:user:12345678)'],
  ['<<user:123456789>>', '@12345678…', '[@12345678…](mention:user:123456789)'],
  ['<<group:g1>>', '@Shop team', '[@Shop team](mention:group:g1)'],
  ['<<group:gone>>', '@group', '[@group](mention:group:gone)'],
  ['<<file:/docs/a b.md>>', '@a b.md', '[@docs/a b.md](file:%2Fdocs%2Fa%20b.md)'],
  ['<<file:docs/old/>>', '@old/', '[@docs/old/](file:docs%2Fold%2F)'],
  ['<<file:a\u202Egpj.exe>>', '@agpj.exe', '[@agpj.exe](file:a%E2%80%AEgpj.exe)'],
  [
    '<<file:a.jpg\u00A0\u2003\u00A0.exe>>',
    '@a.jpg .exe',
    '[@a.jpg .exe](file:a.jpg%C2%A0%E2%80%83%C2%A0.exe)',
  ],
  ['<<skill:writing/mail>>', '/mail', '[/mail](mention:skill:writing%2Fmail)'],
  ['<<schedule:s1>>', 'Morning', '[Morning](mention:schedule:s1)'],
  ['<<flow:f1>>', 'flow:f1', '[flow:f1](mention:flow:f1)'],
  ['<<artifact:v1>>', 'canvas', '[canvas](mention:canvas:v1)'],
  ['<<connection:slack:c1>>', 'Support', '[Support](mention:connection:slack%3Ac1)'],
  ['<<connection:c2>>', 'Google Mail', '[Google Mail](mention:connection:c2)'],
  ['<<connection:hub_spot:gone>>', 'Hub Spot', '[Hub Spot](mention:connection:hub_spot%3Agone)'],
  ['<<connection:gone:>>', 'Integration', '[Integration](mention:connection:gone%3A)'],
  ['<<browser_tab:t1>>', 'Browser tab', '[Browser tab](mention:browser_tab:t1)'],
  ['<<chrome_tab:7>>', 'Chrome tab', '[Chrome tab](mention:chrome_tab:7)'],
  ['<<channel:ch1>>', '#launch', '[#launch](mention:channel:ch1)'],
  ['<<page:members>>', 'Members', '[Members](mention:page:members)'],
  ['<<page:constructor>>', 'constructor', 'constructor'],
  ['<<thread:t1>>', 'thread', '[thread](mention:thread:t1)'],
])('%s reads %s', (text, label, markdown) => {
  // Comparing with a list of one also proves that the text was read as exactly one mention.
  expect(mentions(text).map((token) => mentionLabel(token, lookups))).toEqual([label])
  expect(mentionTokensToMarkdown(text, lookups)).toBe(markdown)
})

describe('tokens', () => {
  it('stand between pieces of text that together give the whole', () => {
    // Just the first token counts, once its brackets are decoded. In "a>b" the first ">" has no
    // second one behind it, "user::x" begins its id with a colon, and the artifact tag carries
    // attributes, so these three stay in the closing piece of text.
    const text = 'Ask &lt;&lt;user:u1&gt;&gt; or <<user:a>b>> or <<user::x>>, not <<artifact:a title="A">>'
    const segments = tokenizeMentions(text)
    expect(segments.map((segment) => segment.kind)).toEqual(['text', 'mention', 'text'])
    // Tokens give back their raw form, so the joined pieces equal the decoded text, not the typed
    // one.
    expect(segments.map((one) => (one.kind === 'text' ? one.text : one.token.raw)).join('')).toBe(
      'Ask <<user:u1>> or <<user:a>b>> or <<user::x>>, not <<artifact:a title="A">>',
    )
  })

  it('are read from a long hostile message in no time', () => {
    // The ">" followed by a blank closes none of the repeated heads, which leaves <<orvel>> as the
    // single mention. The reader has to look that bracket up once for all 50,000 heads; a search
    // from every head would make the time grow with the square of the length.
    const read = (text: string) => expect(mentions(`${text}> <<orvel>>`)).toHaveLength(1)
    expect(keepsPace(read, '<<user:a'.repeat(50_000))).toBe(true)
  })

  it('name a connection with or without its service', () => {
    // Both parts are trimmed, and a provider of blanks is left out together with its colon.
    expect([connectionMentionToken(' slack ', ' c1 '), connectionMentionToken(' ', 'c1')]).toEqual([
      '<<connection:slack:c1>>',
      '<<connection:c1>>',
    ])
  })
})

it.each([
  ['mention:chrome', { type: 'chrome' }],
  ['mention:all', { type: 'broadcast', scope: 'all' }],
  ['mention:user:a%3Ab', { type: 'user', id: 'a:b' }],
  ['mention:user:100%', { type: 'user', id: '100%' }],
  ['mention:skill:writing%2Fmail', { type: 'skill', slug: 'writing/mail' }],
  ['mention:connection:slack%3Ac1', { type: 'connection', provider: 'slack', id: 'c1' }],
  ['mention:browser_tab:t1%3A%257B', { type: 'browser_tab', encoded: 't1:%7B' }],
])('finds the mention in the address %s', (href, target) => {
  // The value is decoded once: "%257B" becomes "%7B" and stays so, since a browser tab's value is
  // itself encoded. A lone "%" that begins no escape is kept, as in "100%".
  expect(parseMentionHref(href)).toEqual(target)
})

it.each([
  'mention:',
  'mention:user',
  'mention::x',
  'mention:user:',
  'mention:artifact:x',
  'mention:build_artifact',
  'user:x',
])('finds no mention in the address %s', (href) => {
  // "artifact" and "build_artifact" are known in tokens only, where they are renamed to canvas
  // types before a link is written, so an address that holds them leads nowhere.
  expect(parseMentionHref(href)).toBeNull()
})

describe('links', () => {
  it.each([
    ['See file:src/a.ts, please', 'See <<file:src/a.ts>>, please'],
    ['It is in file:docs/plan.md.', 'It is in <<file:docs/plan.md>>.'],
    ['[a](file:src/a.ts) <<file:b>>', '[a](file:src/a.ts) <<file:b>>'],
    ['"file:a.ts"', '"<<file:a.ts>>"'],
    ['Makefile:12 and profile:read', 'Makefile:12 and profile:read'],
    ['```json\n"a": "file:../a"\n``` and `file:b`', '```json\n"a": "file:../a"\n``` and `file:b`'],
    [
      '<<artifact:a title="A">>file:a<</artifact>> file:b',
      '<<artifact:a title="A">>file:a<</artifact>> <<file:b>>',
    ],
  ])('turns bare file references into tokens: %s', (text, expected) => {
    // The full stop or comma that ends a sentence stays outside the token. Code, existing links
    // and tokens, and the inside of an artifact block remain as typed, and "file:" within a longer
    // word such as "profile:read" is no reference.
    expect(fileLinksToMentions(text)).toBe(expected)
  })

  it('leads to a file whose name holds parentheses', () => {
    const markdown = mentionTokensToMarkdown('<<file:notes (a).txt>>')
    // The parentheses are encoded because markdown closes the address with one; filePathFromHref
    // has to undo that to reach the same file.
    expect(markdown).toBe('[@notes (a).txt](file:notes%20%28a%29.txt)')
    expect(filePathFromHref('file:notes%20%28a%29.txt')).toBe('notes (a).txt')
  })

  // A name must not close its own link. Without the added backslashes the first one would end the
  // label early and bring in an address of its own, and a name ending in a backslash would escape
  // the closing bracket. The blank and trim() are there because a raw template can't end in a
  // single backslash.
  it.each([
    ['](https://elsewhere.example) [', String.raw`\](https://elsewhere.example) \[`],
    [String.raw`\](https://elsewhere.example) [`, String.raw`\\\](https://elsewhere.example) \[`],
    [String.raw`Ann\ `.trim(), String.raw`Ann\\`],
  ])('lead where they say, also under the name %s', (name, text) => {
    expect(markdownLink(name, 'mention:user:', 'u1')).toBe(`[${text}](mention:user:u1)`)
  })

  it('reads the path of a file link', () => {
    // Leading slashes go, and a path with broken escapes is returned undecoded instead of
    // throwing. An empty path and another scheme both give null.
    const hrefs = ['file:///docs/My%20Plan.md', 'file:100%.txt', 'file:%E0%A4%A', 'file:', 'mention:a']
    expect(hrefs.map(filePathFromHref)).toEqual(['docs/My Plan.md', '100%.txt', '%E0%A4%A', null, null])
  })

  it('leaves only foreign addresses to the check of the renderer', () => {
    // This check refuses whatever it is asked about, so an address that comes back unchanged was
    // let through without it: the placeholder link and the PNG image, but not the HTML data.
    const refuse = () => ''
    const hrefs = ['pii:email::1', 'data:image/png;base64,x', 'data:text/html,x', 'javascript:x', '']
    expect(hrefs.map((href) => transformExternalHref(href, refuse))).toEqual([hrefs[0], hrefs[1], '', '', ''])
    expect(isAppLinkHref('')).toBe(false)
  })

  it('survives a reply that ends in half a character', () => {
    // encodeURIComponent throws on half a surrogate pair, so the half has to become U+FFFD first,
    // which encodes as "%EF%BF%BD".
    expect(mentionTokensToMarkdown('<<file:\uD83D>>')).toContain('(file:%EF%BF%BD)')
  })
})

describe('plain text', () => {
  it.each([
    ['1 &lt; 2', '1 &lt; 2'],
    ['Ask <<user:u1>> in <<channel:ch1>>', 'Ask @Mina in #launch'],
    ['Read <<artifact:a title="The plan">>…<</artifact>> now', 'Read [The plan] now'],
    ['Wait… <<user:u', 'Wait'],
    ['<<user:u', ''],
    ['cout << x;\nreturn <<user:u1>>', 'cout << x;\nreturn @Mina'],
    ['cat <<EOF\nhello\nEOF', 'cat <<EOF\nhello\nEOF'],
    ['Each flag is 1<<n', 'Each flag is 1<<n'],
    ['Write `<<user:u1>>` for <<user:u1>>', 'Write `<<user:u1>>` for @Mina'],
  ])('%s', (text, plain) => {
    // A trailing "<<user:u" is cut with the "…" before it, while "1<<n" survives because no token
    // name begins with "n". "<<EOF" survives because the lines after it fit no beginning of a
    // token.
    expect(markupToPlainText(text, lookups)).toBe(plain)
  })
})

it.each([
  ['Let me ask … <<us', 'Let me ask'],
  ['Done. <<user:u1>>', 'Done. <<user:u1>>'],
  ['&lt;&lt;user:u1&gt;&gt;', '<<user:u1>>'],
  ['a &amp; b', 'a &amp; b'],
  ['Done. <<email::1', 'Done'],
  ['Done. <<email:', 'Done'],
  ['Here: <<artifact:a title="The p', 'Here:'],
  ['The end <</artif', 'The end'],
  ['int x = 1 << 4', 'int x = 1 << 4'],
])('cuts a token that is still being written: %s', (text, shown) => {
  // One full stop or "…" before the cut token goes too, so "Done. <<email::1" leaves "Done",
  // whereas the colon of "Here:" stays. Entities are decoded only where the text holds escaped
  // double brackets; "a &amp; b" returns as it came.
  expect(cutPartialMention(text)).toBe(shown)
})

it('recognises a channel name being typed', () => {
  const typed = ['see #gen', '#', 'a#gen', '#gen ', 'x\n#la'].map(
    (text) => CHANNEL_TRIGGER_PATTERN.exec(text)?.[1],
  )
  // An empty string means that "#" was just typed and a list may open; undefined means no channel
  // is being typed, because a letter stands before the "#" or a blank after the name.
  expect(typed).toEqual(['gen', '', undefined, undefined, 'la'])
})
