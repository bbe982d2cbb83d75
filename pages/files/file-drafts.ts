/** What people have typed into project files and not saved. */
import { authState } from '@/core/accounts/auth-state'
import { userKeyOf } from '@/core/accounts/user-key'
import { readStored, storedKeys, writeStored } from '@/core/page-storage'
import { conversationDraftKey } from '@/core/stores/drafts'
import { isPathWithin } from './project-paths'
import { pathsOf, projectFileCacheKey, relativePath } from './file-contents'

/** Longer texts last as long as the page does: the storage is small, and others need it too. */
const LONGEST_STORED = 200_000

/** By `projectFileCacheKey`, for the signed-in user. A restart finds them again. */
class FileDrafts {
  private readonly texts = new Map<string, string>()
  private readonly listeners = new Set<() => void>()

  subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  private tell(): void {
    for (const listener of this.listeners) listener()
  }

  private placeOf = (key: string): string =>
    conversationDraftKey(userKeyOf(authState.getState().dbUser), 'file', key) ?? key

  get(key: string): string | undefined {
    const place = this.placeOf(key)
    return this.texts.get(place) ?? readStored('localStorage', place) ?? undefined
  }

  has = (key: string): boolean => this.get(key) !== undefined

  set(key: string, text: string): void {
    const place = this.placeOf(key)
    this.texts.set(place, text)
    if (place !== key) writeStored('localStorage', place, text.length > LONGEST_STORED ? null : text)
    this.tell()
  }

  delete(key: string): void {
    const place = this.placeOf(key)
    this.texts.delete(place)
    writeStored('localStorage', place, null)
    this.tell()
  }

  keys(): string[] {
    const root = this.placeOf('-').slice(0, -1)
    const places = new Set([...this.texts.keys(), ...storedKeys('localStorage')])
    return [...places].filter((place) => place.startsWith(root)).map((place) => place.slice(root.length))
  }
}

export const projectFileDrafts = new FileDrafts()

export const discardProjectFileDraft = (projectId: string, path: string, worktree?: string): void =>
  projectFileDrafts.delete(projectFileCacheKey(projectId, relativePath(path), worktree))

/** Of a file, or of all files below a folder. */
const draftsWithin = (projectId: string, path: string, worktree?: string): string[] =>
  pathsOf(projectId, worktree, projectFileDrafts.keys()).filter((file) => isPathWithin(path, file))

/** What was typed goes with a file or folder that is renamed or moved. */
export function moveProjectFileDrafts(projectId: string, from: string, to: string, worktree?: string): void {
  const [source, target] = [relativePath(from), relativePath(to)]
  for (const path of draftsWithin(projectId, source, worktree)) {
    const text = projectFileDrafts.get(projectFileCacheKey(projectId, path, worktree))!
    discardProjectFileDraft(projectId, path, worktree)
    projectFileDrafts.set(projectFileCacheKey(projectId, target + path.slice(source.length), worktree), text)
  }
}

/** For a file or folder that is deleted: its drafts must not turn up in the next one of that name. */
export function discardDraftsWithin(projectId: string, path: string, worktree?: string): void {
  for (const file of draftsWithin(projectId, path, worktree))
    discardProjectFileDraft(projectId, file, worktree)
}
