/** The file store of a project: its tree, uploads, versions and downloads. */
import type { FileVersion, ProjectFileMeta, ProjectFileNode } from '@/core/endpoints/project-files'

import { basename } from 'node:path/posix'

import { lookup } from 'mime-types'

import { takeNextTurn } from '../agents/agent'
import { del, get, patch, post, publicGet, Refusal, Reply, text } from '../http/call'
import type { CallContext } from '../http/call'
import { requireMessage } from '../talks/conversations'
import { addFolder, cleanPath, moveEntry, nodesOf, removeEntry } from '../projects/file-tree'
import { omit } from '../fields'
import { requireProject } from '../people/people'
import { fileStore, readFile, sha256, writeFile } from '../projects/project-files'
import { uploads } from '../talks/uploads'
import { isoNow, newId, worldPart } from '../world'

/**
 * In milliseconds, like the clock that it is added to: 300,000.
 */
const DOWNLOAD_LIFETIME = 5 * 60_000

/** Links that work without a token for a few minutes, by their secret. */
const downloads = worldPart(() => new Map<string, { name: string; content: Buffer; expires: number }>())

/**
 * Goes through requireProject each time, so no handler reaches a store without that check.
 */
const storeOf = (context: CallContext) => fileStore(context.world, requireProject(context))

/** The store, for changes: a repository changes through its sessions only. */
function writableStore(context: CallContext) {
  // Handlers that write through writeFile call this for the refusal alone and ignore the store it
  // returns. It has to come before their first change.
  if (requireProject(context).file_system_type === 'git')
    throw new Refusal(409, 'The files of a repository change through its branches.')
  return storeOf(context)
}

/**
 * A request names only the version and not its path, so the histories of all files in the project
 * are searched. The path returned is the one that the history is filed under now.
 */
const findVersion = (context: CallContext, versionId: unknown) => {
  for (const [path, versions] of storeOf(context).versions) {
    const version = versions.find((one) => one.versionId === versionId)
    if (version) return { path, version }
  }
  throw new Refusal(404, 'There is no such version.')
}

/**
 * Cleaned after joining, so that the folder and the name both pass through cleanPath: "docs" and
 * "a.txt" become "docs/a.txt". An empty folder adds no leading slash.
 */
const inFolder = (folder: string, name: string): string => cleanPath(folder ? `${folder}/${name}` : name)

/**
 * The type comes from the name's ending, not from the content. `nosniff` keeps a browser from
 * deciding otherwise, and the caller's headers come last, so they win over these.
 */
const fileReply = (path: string, content: Buffer, headers: Record<string, string> = {}) =>
  new Reply(200, content, {
    'Content-Type': lookup(path) || 'application/octet-stream',
    'X-Content-Type-Options': 'nosniff',
    ...headers,
  })

/** The part that a player asks for when its user jumps to another place. */
function partReply({ body, headers }: Reply, range = ''): Reply {
  const content = body as Buffer
  // Understands one range with a start. Of 10 bytes, "bytes=2-5" gives first "2" and last "5";
  // "bytes=2-" leaves last empty and runs to the end. Other forms, such as "bytes=-5" or several
  // ranges, do not match and leave first empty.
  const [, first = '', last] = /^bytes=(\d+)-(\d*)$/.exec(range) ?? []
  // The header's last byte is included while subarray stops before its end, hence the 1: "2-5"
  // takes subarray(2, 6), four bytes.
  const part = content.subarray(Number(first), last ? Number(last) + 1 : undefined)
  // Without a usable range, or with a start beyond the end, the whole file goes out. "0" is a
  // non-empty string, so a range from the first byte still counts as given.
  if (!first || part.length === 0) return new Reply(200, content, { ...headers, 'Accept-Ranges': 'bytes' })
  // Counted from the bytes actually taken, because subarray stops at the end of the content:
  // "bytes=8-99" of 10 bytes is answered as "bytes 8-9/10".
  const end = Number(first) + part.length - 1
  return new Reply(206, part, { ...headers, 'Content-Range': `bytes ${first}-${end}/${content.length}` })
}

export const projectFiles = [
  get<ProjectFileNode[]>('/projects/:projectId/files', (context) => nodesOf(storeOf(context).tree)),

  get<ProjectFileMeta[]>('/projects/:projectId/files/meta', (context) => {
    // A folder is an entry whose path ends in a slash, and it gets "dir" in place of a hash.
    // Removed paths follow the present ones, so a reader can tell a deletion from a file it never
    // heard of.
    const { tree, removed } = storeOf(context)
    const present = [...tree].map(([path, content]) => ({
      path,
      sha256: path.endsWith('/') ? 'dir' : sha256(content),
      size_bytes: content.length,
      deleted: false,
    }))
    return [...present, ...[...removed].map((path) => ({ path, sha256: '', size_bytes: 0, deleted: true }))]
  }),

  post('/projects/:projectId/files', (context) => {
    writableStore(context)
    const folder = text(context.body.path)
    // The paths are worked out for all files before the first is written, so a name that makes
    // cleanPath throw stops the upload with nothing stored.
    const paths = context.files.map((file) => ({ path: inFolder(folder, file.name), file }))
    for (const { path, file } of paths)
      writeFile(context.world, requireProject(context), path, Buffer.from(file.bytes))
    return { files: paths.map(({ path }) => ({ path })) }
  }),

  post('/projects/:projectId/files/from-chat', (context) => {
    writableStore(context)
    const key = text(context.body.s3_key)
    // The key has to begin with the caller's own workspace, so a key from another one gets the
    // same 404 as an unknown key.
    const file = key.startsWith(`chat/${context.companyId}/`) && uploads(context.world).get(key)
    if (!file) throw new Refusal(404, 'This attachment is no longer there.')
    const path = inFolder(text(context.body.dest_path), file.name)
    writeFile(context.world, requireProject(context), path, Buffer.from(file.bytes))
    return { path }
  }),

  post('/projects/:projectId/files/folders', (context) => {
    const path = cleanPath(context.body.path)
    addFolder(writableStore(context).tree, path)
    return { path }
  }),

  patch('/projects/:projectId/files/entry', (context) => {
    const { tree, versions, removed } = writableStore(context)
    const to = cleanPath(context.body.to)
    // One move can touch many files, as with a folder, and each takes its history along to the new
    // path.
    for (const [before, after] of moveEntry(tree, cleanPath(context.body.from), to)) {
      versions.set(after, versions.get(before) ?? [])
      versions.delete(before)
      // `add` returns the set, so the calls chain: the old path counts as removed, and the new one
      // no longer does, should a file have been deleted there before.
      removed.add(before).delete(after)
    }
    return { path: to }
  }),

  del('/projects/:projectId/files/entry', (context) => {
    const { tree, removed } = writableStore(context)
    // The histories are left in place, which is what lets a deleted file be restored from one of
    // its versions.
    for (const path of removeEntry(tree, cleanPath(context.body.path))) removed.add(path)
  }),

  get<{ versions: FileVersion[] }>('/projects/:projectId/files/entry/versions', (context) => {
    const versions = storeOf(context).versions.get(cleanPath(context.query.get('path'))) ?? []
    // The list goes out without the contents, which are fetched one version at a time.
    return { versions: versions.map((version) => omit(version, 'content')) }
  }),

  get('/projects/:projectId/files/entry/versions/:versionId', (context) => {
    const { path, version } = findVersion(context, context.params.versionId)
    return fileReply(path, version.content)
  }),

  post('/projects/:projectId/files/entry/restore', (context) => {
    writableStore(context)
    const { path, version } = findVersion(context, context.body.versionId)
    // Restoring is an ordinary write of the old content. A file that was moved since comes back at
    // its new path, as its history moved with it.
    writeFile(context.world, requireProject(context), path, version.content)
    return { path }
  }),

  get('/projects/:projectId/files/*path', (context) => {
    const path = cleanPath(context.params.path)
    return fileReply(path, readFile(context, storeOf(context).tree, path))
  }),

  get('/projects/:projectId/file-url/*path', (context) => {
    const path = cleanPath(context.params.path)
    const content = readFile(context, storeOf(context).tree, path)
    const secret = newId()
    const expires = context.world.now().getTime() + DOWNLOAD_LIFETIME
    // The entry is not removed on use: a player asks for several parts through the same link until
    // it expires.
    downloads(context.world).set(secret, { name: basename(path), content, expires })
    return { url: `http://${context.headers.host}/api/downloads/${secret}`, size_bytes: content.length }
  }),

  /**
   * Pages show documents and recordings from their address. All else is a file to save: a page out of a project must
   * never run beside the application's own.
   */
  publicGet('/downloads/:secret', ({ world, params, headers }) => {
    const download = downloads(world).get(params.secret ?? '')
    if (!download || download.expires < world.now().getTime())
      throw new Refusal(404, 'This link has expired. Open the file again.')
    // By the name's ending: "report.pdf" and "talk.mp3" are shown, while "page.html" and
    // "photo.png" are saved.
    const isShown = /^(?:application\/pdf|audio\/.+|video\/.+)$/.test(lookup(download.name) || '')
    // The header can carry plain ASCII only, so the name is percent-encoded as UTF-8: "é.pdf"
    // becomes "%C3%A9.pdf".
    const name = `filename*=UTF-8''${encodeURIComponent(download.name)}`
    const disposition = `${isShown ? 'inline' : 'attachment'}; ${name}`
    const whole = fileReply(download.name, download.content, { 'Content-Disposition': disposition })
    return partReply(whole, headers.range)
  }),

  post('/projects/:projectId/messages/:messageId/file-conflicts/resolve', (context) => {
    requireProject(context)
    const { message, conversation } = requireMessage(context, context.params.messageId)
    const { conflict_path, action, new_path } = context.body
    const conflicts = message.metadata?.file_conflicts
    // The metadata has no fixed shape, so anything but an array counts as having no conflicts.
    const conflict = Array.isArray(conflicts)
      ? (conflicts as Record<string, unknown>[]).find((one) => one.conflict_path === conflict_path)
      : undefined
    if (!conflict) throw new Refusal(404, 'This conflict is no longer open.')
    // Written into the message's own metadata before the agent goes on, so that its next turn can
    // find the decision.
    conflict.resolution = { action, new_path, resolved_at: isoNow(context.world) }
    takeNextTurn(context.world, conversation)
    return conflict
  }),
]
