import { isNeverPreviewable, isPreviewableFile } from '@/core/file-types'
import { ProjectTextFileEditor, type ProjectTextFileEditorProps } from '../editor/project-text-file-editor'
import { ProjectFilePreview } from './file-preview'
import { PreviewUnavailable } from './preview-states'

/** One file of a project, shown by what its name says that it is. */
export function ProjectFileView(props: ProjectTextFileEditorProps) {
  const { filePath, projectId, sessionId, fileSystemType, preferCloud } = props
  if (isNeverPreviewable(filePath)) return <PreviewUnavailable filePath={filePath} />
  if (isPreviewableFile(filePath))
    return <ProjectFilePreview {...{ projectId, filePath, sessionId, fileSystemType, preferCloud }} />
  return <ProjectTextFileEditor {...props} />
}
