import { isNeverPreviewable, isPreviewableFile } from '@/core/file-types'
import { ProjectTextFileEditor, type ProjectTextFileEditorProps } from '../editor/project-text-file-editor'
import { ProjectFilePreview } from './file-preview'
import { PreviewUnavailable } from './preview-states'

/** One file of a project, shown by what its name says that it is. */
export function ProjectFileView(props: ProjectTextFileEditorProps) {
  const { file } = props
  if (isNeverPreviewable(file.filePath)) return <PreviewUnavailable filePath={file.filePath} />
  if (isPreviewableFile(file.filePath)) return <ProjectFilePreview file={file} />
  return <ProjectTextFileEditor {...props} />
}
