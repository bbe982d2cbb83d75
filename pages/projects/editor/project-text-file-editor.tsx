/*
 * Shows one text file of a project for editing or drawn as what it describes, with a bar, a line
 * for errors and, in a conflict, the choice between both versions. The text and its state live in
 * a TextFile: typing and saving go into it, and each change of its state renders the component
 * again. Refreshes, touched files and drafts from other views reach it through the subscriptions
 * of one effect. A save that went through makes the project's files reload.
 */
import { Save } from 'lucide-react'
import { type ReactNode, useEffect, useState, useSyncExternalStore } from 'react'
import { MarkdownContent } from '@/chat/markup/markdown-content'
import { onFilesTouched, reloadProjectFilesSilently } from '@/chat/place/selected-project-files'
import { fileExtension, isCsvFile, isRenderedTextFile, isSvgFile, looksBinary } from '@/core/file-types'
import { editorLanguageForPath } from '@/core/markup/languages'
import { projectFileDrafts } from '@/files/file-drafts'
import { onFileRefresh, useFileRefreshVersion } from '@/files/file-refresh'
import { fileKeyOf, type ProjectFileRef } from '@/files/project-file-access'
import { Button } from '@/ui/button'
import { projectView } from '@/workspace/project-view'
import { CsvTableView } from '../previews/csv-table-view'
import { HtmlPreviewFrame, SvgPreviewFrame } from '../previews/document-frames'
import { PreviewStatus, PreviewUnavailable } from '../previews/preview-states'
import { baseNameOf } from '@/files/project-paths'
import { BothVersions } from '@/ui/editor/both-versions'
import { CodeDiffViewer } from './code-diff-viewer'
import { FileBar } from './file-bar'
import { isEdited, isUndecodable, TextFile } from './text-file'
import { useChangeMarkers } from './use-change-markers'
import { FailureLine } from '@/ui/states'

const CHANGED = 'Somebody else has changed this file too.'

/** What the user types stays until it is saved or discarded, also while the file isn't shown. */
export const ProjectTextFileEditor = ({ file }: { file: ProjectFileRef }) => (
  <OpenTextFile key={fileKeyOf(file)} file={file} />
)

function OpenTextFile({ file: ref }: { file: ProjectFileRef }) {
  const { filePath, sessionId } = ref
  const key = fileKeyOf(ref)
  const version = useFileRefreshVersion(key)
  const { viewMode } = projectView()

  // The initializer runs only on mounting, so a TextFile stays bound to its first key. That holds
  // because ProjectTextFileEditor gives each file its own React key, which makes another file a
  // new component.
  const [file] = useState(() => new TextFile(key))
  // getState hands out the same object until a change replaces it, as useSyncExternalStore
  // requires: a new object at each call would render without end.
  const state = useSyncExternalStore(file.subscribe, file.getState)
  const { saved, current, isLoading, loadError, isSaving, saveError, isChangedElsewhere, isUndecided } = state
  useEffect(() => {
    const load = () => void file.load(ref)
    load()
    // The first two read the file again, the third only takes over the draft. A new `ref` object
    // for the same file stops all three and loads once more, which costs a read but no typed text,
    // as load leaves that alone.
    const stops = [onFileRefresh(key, load), onFilesTouched(load), projectFileDrafts.subscribe(file.follow)]
    return () => {
      for (const stop of stops) stop()
    }
  }, [file, key, ref])

  // A refused save answers false and has written nothing, so there is nothing to reload.
  const follow = async (saving: Promise<boolean>) => {
    if (await saving) reloadProjectFilesSilently()
  }
  const save = () => void follow(file.save(ref))
  const isDrawn = viewMode === 'rendered' && isRenderedTextFile(filePath)
  const canSave = isEdited(state) && !isUndecided
  // A failed save comes before the mere warning. Once the user has to decide, BothVersions stands
  // above the text and the warning gives way to it.
  const error = saveError ?? (isChangedElsewhere && !isUndecided ? CHANGED : undefined)
  const changeMarkers = useChangeMarkers(ref, version, current)

  const content = (): ReactNode => {
    // A load that fails while a draft exists sets saveError and not loadError, so the user's text
    // gets past this line and still shows.
    if (isLoading || loadError !== undefined) return <PreviewStatus error={loadError} />
    if (current === undefined) return null
    // Judged by what the file holds, not by `current`: nothing the user types can take the editor
    // away. The check for undecodable text below goes by `saved` too.
    if (saved !== undefined && looksBinary(saved)) return <PreviewUnavailable filePath={filePath} />
    const isReadOnly = isUndecodable(state)
    return (
      <>
        {isUndecided && (
          <BothVersions
            what="this file"
            path={filePath}
            mine={current}
            theirs={saved ?? ''}
            onKeepMine={() => void follow(file.keepMine(ref))}
            onTakeTheirs={() => file.takeTheirs()}
          />
        )}
        {isReadOnly && (
          <p className="border-b px-3 py-1.5 text-sm text-muted-foreground">
            Some of this file is not UTF-8 text, so it can't be edited here.
          </p>
        )}
        <div className="min-h-0 flex-1">
          {isDrawn ? (
            <DrawnText key={version} filePath={filePath} text={current} />
          ) : (
            <CodeDiffViewer
              content={current}
              language={editorLanguageForPath(filePath)}
              readOnly={isReadOnly}
              onChange={(text) => file.edit(text)}
              onSave={save}
              changeMarkers={changeMarkers}
              enableScmGutters={Boolean(sessionId?.trim())}
              label={baseNameOf(filePath)}
            />
          )}
        </div>
      </>
    )
  }
  // The bar and the error stand outside content(), so they also show while the file loads or can't
  // be shown. A drawn file has a Save button only while it holds unsaved text.
  return (
    <>
      <FileBar file={ref}>
        {(!isDrawn || isEdited(state)) && (
          <Button
            variant={canSave ? 'primary' : 'ghost'}
            icon={<Save />}
            busy={isSaving}
            disabled={!canSave && !isSaving}
            title="Save (⌘S / Ctrl+S)"
            onClick={save}
          >
            Save
          </Button>
        )}
      </FileBar>
      <FailureLine className="border-b px-3 py-1.5">{error}</FailureLine>
      <div className="flex min-h-0 flex-1 flex-col">{content()}</div>
    </>
  )
}

const isHtmlFile = (path: string): boolean => ['html', 'htm'].includes(fileExtension(path))

/** The text as what it describes, with what isn't saved yet. */
function DrawnText({ filePath, text }: { filePath: string; text: string }) {
  const name = baseNameOf(filePath)
  if (isHtmlFile(filePath)) return <HtmlPreviewFrame content={text} title={name} />
  if (isSvgFile(filePath)) return <SvgPreviewFrame content={text} alt={name} />
  if (isCsvFile(filePath)) return <CsvTableView content={text} />
  // Whatever isRenderedTextFile lets through without a branch above ends up here as Markdown. A
  // leading byte order mark is cut off for display only, as it would stand before the first
  // Markdown sign; the text to be saved keeps it.
  return (
    <div className="size-full overflow-auto px-6 py-5">
      <MarkdownContent artifactsEnabled={false}>{text.replace(/^\uFEFF/, '')}</MarkdownContent>
    </div>
  )
}
