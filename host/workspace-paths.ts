/**
 * Where projects lie on the disk, and which paths may be reached in them. Ids and paths come from the pages and
 * the backend, links from repositories: none of them may lead out of a project, or into the folders in which git
 * and the agents keep their own.
 */
import { lstat, readlink, realpath } from 'node:fs/promises'
import os from 'node:os'
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path'

const SAFE_ID = /^[A-Za-z0-9][A-Za-z0-9_-]{0,127}$/
const RESERVED = ['.git', '.orvel']
/** As many links in a row as the system itself would follow. */
const MOST_LINKS = 40

/** Answers the trimmed id; throws "invalid workspaceId" and the like. */
export function assertSafeId(kind: 'workspaceId' | 'projectId' | 'sessionId', id: unknown): string {
  const trimmed = typeof id === 'string' ? id.trim() : ''
  if (!SAFE_ID.test(trimmed)) throw new Error(`invalid ${kind}`)
  return trimmed
}

export const workspaceRoot = (workspaceId: string, home = os.homedir()): string =>
  join(home, '.orvel', 'workspace', assertSafeId('workspaceId', workspaceId))

export const workspaceProjectRoot = (workspaceId: string, projectId: string): string =>
  join(workspaceRoot(workspaceId), assertSafeId('projectId', projectId))

export const sessionWorktreeRoot = (workspaceId: string, projectId: string, sessionId: string): string =>
  join(
    workspaceProjectRoot(workspaceId, projectId),
    '.orvel',
    'worktrees',
    assertSafeId('sessionId', sessionId),
  )

/** Where a project's sessions wait while its clone is replaced: beside it, so that each move is a rename. */
export const projectWorktreesStashPath = (projectRoot: string): string =>
  join(dirname(projectRoot), `.orvel-wt-stash-${basename(projectRoot)}`)

/** The path with "/" between its segments; none when it could leave the project or reach a reserved folder. */
export function normalizeRelativePath(filePath: unknown): string | null {
  const path = typeof filePath === 'string' ? filePath.trim().replaceAll('\\', '/') : ''
  if (!path || path.startsWith('/') || path.includes('\0')) return null
  const segments = path.split('/').filter(Boolean)
  const [first] = segments
  if (!first || RESERVED.includes(first.toLowerCase())) return null
  return segments.some((segment) => segment === '.' || segment === '..') ? null : segments.join('/')
}

/** Where a service has files of such names, Windows can't: one of them would hold up all that come after it. */
const NO_NAME_ON_WINDOWS = /[<>:"|?*]/

/** The absolute path by its text alone: a link on the way may still lead elsewhere. */
export function resolveUnderProject(
  root: string,
  relPath: unknown,
  platform: string = process.platform,
): string | null {
  const path = normalizeRelativePath(relPath)
  if (!path || (platform === 'win32' && NO_NAME_ON_WINDOWS.test(path))) return null
  const resolvedRoot = resolve(root)
  const resolved = resolve(resolvedRoot, ...path.split('/'))
  const inside = relative(resolvedRoot, resolved)
  if (!inside || inside.startsWith('..')) return null
  return resolved.startsWith(resolvedRoot + sep) ? resolved : null
}

/** The same, refused when what is read or written there really lies elsewhere. */
export async function resolveForAccess(root: string, relPath: unknown): Promise<string | null> {
  const resolved = resolveUnderProject(root, relPath)
  return resolved && (await isReallyInside(root, resolved)) ? resolved : null
}

/** The same for removing the entry itself: a link goes, wherever it leads, and its target stays. */
export async function resolveForRemoval(root: string, relPath: unknown): Promise<string | null> {
  const resolved = resolveUnderProject(root, relPath)
  return resolved && (await isReallyInside(root, dirname(resolved))) ? resolved : null
}

async function isReallyInside(root: string, path: string): Promise<boolean> {
  try {
    const inside = relative(await realTarget(root), await realTarget(path))
    return inside === '' || (!isAbsolute(inside) && normalizeRelativePath(inside) !== null)
  } catch {
    return false // Links in a circle, or a folder that can't be looked into.
  }
}

/** Where a write to the path would end up, also when nothing is there yet. */
async function realTarget(path: string, links = 0): Promise<string> {
  try {
    return await realpath(path)
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    if ((code !== 'ENOENT' && code !== 'ENOTDIR') || links > MOST_LINKS) throw error
  }
  const folder = await realTarget(dirname(path), links)
  const entry = join(folder, basename(path))
  const isLink = await lstat(entry).then(
    (found) => found.isSymbolicLink(),
    () => false,
  )
  return isLink ? realTarget(resolve(folder, await readlink(entry)), links + 1) : entry
}
