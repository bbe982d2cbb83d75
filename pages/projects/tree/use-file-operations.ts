/*
 * Carries out the changes a user makes to project files and brings drafts, cached contents and
 * tabs into line afterwards. Creating, moving and deleting go through `run`, uploads and files
 * from a chat through `add`; both end in `attempt`, which hands the work to `useWork` and reloads
 * the listing. The server is asked first, and local traces of a path are touched only once it has
 * agreed. With a sessionId, the first three act on that session's files instead of the project's.
 * The download at the end shares none of this state.
 */
import { useState } from 'react'
import type { ChatMediaDragPayload } from '@/chat/media/drag-data'
import { saveFile } from '@/core/save-file'
import { trackEvent } from '@/core/analytics'
import { projectsApi } from '@/core/endpoints/projects'
import { isNeverPreviewable, isPreviewableFile } from '@/core/file-types'
import { discardDraftsWithin, moveProjectFileDrafts } from '@/files/file-drafts'
import { outdatePath, tellFileWritten } from '@/files/file-refresh'
import { createSessionFolder, deleteSessionPath, moveSessionPath } from '@/files/git-actions'
import { loadProjectBlob, type ProjectFileRef } from '@/files/project-file-access'
import { tellFailure } from '@/ui/tell-failure'
import { useWork } from '@/ui/use-work'
import { followMovedFile, forgetDeletedPath } from '@/workspace/file-tabs'
import { changeProjectView, projectView } from '@/workspace/project-view'
import type { PendingUpload } from '../file-tree'
import { baseNameOf } from '@/files/project-paths'
import { useReplaceQuestion } from '@/files/replace-question'
import type { FileDialogRequest } from './file-menu-items'
import { type FilesInView, requireFreePath } from './list-files'

/** What the user changes in a project's files. One change at a time, and `reload` follows each. */
export function useFileOperations(view: FilesInView, reload: () => void) {
  const { projectId, sessionId } = view
  const [dialog, setDialog] = useState<FileDialogRequest | null>(null)
  const [uploads, setUploads] = useState<readonly PendingUpload[]>([])
  const [isUploading, setUploading] = useState(false)
  const { running, failure: error, setFailure, run: begin } = useWork()

  /** Files take a while: by then the tabs may be those of another project. */
  const changeTabs = (change: ReturnType<typeof followMovedFile>) => {
    // The store is read when the request is done, while projectId is from the render that began
    // the change. Begun in P and finished with Q selected, the change leaves the tabs as they are.
    if (projectView.getState().selectedProjectId === projectId) changeProjectView(change)
  }
  // Wraps a change for `begin`. A failure is logged and thrown on, because `begin` is what turns
  // it into `error`, or into a toast once the component is gone.
  const attempt = (log: string, otherwise: string, change: (isStillHere: () => boolean) => Promise<void>) => {
    const step = async (isStillHere: () => boolean) => {
      try {
        await change(isStillHere)
      } catch (failure) {
        console.error(log, failure)
        throw failure
      }
      // Reached only if the change didn't throw. One that returned early, as after a declined
      // question, reloads too.
      reload()
    }
    return begin('change', step, otherwise)
  }

  // For the changes that a dialog may have asked for. The dialog closes only after success, so on
  // failure it stays open and can show the error.
  const run = async (change: () => Promise<unknown>) => {
    if (!projectId) return
    await attempt('Project file operation failed:', 'File operation failed', async () => {
      await change()
      setDialog(null)
    })
  }
  const createFolder = (path: string) =>
    run(async () => {
      if (sessionId) await createSessionFolder({ projectId, sessionId, path })
      else await projectsApi.createFolder(projectId, path)
      tellFileWritten(projectId, path, sessionId)
    })

  const move = async (from: string, to: string) => {
    // The check below would find the entry itself at its own path and refuse.
    if (from === to) return
    await run(async () => {
      // Throws when the path is taken, which skips everything below: no request goes out, and
      // drafts and tabs stay with the old path.
      await requireFreePath(view, to)
      if (sessionId) await moveSessionPath({ projectId, sessionId, from, to })
      else await projectsApi.moveEntry(projectId, from, to)
      moveProjectFileDrafts(projectId, from, to, sessionId)
      outdatePath(projectId, from, sessionId)
      // There may have been another one before.
      outdatePath(projectId, to, sessionId)
      changeTabs(followMovedFile(from, to, sessionId))
    })
  }

  const remove = (path: string) =>
    run(async () => {
      if (sessionId) await deleteSessionPath({ projectId, sessionId, path })
      else await projectsApi.deleteEntry(projectId, path)
      // Only after the deletion has succeeded, or a refused one would cost the user their unsaved
      // text.
      discardDraftsWithin(projectId, path, sessionId)
      outdatePath(projectId, path, sessionId)
      changeTabs(forgetDeletedPath(path, sessionId))
    })

  const { mayAdd, dialog: question } = useReplaceQuestion()
  // Asks about taken names, sends, then marks what was cached under those names as outdated.
  // `send` runs only after the user has agreed, so whatever it sets up, such as the pending rows,
  // doesn't show behind the question.
  const add = async (
    names: readonly string[],
    folder: string,
    send: () => Promise<unknown>,
    log: string,
    otherwise: string,
  ) => {
    await attempt(log, otherwise, async (isStillHere) => {
      if (!(await mayAdd(projectId, folder, names, isStillHere))) return
      setUploading(true)
      await send()
      trackEvent('project_file_uploaded', { file_count: names.length })
      // They may have taken the place of others.
      for (const name of names) outdatePath(projectId, folder ? `${folder}/${name}` : name)
    })
    // Outside `attempt`, so that it also runs after a refusal or a failure, which `begin` doesn't
    // pass on as a rejection.
    setUploading(false)
    setUploads([])
  }

  const upload = async (chosen: readonly File[], folder: string) => {
    // Files with a blank name are dropped, and if none are left nothing is asked or sent.
    const files = chosen.filter(({ name }) => name.trim())
    if (!projectId || view.isGitProject || files.length === 0) return
    await add(
      files.map(({ name }) => name),
      folder,
      () => {
        setUploads(files.map(({ name }) => ({ fileName: name, destinationPath: folder })))
        return projectsApi.uploadFiles(projectId, files, folder || undefined)
      },
      'Failed to upload project files:',
      'Failed to upload files',
    )
  }

  // The file is sent as its s3Key, not as bytes. The filename isn't sent: it serves the question
  // about taken names and the outdating of cached content, so "logo.png" into "docs" concerns
  // "docs/logo.png".
  const promote = async ({ s3Key, filename }: ChatMediaDragPayload, folder: string) => {
    if (!projectId || view.isGitProject) return
    await add(
      [filename],
      folder,
      () => projectsApi.uploadFromChat(projectId, s3Key, folder || undefined),
      'Failed to save chat file to project:',
      'Failed to save file to project',
    )
  }

  /** A dialog shows the error as its own, so it begins and ends without one. */
  const showDialog = (request: FileDialogRequest | null) => {
    setFailure(undefined)
    setDialog(request)
  }
  return {
    dialog,
    question,
    openDialog: showDialog,
    closeDialog: () => showDialog(null),
    isMutating: running !== undefined,
    isUploading,
    uploads,
    error,
    createFolder,
    move,
    remove,
    upload,
    promote,
  }
}

/** Saves the file's very bytes under its name. */
export async function downloadProjectFile(file: ProjectFileRef): Promise<void> {
  const { filePath } = file
  try {
    const blob = await loadProjectBlob(file)
    // A file that neither check recognises is saved as plain text. Wrapping the blob changes its
    // type, not its bytes.
    const isTyped = isPreviewableFile(filePath) || isNeverPreviewable(filePath)
    saveFile(isTyped ? blob : new Blob([blob], { type: 'text/plain' }), baseNameOf(filePath))
  } catch (failure) {
    console.error('Failed to download file', failure)
    tellFailure("Couldn't download the file", failure)
  }
}
