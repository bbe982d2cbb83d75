/*
 * Shows an image from a project file or from the artifact's own text, with a link to download it.
 * The file is loaded as a blob and shown through an object URL, and a new refresh version of the
 * file loads it again.
 */
import { useAsyncValue } from '@/core/use-async-value'
import { Download } from 'lucide-react'
import { useMemo } from 'react'
import type { Artifact } from '@/core/artifacts'
import { isImageFile } from '@/core/file-types'
import { buttonClass } from '@/ui/button'
import { useObjectUrl } from '@/ui/foreign-picture'
import { useFileRefreshVersion } from '@/files/file-refresh'
import { fileKeyOf, loadProjectBlob, type ProjectFileRef } from '@/files/project-file-access'
import { ImagePreview, PreviewStatus } from '../previews/preview-states'
import { artifactFileName, artifactImageSource } from './artifact-kinds'
import { useArtifactFile } from './use-artifact-file-content'

interface ImageArtifactViewProps {
  artifact: Pick<Artifact, 'title' | 'content' | 'filePath' | 'fileSessionId'>
  projectId?: string | undefined
}

/** An agent may still be writing the file. */
async function loadImage(file: ProjectFileRef | undefined): Promise<Blob | undefined> {
  // Without a file there is nothing to request, and the view falls back to the text.
  if (!file) return undefined
  const blob = await loadProjectBlob({ ...file, expectSoon: true })
  // An empty or generic type says nothing about the content. A 'photo.png' that arrives so is
  // wrapped as 'image/png', while a blob marked 'image/webp' passes unchanged.
  const isTyped = blob.type !== '' && blob.type !== 'application/octet-stream'
  return isTyped || !isImageFile(file.filePath) ? blob : new Blob([blob], { type: 'image/png' })
}

export function ImageArtifactView({ artifact, projectId }: ImageArtifactViewProps) {
  const { title, content, filePath = '' } = artifact
  const known = useArtifactFile(artifact, projectId)
  // Hooks must run on each render, so an empty key stands in when there is no file.
  const version = useFileRefreshVersion(known ? fileKeyOf(known) : '')
  // A new version makes a new request.
  const file = useMemo(() => known && { ...known, version }, [known, version])
  const { value: blob, error } = useAsyncValue(file, loadImage, 'Failed to load image')
  const loaded = useObjectUrl(blob)
  const held = useMemo(() => artifactImageSource(content), [content])
  // The file wins over an image held in the text, which can show while the file is loading or
  // after it has failed.
  const source = loaded ?? held
  const name = artifactFileName(filePath)
  const alt = title || name || 'Image'

  if (source)
    return (
      <div className="relative size-full">
        <ImagePreview src={source} alt={alt} />
        <a
          href={source}
          download={name || alt}
          target="_blank"
          rel="noreferrer"
          className={`${buttonClass({ size: 'sm' })} absolute right-3 bottom-3`}
        >
          <Download />
          Download
        </a>
      </div>
    )
  // Without a file to load, the status gets a message at once instead of seeming to load forever.
  // With one, it gets the load's own error, if there is one.
  const missing = filePath && !projectId ? 'Select a project to load this image.' : 'No image content.'
  return <PreviewStatus loading="Loading image…" error={file ? error : missing} />
}
