/** The file store of a project: the part of `projectsApi` that deals with files. */
import { apiFetchBlob, apiFetchText, apiUploadFiles } from '../api/fetch'
import { decodeFileText } from '../file-text'
import { mimeTypeForPath } from '../file-types'
import { type Abortable, at, below, del, free, get, listBelow, listed, patch, post, query } from './operation'

export interface ProjectFileNode {
  name: string
  type: 'folder' | 'file'
  children?: ProjectFileNode[]
}

/** One row of the list that a local copy of the project is compared with. */
export interface ProjectFileMeta {
  /** A trailing "/" marks a folder. */
  path: string
  /** "dir" for a folder. */
  sha256: string
  size_bytes: number
  deleted: boolean
}

/**
 * Entries of this kind come from getFileVersions. Size and hash may be missing, so a reader must
 * not count on either.
 */
export interface FileVersion {
  id: string
  versionId: string
  createdAt: string
  sizeBytes?: number | null
  sha256?: string
}

export interface FileConflictResolution {
  session_id: string
  conflict_path: string
  action: 'keep' | 'replace' | 'write' | 'rename'
  new_path?: string
}

/**
 * Compared as whole strings with the type of a blob, so the form with a charset needs its own
 * entry. The empty string stands for a blob that has no type at all.
 */
const GENERIC_TYPES = new Set(['', 'text/plain', 'text/plain; charset=utf-8', 'application/octet-stream'])

/**
 * Drops the empty names that leading, trailing and doubled slashes leave: "/a b//c.md/" becomes "a
 * b" and "c.md", which are then encoded one by one as "a%20b/c.md". A path of slashes alone gives
 * no names, and getFileUrl refuses that with status 404. Names such as ".." pass through here and
 * are refused when the address is built.
 */
const namesOf = (path: string): string[] => path.split('/').filter((name) => name !== '')

export const projectFilesTable = {
  // A null answer, which stands for a project without files, becomes an empty list.
  getFiles: (projectId: string) => listed(get<ProjectFileNode[]>(at`/projects/${projectId}/files`)),
  getFilesMeta: (projectId: string) => get<ProjectFileMeta[]>(at`/projects/${projectId}/files/meta`),
  // The address is built by the extra call here, since this helper takes a finished path where get
  // and post take the builder. An empty folder leaves the path field out of the form.
  uploadFiles: async (projectId: string, files: File[], folder?: string, options?: Abortable) =>
    apiUploadFiles(at`/projects/${projectId}/files`(), files, { path: folder ?? '' }, options),
  uploadFromChat: (projectId: string, chatFileKey: string, destination = '') =>
    post(at`/projects/${projectId}/files/from-chat`, { s3_key: chatFileKey, dest_path: destination }),
  createFolder: (projectId: string, path: string) => post(at`/projects/${projectId}/files/folders`, { path }),
  moveEntry: (projectId: string, from: string, to: string) =>
    patch(at`/projects/${projectId}/files/entry`, { from, to }),
  deleteEntry: (projectId: string, path: string) => del(at`/projects/${projectId}/files/entry`, { path }),

  // Being async, it turns a path that is refused while the address is built into a rejected
  // promise, so callers have one way of failing to handle.
  getFileContent: async (projectId: string, path: string, options?: Abortable) => {
    const blob = await apiFetchBlob(below(at`/projects/${projectId}/files`, namesOf(path))(), options)
    return decodeFileText(await blob.arrayBuffer())
  },
  getFileUrl: (projectId: string, path: string) =>
    get<{ url?: string; size_bytes: number }>(below(at`/projects/${projectId}/file-url`, namesOf(path))),
  /** An image or PDF that is served as generic bytes gets the type of its name, so that it still previews. */
  getFileBlob: async (projectId: string, path: string, options?: Abortable) => {
    // The new Blob wraps the same bytes under another type. "a.PDF" served as
    // application/octet-stream becomes application/pdf, while a type that says something, or a
    // name without a known type, leaves the blob as it came.
    const blob = await apiFetchBlob(below(at`/projects/${projectId}/files`, namesOf(path))(), options)
    const type = mimeTypeForPath(path)
    return type && GENERIC_TYPES.has(blob.type) ? new Blob([blob], { type }) : blob
  },

  // Here the path travels in the query as one value, slashes encoded: "a b/c" is sent as
  // path=a%20b%2Fc. A null answer becomes an empty list under "versions".
  getFileVersions: async (projectId: string, path: string) => {
    const versions = at`/projects/${projectId}/files/entry/versions`
    return listBelow('versions')(await get<FileVersion[] | null>(versions, query({ path })))
  },
  getFileVersionContent: async (projectId: string, versionId: string, options?: Abortable) =>
    apiFetchText(at`/projects/${projectId}/files/entry/versions/${free(versionId)}`(), options),
  restoreFileVersion: (projectId: string, versionId: string) =>
    post(at`/projects/${projectId}/files/entry/restore`, { versionId }),
  recordFileConflictResolution: (projectId: string, messageId: string, resolution: FileConflictResolution) =>
    post(at`/projects/${projectId}/messages/${messageId}/file-conflicts/resolve`, resolution),
}
