/*
 * Chooses how a project file is shown, and whether that takes its address or its bytes. A file of
 * the cloud is asked for its address and size first, unless its blob is cached: streamable kinds
 * play from the address, other files over the limit are refused, and the rest go the way of local
 * files. That way loads the whole blob, gives it the type that fits its name, makes an object URL
 * of it and hands both to the viewer for its kind. The refresh version goes into the request and
 * into the keys, so a changed file is loaded and mounted anew.
 */
import { useMemo } from 'react'
import { deployment } from '@/core/config'
import { isPdfFile, mimeTypeForPath, type PreviewKind, previewKind } from '@/core/file-types'
import { useAsyncValue } from '@/core/use-async-value'
import { projectBlobCache } from '@/files/file-contents'
import { useFileRefreshVersion } from '@/files/file-refresh'
import { canUseLocalProjectFiles } from '@/files/local-clone'
import {
  fileKeyOf,
  loadProjectBlob,
  openProjectBlob,
  type ProjectFileRef,
  useProjectFileUrl,
} from '@/files/project-file-access'
import { baseNameOf } from '@/files/project-paths'
import { useObjectUrl } from '@/ui/foreign-picture'
import { useNewerFile } from '../use-newer-file'
import { DocxPreview } from './docx-preview'
import { FontPreview } from './font-preview'
import { convertHeicToJpeg, convertTiffToPng } from './image-converters'
import { ConvertedImage, ImagePreview, PreviewStatus, PreviewUnavailable } from './preview-states'
import { SpreadsheetPreview } from './spreadsheet-preview'
import { isStreamableKind, StreamedFilePreview } from './streamed-file-preview'
import { ZipPreview } from './zip-preview'

interface FilePreviewProps {
  file: ProjectFileRef
  /** "application/pdf" shows the file as one, whatever its name says. */
  mediaType?: string | undefined
}

const PDF = 'application/pdf'

/**
 * The media type wins over the name. Null stands for a name of no known kind, which the viewer
 * tries as an image.
 */
const kindOf = ({ file, mediaType }: FilePreviewProps): PreviewKind | null =>
  mediaType === PDF ? 'pdf' : previewKind(file.filePath)

interface LoadedFile {
  blob: Blob
  url: string
}

/** The bytes under the type that the file's name promises, or else a browser would show them as something else. */
function typed(blob: Blob, { file, mediaType }: FilePreviewProps): Blob {
  const type = mediaType === PDF || isPdfFile(file.filePath) ? PDF : mimeTypeForPath(file.filePath)
  // The type of a blob can't be changed, so another one is made around it. A name without a known
  // type leaves the blob as it came.
  return type && blob.type !== type ? new Blob([blob], { type }) : blob
}

const loadFile = async (wanted: FilePreviewProps): Promise<Blob> =>
  typed(await openProjectBlob(wanted.file), wanted)

/**
 * Unequal sizes settle it without reading either blob; equal ones are compared byte by byte.
 */
const holdSame = async (one: Blob, other: Blob): Promise<boolean> => {
  if (one.size !== other.size) return false
  const [before, after] = await Promise.all([one.bytes(), other.bytes()])
  return before.every((byte, index) => byte === after[index])
}

/** Larger ones are read anew only when somebody says that they have changed. */
const LARGEST_LOOK = 10 * 1024 * 1024

const KEPT_BYTES = {
  // Undefined stands both for a file that isn't cached and for one above the limit; a blob of
  // exactly 10 MiB is still handed out.
  known: (key: string) => {
    const blob = projectBlobCache.get(key)
    return blob && blob.size <= LARGEST_LOOK ? blob : undefined
  },
  load: loadProjectBlob,
  isSame: holdSame,
}

/** Loads the whole file. */
function FilePreview(props: FilePreviewProps) {
  const { file, mediaType } = props
  const version = useFileRefreshVersion(fileKeyOf(file))
  // `loadFile` doesn't read the version. It is here so that a refresh makes a new object to load
  // for, while other renders keep the same one.
  const wanted = useMemo(() => ({ file, mediaType, version }), [file, mediaType, version])
  const { value: blob, error } = useAsyncValue(wanted, loadFile, 'Failed to load file')
  const url = useObjectUrl(blob)
  useNewerFile(file, KEPT_BYTES)
  if (!blob || !url) return <PreviewStatus error={error} />
  // With the version in the key, no state of the old viewer, such as an image that failed,
  // outlives a refresh.
  return <FileViewer key={`${file.filePath}|${version}`} {...{ blob, url }} {...props} />
}

function FileViewer({ blob, url, ...props }: LoadedFile & FilePreviewProps) {
  const name = baseNameOf(props.file.filePath)
  const kind = kindOf(props)
  // Streamable kinds leave here, so the switch below has only the others to cover.
  if (isStreamableKind(kind)) return <StreamedFilePreview kind={kind} url={url} title={name} />
  switch (kind) {
    case 'docx':
      return <DocxPreview blob={blob} />
    case 'spreadsheet':
      return <SpreadsheetPreview blob={blob} />
    case 'tiff':
      return <ConvertedImage blob={blob} alt={name} convert={convertTiffToPng} />
    case 'heic':
      return <ConvertedImage blob={blob} alt={name} convert={convertHeicToJpeg} />
    case 'font':
      return <FontPreview blob={blob} name={name} />
    case 'zip':
      return <ZipPreview blob={blob} />
    case 'image':
    // An unknown kind is tried as an image, and if the browser can't draw it, that preview shows
    // an error.
    case null:
      return <ImagePreview src={url} alt={name} />
  }
}

const PREVIEW_SIZE_LIMIT_BYTES = 50 * 1024 * 1024

/** The page's policy refuses frames from elsewhere, so such a file has to be loaded whole. */
const mayFrame = (url: string) => deployment.fileOrigins.includes(new URL(url, location.href).origin)

/** Shows large recordings and PDF files from their address, and refuses to load other large files. */
function CloudFilePreview(props: FilePreviewProps) {
  const { projectId, filePath } = props.file
  const key = fileKeyOf(props.file)
  const version = useFileRefreshVersion(key)
  const kind = kindOf(props)
  // A cached blob needs no address, so none is asked for and the file is shown from its bytes.
  const isLoaded = projectBlobCache.has(key)
  const { data: record, isError, refetch } = useProjectFileUrl(projectId, filePath, version, !isLoaded)

  if (isLoaded || isError) return <FilePreview {...props} />
  if (!record) return <PreviewStatus />
  // This comes before the check of the size, so a recording of 2 GB still plays. A PDF from an
  // origin that may not be framed falls through: one of 20 MiB is loaded whole, one of 60 MiB is
  // refused.
  if (record.url && isStreamableKind(kind) && (kind !== 'pdf' || mayFrame(record.url)))
    return (
      <StreamedFilePreview
        key={`${filePath}|${version}`}
        kind={kind}
        url={record.url}
        title={baseNameOf(filePath)}
        onExpired={() => void refetch()}
      />
    )
  if (record.size_bytes > PREVIEW_SIZE_LIMIT_BYTES)
    return <PreviewUnavailable filePath={filePath} description="This file is too large to preview here." />
  return <FilePreview {...props} />
}

/** A file of a kind that has a preview, from wherever it is best read. */
export function ProjectFilePreview(props: FilePreviewProps) {
  const { sessionId, preferCloud } = props.file
  // A file of a session is never read this way, and a blank session id counts as none. Without a
  // session, the cloud is used when it is preferred or when local files can't be read.
  const isOfCloud = !sessionId?.trim() && (preferCloud === true || !canUseLocalProjectFiles())
  return isOfCloud ? <CloudFilePreview {...props} /> : <FilePreview {...props} />
}
