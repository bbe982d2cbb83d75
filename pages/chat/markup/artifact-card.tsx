import { AppWindow } from 'lucide-react'
import { useEffect, useMemo, useRef } from 'react'
import { ArtifactPanelStore } from '../place/artifact-panel'
import {
  type Artifact,
  ARTIFACT_TYPES,
  artifactRecordId,
  artifactTitleFromPath,
  artifactTypeForPath,
} from '@/core/artifacts'
import { shownFileName } from '@/core/markup/shown-file-name'
import { markFileExpected } from '@/files/file-refresh'
import { relativePath } from '@/files/project-paths'

export interface ArtifactCardProps {
  identifier?: string | undefined
  type?: string | undefined
  title?: string | undefined
  /** A project file that the artifact shows. */
  file?: string | undefined
  language?: string | undefined
  content?: string | undefined
  enabled?: boolean
  /** Opens the panel by itself, once. */
  autoOpen?: boolean
  messageTimestamp?: number | undefined
  projectId?: string | undefined
  sessionId?: string | undefined
}

const typeOf = (type: string, filePath: string): string => {
  if (!filePath) return type || ARTIFACT_TYPES.PLAIN_TEXT
  const ofFile = artifactTypeForPath(filePath)
  const saysNothing = ofFile === ARTIFACT_TYPES.CODE || ofFile === ARTIFACT_TYPES.PLAIN_TEXT
  return saysNothing ? type || ofFile : ofFile
}

const kindLabel = (type: string): string => {
  if (type === ARTIFACT_TYPES.SVG) return 'SVG'
  return type.startsWith('image/') ? 'Image' : type.replace(/^(?:text\/|application\/vnd\.)/, '')
}

function recordOf(card: ArtifactCardProps): Artifact | null {
  const { content = '' } = card
  const filePath = relativePath(card.file ?? '')
  if (!content && !filePath) return null

  const { identifier = 'artifact', messageTimestamp = 0 } = card
  const type = typeOf(card.type?.trim() ?? '', filePath)
  const title = shownFileName(card.title?.trim() || (filePath ? artifactTitleFromPath(filePath) : 'Artifact'))
  const language = card.language?.trim()
  const fileSessionId = card.sessionId?.trim()
  return {
    id: artifactRecordId(identifier, type, title, messageTimestamp),
    identifier,
    type,
    title,
    content,
    ...(card.projectId ? { projectId: card.projectId } : {}),
    ...(filePath ? { filePath } : {}),
    ...(fileSessionId ? { fileSessionId } : {}),
    ...(language ? { language } : {}),
    lastUpdateTime: messageTimestamp,
  }
}

/** The file may still be on its way: its viewer waits for it instead of failing. */
const expectFile = ({ content, filePath, fileSessionId }: Artifact, projectId: string | undefined): void => {
  if (filePath && !content && projectId) markFileExpected(projectId, filePath, fileSessionId)
}

/** One line in a message for what lies in the panel beside the conversation, which it also puts there. */
export function ArtifactCard({ enabled = true, autoOpen = false, ...card }: ArtifactCardProps) {
  const { projectId } = card
  const key = JSON.stringify(enabled ? recordOf(card) : null)
  const record = useMemo(() => JSON.parse(key) as Artifact | null, [key])
  const hasOpened = useRef(false)

  useEffect(() => {
    if (!record) return
    const { setArtifact, autoRevealArtifact } = ArtifactPanelStore.getState()
    setArtifact(record)
    if (!autoOpen || hasOpened.current) return
    hasOpened.current = true
    expectFile(record, projectId)
    autoRevealArtifact(record.id)
  }, [record, autoOpen, projectId])

  if (!record) return null
  const open = () => {
    const { setArtifact, openArtifact } = ArtifactPanelStore.getState()
    expectFile(record, projectId)
    setArtifact(record, { fromUser: true })
    openArtifact(record.id)
  }
  return (
    <button
      type="button"
      title={`${record.title} (${kindLabel(record.type)}) · Click to preview`}
      onClick={open}
      className="my-1 inline-flex h-9 max-w-full min-w-0 items-center gap-2 rounded-lg border border-border bg-surface-raised px-3 align-middle text-sm font-medium text-foreground hover:border-border-strong hover:bg-hover"
    >
      <AppWindow className="text-primary" />
      <span className="truncate">{record.title}</span>
    </button>
  )
}
