/** What people have typed into project files and not saved. */
import { KeptEdits } from '@/core/stores/kept-edits'
import { pathsOf, projectFileCacheKey } from './file-contents'
import { isPathWithin, relativePath } from './project-paths'

/** By `projectFileCacheKey`. */
export const projectFileDrafts = new KeptEdits('file')

export const discardProjectFileDraft = (projectId: string, path: string, worktree?: string): void =>
  projectFileDrafts.delete(projectFileCacheKey(projectId, relativePath(path), worktree))

/** Those of all files and worktrees of a project, each with the path of its file. */
export const projectDraftsOf = (projectId: string): { path: string; text: string }[] =>
  pathsOf(projectId, undefined, projectFileDrafts.keys()).flatMap((place) => {
    const text = projectFileDrafts.get(projectFileCacheKey(projectId, place))
    return text === undefined ? [] : [{ path: place.replace(/^wt:[^:]*::/, ''), text }]
  })

/** Of a file, or of all files below a folder. */
const draftsWithin = (projectId: string, path: string, worktree?: string): string[] =>
  pathsOf(projectId, worktree, projectFileDrafts.keys()).filter((file) => isPathWithin(path, file))

/** What was typed goes with a file or folder that is renamed or moved. */
export function moveProjectFileDrafts(projectId: string, from: string, to: string, worktree?: string): void {
  const [source, target] = [relativePath(from), relativePath(to)]
  for (const path of draftsWithin(projectId, source, worktree)) {
    const keyOf = (file: string) => projectFileCacheKey(projectId, file, worktree)
    projectFileDrafts.move(keyOf(path), keyOf(target + path.slice(source.length)))
  }
}

/** For a file or folder that is deleted: its drafts must not turn up in the next one of that name. */
export function discardDraftsWithin(projectId: string, path: string, worktree?: string): void {
  for (const file of draftsWithin(projectId, path, worktree))
    discardProjectFileDraft(projectId, file, worktree)
}
