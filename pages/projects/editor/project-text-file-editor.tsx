import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { MarkdownContent } from '@/chat/markup/markdown-content'
import { fileExtension, isCsvFile, isRenderedTextFile, isSvgFile, looksBinary } from '@/core/file-types'
import { editorLanguageForPath } from '@/core/markup/languages'
import { useLatest } from '@/core/use-latest'
import { onFileRefresh, useFileRefreshVersion } from '@/files/file-refresh'
import { fileKeyOf, type ProjectFileRef } from '@/files/project-file-access'
import { CsvTableView } from '../previews/csv-table-view'
import { SealedHtmlPreview, SvgPreviewFrame } from '../previews/document-frames'
import { PreviewStatus, PreviewUnavailable } from '../previews/preview-states'
import { baseNameOf } from '@/files/project-paths'
import type { RenderMode } from '../render-mode-toggle'
import { BothVersions } from '@/ui/editor/both-versions'
import { CodeDiffViewer } from './code-diff-viewer'
import { isEdited, isUndecodable, TextFile } from './text-file'
import { useChangeMarkers } from './use-change-markers'

export interface SaveState {
  isSaving: boolean
  error?: string | undefined
  /** Not while the user has to decide between two texts. */
  canSave: boolean
}

export interface ProjectTextFileEditorProps {
  file: ProjectFileRef
  /** For files that can be drawn as well as read. */
  viewMode: RenderMode
  /** Saves when it rises. */
  saveRequestId?: number
  onSaveStateChange?: (state: SaveState) => void
  onSaved?: () => void
}

const CHANGED = 'Somebody else has changed this file too.'

/** What the user types stays until it is saved or discarded, also while the file isn't shown. */
export const ProjectTextFileEditor = (props: ProjectTextFileEditorProps) => (
  <OpenTextFile key={fileKeyOf(props.file)} {...props} />
)

function OpenTextFile({ file: ref, viewMode, saveRequestId = 0, ...host }: ProjectTextFileEditorProps) {
  const { filePath, sessionId } = ref
  const key = fileKeyOf(ref)
  const version = useFileRefreshVersion(key)
  const latest = useLatest({ ref, ...host })

  const [file] = useState(() => new TextFile(key))
  const state = useSyncExternalStore(file.subscribe, file.getState)
  const { saved, current, isLoading, loadError, isSaving, saveError, isChangedElsewhere, isUndecided } = state
  useEffect(() => {
    const load = () => void file.load(ref)
    load()
    // Whoever comes back may have changed the file with another program.
    window.addEventListener('focus', load)
    const stop = onFileRefresh(key, load)
    return () => {
      window.removeEventListener('focus', load)
      stop()
    }
  }, [file, key, ref])

  const [{ save, keepMine }] = useState(() => {
    const tell = async (saving: Promise<boolean>) => {
      if (await saving) latest().onSaved?.()
    }
    return { save: () => tell(file.save(latest().ref)), keepMine: () => tell(file.keepMine(latest().ref)) }
  })
  const actedOn = useRef(saveRequestId)
  useEffect(() => {
    if (saveRequestId <= 0 || saveRequestId === actedOn.current) return
    actedOn.current = saveRequestId
    void save()
  }, [saveRequestId, save])

  const canSave = isEdited(state) && !isUndecided
  const error = saveError ?? (isChangedElsewhere && !isUndecided ? CHANGED : undefined)
  useEffect(
    () => latest().onSaveStateChange?.({ isSaving, error, canSave }),
    [latest, isSaving, error, canSave],
  )
  const changeMarkers = useChangeMarkers(ref, version, current)

  if (isLoading || loadError !== undefined) return <PreviewStatus error={loadError} />
  if (current === undefined) return null
  if (saved !== undefined && looksBinary(saved)) return <PreviewUnavailable filePath={filePath} />

  const isReadOnly = isUndecodable(state)
  const isInWorktree = Boolean(sessionId?.trim())
  return (
    <div className="flex size-full flex-col">
      {isUndecided && (
        <BothVersions
          what="this file"
          path={filePath}
          mine={current}
          theirs={saved ?? ''}
          onKeepMine={() => void keepMine()}
          onTakeTheirs={() => file.takeTheirs()}
        />
      )}
      {isReadOnly && (
        <p className="border-b px-3 py-1.5 text-sm text-muted-foreground">
          Some of this file is not UTF-8 text, so it can't be edited here.
        </p>
      )}
      <div className="min-h-0 flex-1">
        {viewMode === 'rendered' && isRenderedTextFile(filePath) ? (
          <DrawnText key={version} filePath={filePath} text={current} />
        ) : (
          <CodeDiffViewer
            content={current}
            language={editorLanguageForPath(filePath)}
            readOnly={isReadOnly}
            onChange={(text) => file.edit(text)}
            onSave={() => void save()}
            changeMarkers={changeMarkers}
            enableScmGutters={isInWorktree}
            label={baseNameOf(filePath)}
          />
        )}
      </div>
    </div>
  )
}

const isHtmlFile = (path: string): boolean => ['html', 'htm'].includes(fileExtension(path))

/** The text as what it describes, with what isn't saved yet. */
function DrawnText({ filePath, text }: { filePath: string; text: string }) {
  const name = baseNameOf(filePath)
  if (isHtmlFile(filePath)) return <SealedHtmlPreview content={text} title={name} />
  if (isSvgFile(filePath)) return <SvgPreviewFrame content={text} alt={name} />
  if (isCsvFile(filePath)) return <CsvTableView content={text} />
  return (
    <div className="size-full overflow-auto px-6 py-5">
      <MarkdownContent artifactsEnabled={false}>{text.replace(/^\uFEFF/, '')}</MarkdownContent>
    </div>
  )
}
