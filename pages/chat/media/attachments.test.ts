// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { chatFilesApi } from '@/core/endpoints/chat-files'
import {
  appendMessageSuffix,
  attachmentMentionPaths,
  fileFromDataUrl,
  sanitizeAttachmentName,
  uploadChatAttachments,
} from './attachments'

afterEach(() => vi.restoreAllMocks())

test.each([
  ['.env', 'env'],
  ['...', 'file'],
  ['', 'file'],
  [String.raw`C:\Users\me\x?.png`, 'x_.png'],
  ['folder/a\u202f \u00a0b\n.txt', 'a_b_.txt'],
  ['<script>.js', 'script_.js'],
])('%j is kept as %j', (given, kept) => expect(sanitizeAttachmentName(given)).toBe(kept))

test('names of one upload that differ in nothing but their case get numbers', () => {
  expect(attachmentMentionPaths(['a b.txt', 'A_B.txt', 'a  b.TXT'])).toEqual([
    '.orvel/attachments/a_b.txt',
    '.orvel/attachments/A_B-2.txt',
    '.orvel/attachments/a_b-3.TXT',
  ])
})

test('files go up in one request, named in the message only when there is a project', async () => {
  const upload = vi.spyOn(chatFilesApi, 'uploadChatFiles').mockResolvedValue({ keys: ['k/1', 'k/2'] })
  const files = [new File(['1'], 'a.png'), new File(['2'], '')]
  expect(await uploadChatAttachments('P', files)).toEqual({
    media: ['k/1', 'k/2'],
    messageSuffix: '<<file:.orvel/attachments/a.png>> <<file:.orvel/attachments/file>>',
  })
  expect(await uploadChatAttachments(null, files)).toMatchObject({ messageSuffix: '' })
  // A part without a name would reach the server as a text.
  expect(upload.mock.calls.map(([sent]) => sent.map(({ name }) => name))).toEqual([
    ['a.png', 'file'],
    ['a.png', 'file'],
  ])
  expect(await uploadChatAttachments('P', [])).toEqual({ media: [], messageSuffix: '' })
  expect(upload).toHaveBeenCalledTimes(2)
})

test.each([[undefined], [[]], [['k/1']], [['k/1', null]]])('%j are no keys of two files', async (keys) => {
  vi.spyOn(chatFilesApi, 'uploadChatFiles').mockResolvedValue({ keys: keys as string[] })
  const files = [new File(['1'], 'a.png'), new File(['2'], 'b.png')]
  await expect(uploadChatAttachments('P', files)).rejects.toThrow('not kept all')
})

test.each([
  ['  hi ', '', 'hi'],
  [' hi', '<<file:a>>', 'hi <<file:a>>'],
  [' ', '<<file:a>>', '<<file:a>>'],
])('%j with the suffix %j', (text, suffix, whole) => expect(appendMessageSuffix(text, suffix)).toBe(whole))

test('only pictures of two kinds are read from data addresses', async () => {
  const picture = fileFromDataUrl('data:image/jpeg;base64,aGk=', 'canvas-selection')
  expect(picture).toMatchObject({ name: 'canvas-selection.jpg', type: 'image/jpeg' })
  expect(await picture!.text()).toBe('hi')
  for (const other of ['data:image/gif;base64,aGk=', 'data:image/png;base64,a!', 'data:image/png,aGk='])
    expect(fileFromDataUrl(other, 'x')).toBeNull()
})
