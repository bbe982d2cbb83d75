/** What an artifact is, by its type, its file and what it holds. */
import type { FileConflict } from '@/chat/engine/message/chat-message'
import { extractInlineImages, toImageDataUrl } from '@/chat/media/inline-images'
import { type Artifact, ARTIFACT_TYPES, artifactTypeForPath } from '@/core/artifacts'
import { isCsvFile, isPdfFile, previewKind } from '@/core/file-types'
import { decodePercentEscapes } from '@/core/markup/links'

type With<Member extends keyof Artifact> = Artifact & Required<Pick<Artifact, Member>>

export const isConflictArtifact = (
  artifact: Artifact,
): artifact is With<'conflictProjectId'> & { conflicts: readonly FileConflict[] } =>
  artifact.type === ARTIFACT_TYPES.CONFLICT &&
  Boolean(artifact.conflictProjectId && artifact.conflicts?.length)

export const isScheduleArtifact = (artifact: Artifact): artifact is With<'scheduleId'> =>
  artifact.type === ARTIFACT_TYPES.SCHEDULE && Boolean(artifact.scheduleId)

export const isFlowArtifact = (artifact: Artifact): artifact is With<'flowId'> =>
  artifact.type === ARTIFACT_TYPES.FLOW && Boolean(artifact.flowId)

export const isCanvasArtifact = (artifact: Artifact): artifact is With<'canvasId'> =>
  artifact.type === ARTIFACT_TYPES.APP && Boolean(artifact.canvasId)

export const isPullRequestArtifact = (artifact: Artifact): artifact is With<'prProjectId' | 'prSessionId'> =>
  artifact.type === ARTIFACT_TYPES.PR && Boolean(artifact.prProjectId && artifact.prSessionId)

export const isInstructionsArtifact = (artifact: Artifact): artifact is With<'instructionsProjectId'> =>
  artifact.type === ARTIFACT_TYPES.INSTRUCTIONS && Boolean(artifact.instructionsProjectId)

export const isPdfArtifact = ({ type, filePath = '' }: Artifact): boolean =>
  type === ARTIFACT_TYPES.PDF || isPdfFile(filePath)

/** The file shows as it is, not as a text. Plain images have a view of their own. */
export const isPreviewableArtifact = (artifact: Artifact): boolean => {
  const kind = previewKind(artifact.filePath ?? '')
  return isPdfArtifact(artifact) || (kind !== null && kind !== 'image')
}

export const isCsvArtifact = ({ type, language, filePath = '', title }: Artifact): boolean =>
  type === ARTIFACT_TYPES.CSV || language?.toLowerCase() === 'csv' || isCsvFile(filePath) || isCsvFile(title)

const GENERIC_TYPES: readonly string[] = [ARTIFACT_TYPES.CODE, ARTIFACT_TYPES.PLAIN_TEXT]

/** A file's name tells more than the type it was announced with, unless all it tells is that it is a text. */
export const effectiveArtifactType = ({ type, filePath }: Pick<Artifact, 'type' | 'filePath'>): string => {
  const ofPath = filePath ? artifactTypeForPath(filePath) : undefined
  if (ofPath && !GENERIC_TYPES.includes(ofPath)) return ofPath
  const isNamed = type !== '' && type !== ARTIFACT_TYPES.PLAIN_TEXT
  return isNamed ? type : (ofPath ?? ARTIFACT_TYPES.PLAIN_TEXT)
}

/** Paths come from messages too, where they may be written as in an address. */
export const artifactFileName = (path: string): string =>
  decodePercentEscapes(path.slice(path.lastIndexOf('/') + 1))

/** The image that a text is, or else holds. */
export const artifactImageSource = (content: string): string | undefined =>
  toImageDataUrl(content) ?? extractInlineImages(content).dataUrls[0]

/** The text is an image and nothing else: a page or a document may hold one among its words. */
export const isImageText = (content: string): boolean =>
  artifactImageSource(content) !== undefined && extractInlineImages(content).cleanedText === ''
