/**
 * Brings the local copy of a project up to date. Nothing is uploaded, and only what the server deleted goes. What
 * somebody has written here keeps its place until the server has something newer, and then stays beside it.
 */
import { createHash } from 'node:crypto'
import { createReadStream, createWriteStream } from 'node:fs'
import { chmod, lstat, mkdir, realpath, rename, rm, stat, unlink, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { pipeline } from 'node:stream/promises'

import type { ProjectFilesSyncResult, RequestArgs } from '../bridge'
import {
  normalizeRelativePath,
  resolveForAccess,
  resolveForRemoval,
  workspaceProjectRoot,
} from '../workspace-paths'
import { accessFailure, type BackendAccess, failedCall, projectCall } from './backend'
import { ensureLocalGitClone } from './git-clone'
import { changeFiles } from './one-at-a-time'
import { putAside } from './put-aside'
import { DELETED, SyncedFiles } from './synced-files'

type SyncOptions = RequestArgs<'projectFilesSync'>[0] & BackendAccess

/** One row of the backend's file list. */
interface ProjectFileMeta {
  path: string
  /** "dir" for a folder. */
  sha256?: string
  deleted?: boolean
}

/** What runs now, by workspace and project: who asks meanwhile gets the same answer. */
const inFlight = new Map<string, Promise<ProjectFilesSyncResult>>()

export function syncProjectFiles(options: SyncOptions): Promise<ProjectFilesSyncResult> {
  const key = `${options.workspaceId}::${options.projectId}`
  const running = inFlight.get(key)
  if (running) return running
  const sync = syncProjectFilesOnce(options).finally(() => inFlight.delete(key))
  inFlight.set(key, sync)
  return sync
}

async function syncProjectFilesOnce(options: SyncOptions): Promise<ProjectFilesSyncResult> {
  const counts = { downloaded: 0, skipped: 0, deleted: 0 }
  const missing = accessFailure(options)
  if (missing) return { success: false, ...counts, error: missing }
  if (options.fileSystemType === 'git') return ensureLocalGitClone(options)
  const { workspaceId, projectId } = options
  const root = workspaceProjectRoot(workspaceId, projectId)
  await mkdir(root, { recursive: true })

  let rows: ProjectFileMeta[]
  try {
    rows = await fetchMeta(options)
  } catch (error) {
    const { message } = error as Error
    console.error(`[project-files-sync] meta fetch failed project=${projectId}: ${message}`)
    return { success: false, ...counts, error: message }
  }

  /** Beside the project, so that one step puts it in its place: half a file would be taken for a whole one. */
  const arriving = join(dirname(root), `.orvel-download-${basename(root)}`)
  let failure: string | undefined
  /** Of the first folder that can't be made. It keeps no other away. */
  let noPlace: Error | undefined
  const synced = await SyncedFiles.of(root)
  const kept = pathsInAnyCase(rows)
  for (const row of rows) {
    const path = normalizeRelativePath(row?.path)
    if (!path) continue
    if (row.deleted) {
      if (await isSameFile(root, path, kept.get(path.toLowerCase()))) continue
      if (await changeFiles(root, () => removeLocalFile(root, path, synced))) counts.deleted++
      continue
    }
    const destination = await resolveForAccess(root, path)
    if (!destination) continue
    const sha256 = row.sha256 ?? ''
    if (sha256 === 'dir' || row.path.endsWith('/')) {
      await mkdir(destination, { recursive: true }).catch((error) => (noPlace ??= error))
      continue
    }
    const present = await hashFile(destination)
    if (present === sha256) await synced.add(path, sha256)
    if (present && synced.isUnchanged(path, sha256)) {
      counts.skipped++
      continue
    }
    let actual: string | null = null
    try {
      // By its name at the server, which may begin with a blank.
      await downloadFile(options, row.path, arriving)
      actual = await hashFile(arriving)
      if (!actual) throw new Error(`failed to download ${path}`)
      const hash = actual
      await changeFiles(root, () => putInPlace(arriving, hash, destination, path, synced))
    } catch (error) {
      console.error(`[project-files-sync] download failed project=${projectId} path=${path}:`, error)
      await rm(arriving, { force: true }).catch(() => {}) // The next download writes over it.
      failure ??= (error as Error).message || `failed to download ${path}`
      // One that another program holds open, or whose name this system doesn't take, keeps no other away.
      if (actual) continue
      return { success: false, ...counts, error: failure }
    }
    counts.downloaded++
    if (sha256 && actual !== sha256)
      console.warn(
        `[project-files-sync] hash mismatch after download project=${projectId} path=${path} ` +
          `expected=${sha256} actual=${actual}`,
      )
  }
  const { downloaded, skipped, deleted } = counts
  console.log(
    `[project-files-sync] project=${projectId} downloaded=${downloaded} skipped=${skipped} deleted=${deleted}`,
  )
  if (noPlace) throw noPlace
  return failure ? { success: false, ...counts, error: failure } : { success: true, ...counts }
}

async function fetchMeta(access: BackendAccess): Promise<ProjectFileMeta[]> {
  const response = await projectCall(access, 'files/meta', { accept: 'application/json' })
  if (!response.ok) throw await failedCall('files/meta', response)
  const rows: unknown = await response.json()
  return Array.isArray(rows) ? rows : []
}

async function downloadFile(access: BackendAccess, path: string, destination: string): Promise<void> {
  const names = path.split('/').filter(Boolean)
  const response = await projectCall(access, `files/${names.map(encodeURIComponent).join('/')}`)
  if (!response.ok) {
    await response.body?.cancel()
    throw new Error(`download ${path} failed: ${response.status} ${response.statusText}`)
  }
  if (response.body) await pipeline(response.body, createWriteStream(destination, { flush: true }))
  else await writeFile(destination, '')
}

/** A link there goes on leading to the file, and a program can still be run. */
async function putInPlace(
  file: string,
  hash: string,
  destination: string,
  path: string,
  synced: SyncedFiles,
): Promise<void> {
  await mkdir(dirname(destination), { recursive: true })
  const present = await stat(destination).catch(() => null)
  // The list may give no hash, or a wrong one.
  if (present?.isFile() && synced.isUnchanged(path, hash)) {
    await rm(file)
    return
  }
  const place = present ? await realpath(destination) : destination
  if (present) await chmod(file, present.mode)
  const content = present?.isFile() ? await hashFile(place) : hash
  if (content !== hash && !(await synced.has(content))) await putAside(place)
  await rename(file, place)
  await synced.add(path, hash)
}

/** None when the file can't be read. */
async function hashFile(path: string): Promise<string | null> {
  const hash = createHash('sha256')
  try {
    for await (const part of createReadStream(path)) hash.update(part)
    return hash.digest('hex')
  } catch {
    return null
  }
}

/** Of what the server has, by its path in small letters. */
function pathsInAnyCase(rows: readonly ProjectFileMeta[]): ReadonlyMap<string, string> {
  const paths = rows.flatMap((row) => (row?.deleted ? [] : (normalizeRelativePath(row?.path) ?? [])))
  return new Map(paths.map((path) => [path.toLowerCase(), path]))
}

/** Most systems have one file for both names when "notes" has become "Notes". */
async function isSameFile(root: string, path: string, other: string | undefined): Promise<boolean> {
  if (!other) return false
  const [gone, kept] = await Promise.all([path, other].map((one) => stat(join(root, one)).catch(() => null)))
  return Boolean(gone && gone.ino === kept?.ino)
}

/** Whether there was a file to remove, and it is gone. */
async function removeLocalFile(root: string, path: string, synced: SyncedFiles): Promise<boolean> {
  // What came there since was written on this computer.
  if (synced.isUnchanged(path, DELETED)) return false
  const file = await resolveForRemoval(root, path)
  const entry = file ? await lstat(file).catch(() => null) : null
  try {
    if (file && entry) {
      const isOwn = entry.isFile() && !(await synced.has(await hashFile(file)))
      await (isOwn ? putAside(file) : unlink(file))
    }
    await synced.add(path, DELETED)
    return Boolean(entry)
  } catch (error) {
    console.warn(`[project-files-sync] failed to delete local ${path}:`, error)
    return false
  }
}
