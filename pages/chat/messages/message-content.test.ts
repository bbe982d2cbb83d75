// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { API_BASE_URL } from '@/core/config'
import { keepsPace } from '@/core/markup/testing'
import { fileNameFromUrl, isImageKey } from '../media/attachment-names'
import { messageContentOf, stripTrailingFileMentions } from './message-content'

const PNG = `data:image/png;base64,iVBORw0KGgo${'A'.repeat(200)}`
const api = `${API_BASE_URL}/files`
/**
 * It has "/files/" in its path like an upload but lies on another host, so it must stay in the
 * text and not become a file key.
 */
const source = 'https://code.example/files/main.ts'

// In the row with every kind of reference, 'a/b' and ' a/b ' are one after the trim and '' is
// dropped. 'z' has no slash, so it is no key and is resolved against the API; '/api/z' leads to
// the same address, and the last Set merges the two.
test.each([
  ['an uploaded picture alone', `${api}/a/b.png?x=1`, [], { fileKeys: ['a/b.png'] }],
  ['a path to an upload', 'See\n/api/files/a/b.pdf\nthis', [], { text: 'See\nthis', fileKeys: ['a/b.pdf'] }],
  ['an address with a blank in it', `${api}/a/my%20photo.png`, [], { fileKeys: ['a/my photo.png'] }],
  ['a file on another host', source, [], { text: source }],
  ['paths in code', '```\n/srv/files/a\n```', [], { text: '```\n/srv/files/a\n```' }],
  ['a pasted picture', `Look ![x](${PNG})`, [], { text: 'Look', localMedia: [PNG] }],
  [
    'a pasted picture beside an attachment',
    `Look ![x](${PNG})`,
    ['a/b'],
    { text: 'Look', fileKeys: ['a/b'] },
  ],
  [
    'every kind of reference, each once',
    '',
    ['a/b', ' a/b ', 'a/my photo.png', '', 'blob:x', 'https://x.example/y.png', 'z', '/api/z'],
    {
      fileKeys: ['a/b', 'a/my photo.png'],
      localMedia: ['blob:x'],
      urlMedia: ['https://x.example/y.png', `${API_BASE_URL}/z`],
    },
  ],
  [
    'mentions of uploads',
    'Hi <<file:.orvel/attachments/a.png>>',
    ['k/a.png'],
    { text: 'Hi', fileKeys: ['k/a.png'] },
  ],
  ['mentions without uploads', 'Hi <<file:a.png>>', [], { text: 'Hi <<file:a.png>>' }],
])('a message with %s', (_, message, media, expected) => {
  const { text, localMedia, fileKeys, urlMedia } = messageContentOf({ message, media, isUser: true })
  // A row names only the fields that it fills. The empty ones spread before it make sure that
  // nothing lands in a second list as well.
  expect({ text, localMedia, fileKeys, urlMedia }).toEqual({
    text: '',
    localMedia: [],
    fileKeys: [],
    urlMedia: [],
    ...expected,
  })
})

// Lines made of mentions alone are taken off whole, as in the second row. In a list item the
// mention is part of what was written and stays, as does one with text behind it.
test.each([
  ['- item <<file:x>>', '- item <<file:x>>'],
  ['Hi\n<<file:a>>  <<file:b>>', 'Hi'],
  ['<<file:a>>', ''],
  ['<<file:a>> stays', '<<file:a>> stays'],
  ['Hi &lt;&lt;file:a&gt;&gt;', 'Hi'],
])('%j without the mentions behind it is %j', (text, rest) =>
  expect(stripTrailingFileMentions(text)).toBe(rest),
)

// Escapes are decoded, yet a lone "%" stands for itself and "#42" belongs to the name.
test.each([
  ['a/My%20plan.PDF', 'My plan.PDF', false],
  ['a/100%.PNG?v=2', '100%.PNG', true],
  ['a/Invoice #42.pdf', 'Invoice #42.pdf', false],
  ['a/', 'file', false],
  ['a/photo%E2%80%AEgpj.exe', 'photogpj.exe', false],
  ['data:image/png;base64,AA/B', 'image.png', false],
])('%s is called %s', (key, name, isImage) => {
  expect([fileNameFromUrl(key), isImageKey(key)]).toEqual([name, isImage])
})

test.each([' <<file:a>>', ' <<file:a', ' '])('takes apart a long message of %j in no time', (piece) => {
  // The attachment is needed: without a reference, messageContentOf wouldn't look for mentions at
  // all. The x at the end keeps the last mention from being a trailing one.
  const takeApart = (text: string) =>
    messageContentOf({ message: `${PNG} ${text}x`, media: ['a/b'], isUser: true })
  expect(keepsPace(takeApart, piece.repeat(400_000 / piece.length))).toBe(true)
})
