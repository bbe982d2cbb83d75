/** What agents hand over beside a conversation: documents, diagrams, code, apps, each under a type of its own. */
import { fileExtension, isImageFile, mimeTypeForPath } from './file-types'
import { lookUp } from './look-up'

export const ARTIFACT_TYPES = {
  HTML: 'text/html',
  SVG: 'image/svg+xml',
  MARKDOWN: 'text/markdown',
  MARKDOWN_SHORT: 'text/md',
  MERMAID: 'application/vnd.mermaid',
  REACT: 'application/vnd.react',
  PLAIN_TEXT: 'text/plain',
  CSV: 'text/csv',
  PDF: 'application/pdf',
  CODE: 'application/vnd.code',
  CONFLICT: 'application/vnd.orvel.conflict',
  SCHEDULE: 'application/vnd.orvel.schedule',
  FLOW: 'application/vnd.orvel.flow',
  PR: 'application/vnd.orvel.pull-request',
  APP: 'application/vnd.orvel.app',
  INSTRUCTIONS: 'application/vnd.orvel.project-instructions',
} as const

export type ArtifactType = (typeof ARTIFACT_TYPES)[keyof typeof ARTIFACT_TYPES]

interface ArtifactLike {
  type: string
  filePath?: string | undefined
  title?: string | undefined
}

/** An SVG is drawn from its source, so it never counts as an image. */
export const isImageArtifact = ({ type, filePath = '', title = '' }: ArtifactLike): boolean =>
  type !== ARTIFACT_TYPES.SVG && (type.startsWith('image/') || isImageFile(filePath) || isImageFile(title))

/** The key under which the artifact panel keeps what belongs to one conversation. */
export const artifactThreadKey = (scope: string, threadId: string): string => `${scope}:${threadId}`

/** One tab of the artifact panel. Kinds with a viewer of their own carry the ids that it loads by. */
export interface Artifact {
  id: string
  /** The artifact's own name where it came from. */
  identifier: string
  type: string
  title: string
  content: string
  /** That of its conversation; without one, the selected project counts. */
  projectId?: string
  filePath?: string
  /** The git session whose worktree holds the file. */
  fileSessionId?: string
  language?: string
  /** Milliseconds since the epoch; a newer record replaces an older one. */
  lastUpdateTime: number
  prProjectId?: string
  prSessionId?: string
  canvasId?: string
  scheduleId?: string
  scheduleSelectedRunId?: string
  flowId?: string
  instructionsProjectId?: string
  conflicts?: readonly unknown[]
  conflictProjectId?: string
  conflictMessageId?: string
  conflictSessionId?: string
  /** The conflict that the viewer shows first. */
  conflictFocusKey?: string
}

/** What the panel remembers of one conversation. */
export interface ArtifactSlot {
  artifacts: ReadonlyMap<string, Artifact>
  dismissedArtifactIds: ReadonlySet<string>
  autoRevealAttemptedIds: ReadonlySet<string>
  /** Came while somebody was writing in the panel's place: they show as tabs there until one is opened. */
  waitingArtifactIds: ReadonlySet<string>
  currentArtifactId: string | null
  panelOpen: boolean
}

export const emptyArtifactSlot = (): ArtifactSlot => ({
  artifacts: new Map(),
  dismissedArtifactIds: new Set(),
  autoRevealAttemptedIds: new Set(),
  waitingArtifactIds: new Set(),
  currentArtifactId: null,
  panelOpen: false,
})

/** The panel's id of an artifact block in a message. */
export const artifactRecordId = (identifier: string, type: string, title: string, timestamp = 0): string =>
  `${timestamp}_${identifier}_${type}_${title}`.replaceAll(/\s+/g, '_').toLowerCase()

export const artifactTitleFromPath = (path: string): string => {
  const name = path.replaceAll(/^\/+|\/+$/g, '')
  return name.slice(name.lastIndexOf('/') + 1) || name || 'Artifact'
}

/** Those that no MIME type tells. */
const TYPES_BY_EXTENSION: Readonly<Record<string, string>> = {
  mmd: ARTIFACT_TYPES.MERMAID,
  tsx: ARTIFACT_TYPES.REACT,
  jsx: ARTIFACT_TYPES.REACT,
}
const TYPES: ReadonlySet<string> = new Set(Object.values(ARTIFACT_TYPES))

export const artifactTypeForPath = (path: string): string => {
  const type = lookUp(TYPES_BY_EXTENSION, fileExtension(path)) ?? mimeTypeForPath(path)
  return type && (TYPES.has(type) || isImageFile(path)) ? type : ARTIFACT_TYPES.CODE
}
