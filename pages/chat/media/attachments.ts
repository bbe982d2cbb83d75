/** Files on their way into a message, and the names under which agents find them in the project. */
import { chatFilesApi } from '@/core/endpoints/chat-files'
import { base64ToBytes } from '@/core/file-text'
import { isFilledText } from '@/core/json-record'
import { fileMentionToken } from '@/core/markup/mentions'

const ATTACHMENTS_FOLDER = '.orvel/attachments'

interface UploadedAttachments {
  /** Storage keys, in the order of the files. */
  media: string[]
  /** For the end of the message; empty outside a project. */
  messageSuffix: string
}

/** Servers take a part of a form that has no file name for a text. */
const withName = (file: File): File => (file.name ? file : new File([file], 'file', { type: file.type }))

/** Fails as the upload does, with a sentence for the user. */
export async function uploadChatAttachments(
  projectId: string | null | undefined,
  files: readonly File[],
): Promise<UploadedAttachments> {
  if (files.length === 0) return { media: [], messageSuffix: '' }
  const answer = await chatFilesApi.uploadChatFiles(files.map(withName))
  const keys = [answer?.keys ?? []].flat().filter(isFilledText)
  // The message would go out without them.
  if (keys.length !== files.length) throw new Error('The service has not kept all of them. Try again.')
  const paths = projectId ? attachmentMentionPaths(files.map(({ name }) => name)) : []
  return { media: keys, messageSuffix: paths.map(fileMentionToken).join(' ') }
}

export function appendMessageSuffix(text: string, suffix: string): string {
  const trimmed = text.trim()
  if (suffix.trim() === '') return trimmed
  return trimmed ? `${trimmed} ${suffix}` : suffix
}

/** A name that every file system takes. */
export const sanitizeAttachmentName = (name: string): string =>
  name
    .replaceAll('\\', '/')
    .replace(/^.*\//s, '')
    .trim()
    // oxlint-disable-next-line no-control-regex -- control characters are what is looked for
    .replaceAll(/[\u0000-\u001f<>:"|?*]/g, '_')
    .replaceAll(/\s+/g, '_')
    .replaceAll(/_+/g, '_')
    .replaceAll(/^[._]+|[._]+$/g, '') || 'file'

/** One path for each name. Names that differ in their case alone are told apart too. */
export function attachmentMentionPaths(names: readonly string[]): string[] {
  const taken = new Set<string>()
  return names.map((given) => {
    const name = sanitizeAttachmentName(given)
    const dot = name.lastIndexOf('.')
    const [base, extension] = dot > 0 ? [name.slice(0, dot), name.slice(dot)] : [name, '']
    let candidate = name
    for (let number = 2; taken.has(candidate.toLowerCase()); number++)
      candidate = `${base}-${number}${extension}`
    taken.add(candidate.toLowerCase())
    return `${ATTACHMENTS_FOLDER}/${candidate}`
  })
}

const IMAGE_DATA_URL = /^data:image\/(png|jpeg);base64,([A-Za-z0-9+/]*={0,2})$/

/** None for anything but a PNG or JPEG picture. */
export function fileFromDataUrl(dataUrl: string, baseName: string): File | null {
  const [, type, data] = IMAGE_DATA_URL.exec(dataUrl) ?? []
  if (!type || !data) return null
  try {
    return new File([base64ToBytes(data)], `${baseName}.${type === 'png' ? 'png' : 'jpg'}`, {
      type: `image/${type}`,
    })
  } catch {
    // Broken base64 is no picture.
    return null
  }
}
