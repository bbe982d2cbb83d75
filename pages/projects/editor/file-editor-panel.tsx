import {
  AppWindow,
  ArrowLeft,
  FileImage,
  FileSpreadsheet,
  FileText,
  FileType,
  ListX,
  Save,
} from 'lucide-react'
import { type KeyboardEventHandler, type PointerEventHandler, useState, useSyncExternalStore } from 'react'
import { useArtifactPanel } from '@/chat/place/artifact-panel'
import {
  fileExtension,
  isCsvFile,
  isImageFile,
  isNeverPreviewable,
  isPdfFile,
  isPreviewableFile,
  isRenderedTextFile,
  isSvgFile,
} from '@/core/file-types'
import { lookUp } from '@/core/look-up'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { ConfirmDialog } from '@/ui/confirm-dialog'
import { IconButton } from '@/ui/icon-button'
import { fileTabKey, type ProjectFileTab } from '@/workspace/file-tabs'
import { FILE_VIEWER_MAX_WIDTH, FILE_VIEWER_MIN_WIDTH } from '@/workspace/layout-constants'
import { discardProjectFileDraft, projectFileDrafts } from '@/files/file-drafts'
import { fileKeyOf, useProjectFileRef } from '@/files/project-file-access'
import { ProjectFileView } from '../previews/project-file-view'
import { baseNameOf } from '@/files/project-paths'
import { type RenderMode, RenderModeToggle } from '../render-mode-toggle'
import { type PanelTab, TabbedPanel } from '../tabbed-panel'
import { FileVersionHistoryPopover } from '../tree/file-versions'
import type { SaveState } from './project-text-file-editor'

interface FileEditorPanelProps {
  projectId: string
  tabs: readonly ProjectFileTab[]
  /** Its key. */
  activeTab: string | null
  onTabChange: (key: string) => void
  onCloseTab: (key: string) => void
  onCloseAll: () => void
  onBack: () => void
  viewerWidth: number
  isResizingViewer: boolean
  onResizePointerDown: PointerEventHandler<HTMLElement>
  onResizeKeyDown: KeyboardEventHandler<HTMLElement>
  viewMode: RenderMode
  onViewModeChange: (mode: RenderMode) => void
  /** For projects whose files are kept in a store with versions. */
  showVersionHistory?: boolean
  fileSystemType?: string | undefined
  onFileSaved?: (file: Pick<ProjectFileTab, 'filePath' | 'sessionId'>) => void
}

const LANGUAGES: Readonly<Record<string, string>> = {
  JavaScript: 'js mjs cjs',
  JSX: 'jsx',
  TypeScript: 'ts',
  TSX: 'tsx',
  HTML: 'html htm',
  CSS: 'css',
  SCSS: 'scss',
  Less: 'less',
  XML: 'xml',
  SVG: 'svg',
  JSON: 'json',
  YAML: 'yaml yml',
  SQL: 'sql',
  Rust: 'rs',
  Go: 'go',
  Java: 'java',
  Kotlin: 'kt kts',
  C: 'c',
  'C++': 'cpp hpp',
  'C/C++': 'h',
  'C#': 'cs',
  PHP: 'php',
  Python: 'py pyw',
  Ruby: 'rb',
  Shell: 'sh bash zsh',
  Markdown: 'md mdx',
  Swift: 'swift',
  Dart: 'dart',
  Lua: 'lua',
  R: 'r',
  GraphQL: 'graphql gql',
  Protobuf: 'proto',
  HCL: 'tf hcl',
  CSV: 'csv',
  PDF: 'pdf',
  PNG: 'png',
  JPEG: 'jpg jpeg',
  GIF: 'gif',
  WebP: 'webp',
}

/** By extension, what stands beside a file's name. */
const FILE_LANGUAGE_BADGES: Readonly<Record<string, string>> = Object.fromEntries(
  Object.entries(LANGUAGES).flatMap(([name, extensions]) =>
    extensions.split(' ').map((extension) => [extension, name]),
  ),
)

function fileIcon(path: string) {
  if (isImageFile(path) || isSvgFile(path)) return <FileImage />
  if (isPdfFile(path)) return <FileType />
  return isCsvFile(path) ? <FileSpreadsheet /> : <FileText />
}

const CLEAN: SaveState = { isSaving: false, canSave: false }

/** What closes once the user agrees to lose what isn't saved. */
type Closing = { tab: ProjectFileTab } | 'all'

/** The tabs whose files hold words that aren't saved, whether they are shown or not. */
function useUnsaved(projectId: string, tabs: readonly ProjectFileTab[]): ReadonlySet<string> {
  const isUnsaved = (tab: ProjectFileTab) => projectFileDrafts.has(fileKeyOf({ projectId, ...tab }))
  const marks = useSyncExternalStore(projectFileDrafts.subscribe, () =>
    tabs.map((tab) => (isUnsaved(tab) ? '•' : '-')).join(''),
  )
  return new Set(tabs.filter((_tab, index) => marks[index] === '•').map(fileTabKey))
}

/** What agents have handed over while somebody was writing here. */
function useWaitingArtifacts() {
  const { artifacts, waitingArtifactIds, openArtifact, closeTab } = useArtifactPanel()
  const tabs = [...artifacts.values()]
    .filter(({ id }) => waitingArtifactIds.has(id))
    .map(({ id: key, title }): PanelTab => ({ key, icon: <AppWindow />, name: title, title }))
  return { tabs, isOne: (key: string) => waitingArtifactIds.has(key), open: openArtifact, close: closeTab }
}

/** The open files of a project. */
export function FileEditorPanel({
  projectId,
  tabs,
  activeTab,
  onTabChange,
  onCloseTab,
  onCloseAll,
  onBack,
  viewerWidth,
  isResizingViewer,
  onResizePointerDown,
  onResizeKeyDown,
  viewMode,
  onViewModeChange,
  showVersionHistory = true,
  fileSystemType,
  onFileSaved,
}: FileEditorPanelProps) {
  const unsaved = useUnsaved(projectId, tabs)
  const [closing, setClosing] = useState<Closing | null>(null)
  const waiting = useWaitingArtifacts()

  if (tabs.length === 0) return null
  const active = tabs.find((tab) => fileTabKey(tab) === activeTab)

  const discard = (tab: ProjectFileTab) => discardProjectFileDraft(projectId, tab.filePath, tab.sessionId)
  const close = (what: Closing) => {
    if (what === 'all') {
      tabs.forEach(discard)
      onCloseAll()
    } else {
      discard(what.tab)
      onCloseTab(fileTabKey(what.tab))
    }
  }
  const askToClose = (what: Closing) => {
    const isLoss = (what === 'all' ? tabs : [what.tab]).some((tab) => unsaved.has(fileTabKey(tab)))
    if (isLoss) setClosing(what)
    else close(what)
  }

  return (
    <>
      <TabbedPanel
        label="Files"
        tabs={[...tabs.map((tab) => tabOf(tab, unsaved.has(fileTabKey(tab)))), ...waiting.tabs]}
        activeTab={active ? fileTabKey(active) : null}
        onTabChange={(key) => (waiting.isOne(key) ? waiting.open(key) : onTabChange(key))}
        onCloseTab={(key) => {
          if (waiting.isOne(key)) waiting.close(key)
          const tab = tabs.find((one) => fileTabKey(one) === key)
          if (tab) askToClose({ tab })
        }}
        leading={
          <IconButton label="Back to files" onClick={onBack}>
            <ArrowLeft />
          </IconButton>
        }
        trailing={
          <IconButton label="Close all files" tooltip="Close all" onClick={() => askToClose('all')}>
            <ListX />
          </IconButton>
        }
        resize={{
          name: 'file viewer',
          width: viewerWidth,
          min: FILE_VIEWER_MIN_WIDTH,
          max: FILE_VIEWER_MAX_WIDTH,
          isResizing: isResizingViewer,
          onPointerDown: onResizePointerDown,
          onKeyDown: onResizeKeyDown,
        }}
      >
        {active && (
          <OpenFile
            key={`${projectId}|${fileTabKey(active)}`}
            projectId={projectId}
            tab={active}
            isUnsaved={unsaved.has(fileTabKey(active))}
            {...{ viewMode, onViewModeChange, showVersionHistory, fileSystemType, onFileSaved }}
          />
        )}
      </TabbedPanel>
      <ConfirmDialog
        open={closing !== null}
        onOpenChange={(isOpen) => !isOpen && setClosing(null)}
        title="Unsaved changes"
        description={
          closing === 'all'
            ? 'Some open files have unsaved changes. Close all and discard them?'
            : 'This file has unsaved changes. Close and discard them?'
        }
        confirmLabel="Discard"
        danger
        onConfirm={() => {
          if (closing) close(closing)
        }}
      />
    </>
  )
}

function tabOf(tab: ProjectFileTab, isUnsaved: boolean): PanelTab {
  const { filePath, sessionId } = tab
  return {
    key: fileTabKey(tab),
    icon: fileIcon(filePath),
    name: baseNameOf(filePath),
    title: sessionId ? `${filePath} (worktree)` : filePath,
    badge: sessionId ? 'WT' : lookUp(FILE_LANGUAGE_BADGES, fileExtension(filePath)),
    isUnsaved,
  }
}

interface OpenFileProps extends Pick<
  FileEditorPanelProps,
  'projectId' | 'viewMode' | 'onViewModeChange' | 'showVersionHistory' | 'fileSystemType' | 'onFileSaved'
> {
  tab: ProjectFileTab
  isUnsaved: boolean
}

function OpenFile({
  projectId,
  tab,
  isUnsaved,
  viewMode,
  onViewModeChange,
  showVersionHistory,
  fileSystemType,
  onFileSaved,
}: OpenFileProps) {
  const { filePath, sessionId } = tab
  const file = useProjectFileRef({ projectId, fileSystemType, ...tab })
  const [saveRequestId, setSaveRequestId] = useState(0)
  const [{ isSaving, error, canSave }, setSaveState] = useState(CLEAN)
  const isText = !isPreviewableFile(filePath) && !isNeverPreviewable(filePath)
  const isDrawable = isRenderedTextFile(filePath)
  const hasSave = isText && (!isDrawable || viewMode === 'raw' || isUnsaved)
  const name = baseNameOf(filePath)
  return (
    <>
      <div className="flex h-10 shrink-0 items-center gap-2 border-b px-3 text-sm">
        <p title={filePath} className="min-w-0 flex-1 truncate text-muted-foreground">
          {filePath.slice(0, filePath.length - name.length)}
          <span className="font-medium text-foreground">{name}</span>
        </p>
        {sessionId && <Badge>Worktree</Badge>}
        {isDrawable && <RenderModeToggle mode={viewMode} onChange={onViewModeChange} />}
        {showVersionHistory && !sessionId && (
          <FileVersionHistoryPopover projectId={projectId} filePath={filePath} />
        )}
        {hasSave && (
          <Button
            variant={canSave ? 'primary' : 'ghost'}
            icon={<Save />}
            busy={isSaving}
            disabled={!canSave && !isSaving}
            title="Save (⌘S / Ctrl+S)"
            onClick={() => setSaveRequestId(saveRequestId + 1)}
          >
            Save
          </Button>
        )}
      </div>
      {error && (
        <p role="alert" className="border-b px-3 py-1.5 text-sm text-danger">
          {error}
        </p>
      )}
      <div className="min-h-0 flex-1">
        <ProjectFileView
          file={file}
          viewMode={viewMode}
          saveRequestId={saveRequestId}
          onSaveStateChange={setSaveState}
          onSaved={() => onFileSaved?.({ filePath, ...(sessionId && { sessionId }) })}
        />
      </div>
    </>
  )
}
