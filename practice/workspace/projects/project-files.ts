/** The files of every project: those of a store with all their versions, those of a repository as on "main". */
import { createHash } from 'node:crypto'

import type { FileVersion } from '@/core/endpoints/project-files'

import { Refusal } from '../http/call'
import type { CallContext } from '../http/call'
import { requireFile } from './file-tree'
import type { FileTree } from './file-tree'
import { sampleFiles } from '../seed/files'
import { attachmentAt } from '../talks/uploads'
import { isoNow, newId, worldPart } from '../world'
import type { StoredProject, World } from '../world'

interface StoredVersion extends FileVersion {
  content: Buffer
}

interface FileStore {
  tree: FileTree
  /** Newest first. */
  versions: Map<string, StoredVersion[]>
  /** What local copies have to delete. */
  removed: Set<string>
}

const stores = worldPart(() => new Map<string, FileStore>())

export function fileStore(world: World, project: StoredProject): FileStore {
  const known = stores(world).get(project.id)
  if (known) return known
  const store: FileStore = { tree: new Map(), versions: new Map(), removed: new Set() }
  stores(world).set(project.id, store)
  for (const [path, content] of Object.entries(sampleFiles(project.id)))
    writeFile(world, project, path, Buffer.from(content))
  return store
}

/** A file of the tree, or one that a message has brought along. */
export const readFile = ({ world, params }: CallContext, tree: FileTree, path: string): Buffer =>
  tree.get(path) ?? attachmentAt(world, params.projectId, path) ?? requireFile(tree, path)

export const sha256 = (content: Buffer): string => createHash('sha256').update(content).digest('hex')

/** Writes a file; what stood there before stays in its history. */
export function writeFile(world: World, project: StoredProject, path: string, content: Buffer): void {
  const { tree, versions, removed } = fileStore(world, project)
  if (tree.has(`${path}/`)) throw new Refusal(409, `There is a folder at ${path}.`)
  const version: StoredVersion = {
    id: newId(),
    versionId: newId(),
    createdAt: isoNow(world),
    sizeBytes: content.length,
    sha256: sha256(content),
    content,
  }
  tree.set(path, content)
  versions.set(path, [version, ...(versions.get(path) ?? [])])
  removed.delete(path)
}
