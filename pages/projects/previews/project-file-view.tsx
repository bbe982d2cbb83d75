/*
 * Picks one of three views from the file's path alone: the text editor, a preview, or a note that
 * no preview can be had. The editor is returned by itself, while the other two share a file bar
 * above the area that fills the rest.
 */
import { isNeverPreviewable, isPreviewableFile } from '@/core/file-types'
import type { ProjectFileRef } from '@/files/project-file-access'
import { FileBar } from '../editor/file-bar'
import { ProjectTextFileEditor } from '../editor/project-text-file-editor'
import { ProjectFilePreview } from './file-preview'
import { PreviewUnavailable } from './preview-states'

/** One open file of a project, shown by what its name says that it is. */
export function ProjectFileView({ file }: { file: ProjectFileRef }) {
  const { filePath } = file
  const isNeverShown = isNeverPreviewable(filePath)
  // A path that neither check knows is taken for text, so unknown extensions open in the editor.
  if (!isNeverShown && !isPreviewableFile(filePath)) return <ProjectTextFileEditor file={file} />
  return (
    <>
      <FileBar file={file} />
      <div className="min-h-0 flex-1">
        {isNeverShown ? <PreviewUnavailable filePath={filePath} /> : <ProjectFilePreview file={file} />}
      </div>
    </>
  )
}
