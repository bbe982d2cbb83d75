/** What a message says, apart from the files that came with it. */
import {
  type CanvasSelection,
  extractCanvasSelection,
  isSelectionScreenshotName,
} from '@/core/markup/canvas-selection'
import { API_BASE_URL } from '@/core/config'
import { decodeMarkupEntities } from '@/core/markup/entities'
import { decodePercentEscapes } from '@/core/markup/links'
import { isLocalObjectUrl } from '../media/upload-cache'
import type { ChatMessage } from '../engine/message/chat-message'
import { fenceAfterLine } from '../markup/split-settled-markdown'
import { fileNameFromUrl } from '../media/attachment-names'
import { extractInlineImages, toImageDataUrl } from '../media/inline-images'

export interface MessageContent {
  /** The text as it was written, without the addresses of files. */
  plainText: string
  /** The text to draw. */
  text: string
  /** Addresses that the page holds itself. */
  localMedia: readonly string[]
  /** Storage keys of uploads. */
  fileKeys: readonly string[]
  urlMedia: readonly string[]
  /** The element of a canvas that the message asks to change, and the key of its picture. */
  selection: CanvasSelection | undefined
  selectionImageKey: string | undefined
}

const isAbsolute = (reference: string): boolean => /^https?:\/\//i.test(reference)

/** A storage key, as it follows "/files/" in the address of an upload. */
function fileKeyFromUrl(reference: string): string | null {
  const start = reference.indexOf('/files/')
  if (start < 0) return null
  const key = reference.slice(start + '/files/'.length).replace(/[?#].*$/, '')
  const isAddress = isAbsolute(reference) || reference.startsWith('/')
  return (isAddress ? key.split('/').map(decodePercentEscapes).join('/') : key) || null
}

const isBareMediaKey = (reference: string): boolean => !isAbsolute(reference) && /^[^/]+\//.test(reference)

/** Relative to where requests go, which may be another host than the page's. */
const toApiUrl = (reference: string): string => {
  if (isAbsolute(reference)) return reference
  const origin = isAbsolute(API_BASE_URL) ? new URL(API_BASE_URL).origin : ''
  if (/^\/api(?:\/|$)/.test(reference)) return origin + reference
  return `${API_BASE_URL}/${reference.replace(/^\/+/, '')}`
}

/**
 * Only the backend's own addresses: a file on another host, a line of source code say, is a link that somebody wants
 * others to follow.
 */
const isChatFileUrl = (line: string): boolean => {
  if (/\s/.test(line) || !/\/files\/|\/upload\/chat\//.test(line)) return false
  if (/^\/(?!\/)/.test(line)) return true
  return URL.canParse(line) && isAbsolute(line) && new URL(line).origin === new URL(toApiUrl('/api')).origin
}

function extractChatFileLinks(text: string): { text: string; links: string[] } {
  if (!/\/files\/|\/upload\/chat\//.test(text)) return { text: text.trim(), links: [] }
  const links: string[] = []
  let fence: string | null = null
  const lines = text.split('\n').filter((line) => {
    fence = fenceAfterLine(line, fence)
    const isLink = fence === null && isChatFileUrl(line.trim())
    if (isLink) links.push(line.trim())
    return !isLink
  })
  return { text: lines.join('\n').trim(), links }
}

const FILE_MENTION = '<<file:'
const MENTIONS_ALONE = /^[ \t]*(?:<<file:[^>]+>>[ \t]*)+$/
const LIST_ITEM = /^[ \t]*(?:[-*+]|\d+[.)])[ \t]+/

/** Goes back from the end, mention by mention: a pattern would try each blank of a long line anew. */
function withoutLastMentions(line: string): string {
  let rest = line.trimEnd()
  for (;;) {
    const start = rest.lastIndexOf(FILE_MENTION)
    const before = rest.slice(0, Math.max(0, start)).trimEnd()
    if (before.length >= start || !/^[^>]+>>$/.test(rest.slice(start + FILE_MENTION.length))) return rest
    rest = before
  }
}

/** Without the mentions that a composer puts behind the text for each upload. */
export function stripTrailingFileMentions(written: string): string {
  const text = decodeMarkupEntities(written)
  if (!text.includes(FILE_MENTION)) return written
  const lines = text.split('\n')
  while (lines.length > 0 && MENTIONS_ALONE.test(lines.at(-1)!)) lines.pop()
  const last = lines.pop()
  if (last === undefined) return ''
  lines.push(LIST_ITEM.test(last) ? last : withoutLastMentions(last))
  return lines.join('\n').trimEnd()
}

type Written = Pick<ChatMessage, 'message' | 'media' | 'isUser'>

export function messageContentOf({ message, media = [], isUser }: Written): MessageContent {
  const { text: written, selection } = isUser ? extractCanvasSelection(message) : { text: message }
  const { text: plainText, links } = extractChatFileLinks(written)
  const references = [...media, ...links].map((reference) => reference.trim()).filter(Boolean)
  const { cleanedText, dataUrls } = extractInlineImages(plainText)

  const localMedia: string[] = []
  const fileKeys: string[] = []
  const urlMedia: string[] = []
  for (const reference of new Set(references)) {
    const local = toImageDataUrl(reference) ?? (isLocalObjectUrl(reference) ? reference : null)
    const key = fileKeyFromUrl(reference) ?? (isBareMediaKey(reference) ? reference : null)
    if (local) localMedia.push(local)
    else if (key) fileKeys.push(key)
    else urlMedia.push(toApiUrl(reference))
  }
  const selectionImageKey = selection?.screenshot
    ? fileKeys.find((key) => isSelectionScreenshotName(fileNameFromUrl(key)))
    : undefined
  const hasMedia = references.length > 0
  return {
    plainText,
    text: hasMedia ? stripTrailingFileMentions(cleanedText) : cleanedText,
    // Pictures that were pasted into the text, too, came along with the message then.
    localMedia: [...new Set(hasMedia ? localMedia : dataUrls)],
    fileKeys: [...new Set(fileKeys)].filter((key) => key !== selectionImageKey),
    urlMedia: [...new Set(urlMedia)],
    selection,
    selectionImageKey,
  }
}
