/*
 * Turns an artifact in a message into a button and keeps the matching record in the panel's store.
 * The card's properties, the conversation's place and the message's time are combined into one
 * record, or none if there is nothing to show. An effect stores that record whenever it changes
 * and may reveal it once; a click stores it again and opens it.
 */
import { AppWindow } from 'lucide-react'
import { useContext, useEffect, useMemo, useRef } from 'react'
import { ArtifactPanelStore } from '../place/artifact-panel'
import { type ConversationPlace, useConversationPlace } from '../place/conversation-place'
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
import { MarkdownContext } from './markdown-context'

interface ArtifactCardProps {
  identifier?: string | undefined
  type?: string | undefined
  title?: string | undefined
  /** A project file that the artifact shows. */
  file?: string | undefined
  language?: string | undefined
  content?: string | undefined
}

/**
 * A type read from the file's path wins if it is specific. Where the path yields just code or
 * plain text, the declared type is preferred, and the path's answer remains as the fallback.
 */
const typeOf = (type: string, filePath: string): string => {
  if (!filePath) return type || ARTIFACT_TYPES.PLAIN_TEXT
  const ofFile = artifactTypeForPath(filePath)
  const saysNothing = ofFile === ARTIFACT_TYPES.CODE || ofFile === ARTIFACT_TYPES.PLAIN_TEXT
  return saysNothing ? type || ofFile : ofFile
}

/**
 * SVG is tested first, so that it keeps its own name even if its type begins with "image/".
 * Otherwise "image/png" reads "Image" and "text/html" reads "html".
 */
const kindLabel = (type: string): string => {
  if (type === ARTIFACT_TYPES.SVG) return 'SVG'
  return type.startsWith('image/') ? 'Image' : type.replace(/^(?:text\/|application\/vnd\.)/, '')
}

function recordOf(
  card: ArtifactCardProps,
  { projectId, worktreeSessionId }: ConversationPlace,
  messageTimestamp: number,
): Artifact | null {
  const { identifier = 'artifact', content = '' } = card
  const filePath = relativePath(card.file ?? '')
  // A card with neither content nor a file has nothing to show, and the component then draws
  // nothing.
  if (!content && !filePath) return null

  const type = typeOf(card.type?.trim() ?? '', filePath)
  const title = shownFileName(card.title?.trim() || (filePath ? artifactTitleFromPath(filePath) : 'Artifact'))
  // The id depends on type and title, so both must be settled first. Content is not part of it:
  // text that grows updates the same record.
  return {
    id: artifactRecordId(identifier, type, title, messageTimestamp),
    identifier,
    type,
    title,
    content,
    projectId: projectId || undefined,
    filePath: filePath || undefined,
    fileSessionId: worktreeSessionId?.trim() || undefined,
    language: card.language?.trim() || undefined,
    lastUpdateTime: messageTimestamp,
  }
}

/** The file may still be on its way: its viewer waits for it instead of failing. */
const expectFile = ({ content, filePath, fileSessionId, projectId }: Artifact): void => {
  // Content that is already in the record needs no waiting, and without a project there is no
  // place to expect the file in.
  if (filePath && !content && projectId) markFileExpected(projectId, filePath, fileSessionId)
}

/** One line in a message for what lies in the panel beside the conversation, which it also puts there. */
export function ArtifactCard(card: ArtifactCardProps) {
  const place = useConversationPlace()
  const { artifactsEnabled, autoOpenArtifacts, messageTimestamp = 0 } = useContext(MarkdownContext)
  // The record is built anew at each render. Its JSON text serves as the memo key, so the object
  // keeps its identity until a value really changes; otherwise the effect below would run after
  // every render.
  const key = JSON.stringify(artifactsEnabled ? recordOf(card, place, messageTimestamp) : null)
  const record = useMemo(() => JSON.parse(key) as Artifact | null, [key])
  // Outlives changes of the record, so a card whose content is still growing reveals itself once
  // per mount and does not reopen a panel that was closed meanwhile.
  const hasOpened = useRef(false)

  useEffect(() => {
    if (!record) return
    const { setArtifact, autoRevealArtifact } = ArtifactPanelStore.getState()
    setArtifact(record)
    if (!autoOpenArtifacts || hasOpened.current) return
    hasOpened.current = true
    // The file is announced before the panel reveals it, so that the viewer already knows to wait.
    expectFile(record)
    autoRevealArtifact(record.id)
  }, [record, autoOpenArtifacts])

  if (!record) return null
  const open = () => {
    const { setArtifact, openArtifact } = ArtifactPanelStore.getState()
    expectFile(record)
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
