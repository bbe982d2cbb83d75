/** Files that people attach to messages, and pictures of people and workspaces. */
import { Refusal } from '../http/call'
import type { CallContext, UploadedFile } from '../http/call'
import { messagesOf } from './conversations'
import { newId, worldPart } from '../world'
import type { World } from '../world'

const MOST_IMAGE_BYTES = 5 * 1024 * 1024

/** By storage key. */
export const uploads = worldPart(() => new Map<string, UploadedFile>())

/** Keeps the file and gives its storage key. */
export function storeUpload(world: World, folder: string, file: UploadedFile): string {
  const key = `${folder}/${newId()}/${file.name.replaceAll('/', '_')}`
  uploads(world).set(key, file)
  return key
}

/** What a message has brought into the project under this path, the latest first. Agents find it there, no list does. */
export function attachmentAt(world: World, projectId: string | undefined, path: string): Buffer | undefined {
  const keys = [...world.conversations.values()]
    .filter((one) => one.project_id === projectId)
    .flatMap((one) => messagesOf(world, one))
    .sort((a, b) => b.timestamp.localeCompare(a.timestamp))
    .flatMap(({ content, media = [] }) => {
      // Its mentions end the message, in the order of its files.
      const mentions = [...content.matchAll(/<<file:(\.orvel\/attachments\/[^>]+)>>/g)].map(([, one]) => one)
      const place = mentions.lastIndexOf(path)
      return place < 0 ? [] : (media.at(place - mentions.length) ?? [])
    })
  const file = uploads(world).get(keys[0] ?? '')
  return file && Buffer.from(file.bytes)
}

/** Keeps the picture in the form's field "image" and gives its key. */
export function storeImage({ world, files }: CallContext): string {
  const file = files.find(({ field }) => field === 'image')
  if (!file || !/^image\/(jpeg|png|gif|webp)$/.test(file.type))
    throw new Refusal(400, 'Invalid image type. Use JPEG, PNG, GIF, or WEBP')
  if (file.bytes.length > MOST_IMAGE_BYTES)
    throw new Refusal(413, 'The picture is too large. The most is 5 MB.')
  return storeUpload(world, 'pictures', file)
}
