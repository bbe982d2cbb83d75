/*
 * Shows the open files of a project as tabs, with artifacts that wait to be looked at in the same
 * row. Tabs and the active key live in the project view, unsaved text in the draft store, and
 * artifacts in their own panel, so a tab's key decides where a click is sent. Closing files passes
 * through `askToClose`, which either closes at once or opens the confirmation, and both ways end
 * in `close`, where the drafts are discarded along with the tabs.
 */
import { AppWindow, ArrowLeft, FileImage, FileSpreadsheet, FileText, FileType } from 'lucide-react'
import { useState, useSyncExternalStore } from 'react'
import { useArtifactPanel } from '@/chat/place/artifact-panel'
import { fileExtension, isCsvFile, isImageFile, isPdfFile, isSvgFile } from '@/core/file-types'
import { lookUp } from '@/core/look-up'
import { byWord } from '@/core/markup/languages'
import type { Project } from '@/core/records'
import { ConfirmDialog } from '@/ui/confirm-dialog'
import { IconButton } from '@/ui/icon-button'
import { closeFileTab, fileTabKey, type ProjectFileTab } from '@/workspace/file-tabs'
import {
  FILE_VIEWER_DEFAULT_WIDTH,
  FILE_VIEWER_MAX_WIDTH,
  FILE_VIEWER_MIN_WIDTH,
  FILE_VIEWER_WIDTH_KEY,
} from '@/workspace/layout-constants'
import { changeProjectView, projectView } from '@/workspace/project-view'
import { useStoredWidth } from '@/workspace/use-stored-width'
import { discardProjectFileDraft, projectFileDrafts } from '@/files/file-drafts'
import { fileKeyOf, useProjectFileRef } from '@/files/project-file-access'
import { ProjectFileView } from '../previews/project-file-view'
import { baseNameOf } from '@/files/project-paths'
import { type PanelTab, TabbedPanel } from '../tabbed-panel'

/** By extension, what stands beside a file's name. */
const FILE_LANGUAGE_BADGES = byWord(`
  JavaScript: js mjs cjs
  JSX: jsx
  TypeScript: ts
  TSX: tsx
  HTML: html htm
  CSS: css
  SCSS: scss
  Less: less
  XML: xml
  SVG: svg
  JSON: json
  YAML: yaml yml
  SQL: sql
  Rust: rs
  Go: go
  Java: java
  Kotlin: kt kts
  C: c
  C++: cpp hpp
  C/C++: h
  C#: cs
  PHP: php
  Python: py pyw
  Ruby: rb
  Shell: sh bash zsh
  Markdown: md mdx
  Swift: swift
  Dart: dart
  Lua: lua
  R: r
  GraphQL: graphql gql
  Protobuf: proto
  HCL: tf hcl
  CSV: csv
  PDF: pdf
  PNG: png
  JPEG: jpg jpeg
  GIF: gif
  WebP: webp
`)

/**
 * What is neither an image, a PDF nor a CSV gets the plain text icon, unknown extensions included.
 */
function fileIcon(path: string) {
  if (isImageFile(path) || isSvgFile(path)) return <FileImage />
  if (isPdfFile(path)) return <FileType />
  return isCsvFile(path) ? <FileSpreadsheet /> : <FileText />
}

/** What closes once the user agrees to lose what isn't saved. */
type Closing = { tab: ProjectFileTab } | 'all'

/** The tabs whose files hold words that aren't saved, whether they are shown or not. */
function useUnsaved(projectId: string, tabs: readonly ProjectFileTab[]): ReadonlySet<string> {
  const isUnsaved = (tab: ProjectFileTab) => projectFileDrafts.has(fileKeyOf({ projectId, ...tab }))
  // The snapshot is a string because React compares snapshots by identity: a new set on each call
  // would look like a change every time and render without end. With three tabs and the second
  // unsaved it is `-•-`, and an edit that changes no mark causes no render.
  const marks = useSyncExternalStore(projectFileDrafts.subscribe, () =>
    tabs.map((tab) => (isUnsaved(tab) ? '•' : '-')).join(''),
  )
  // Each mark is a single character, so the position in the string is the position of the tab.
  return new Set(tabs.filter((_tab, index) => marks[index] === '•').map(fileTabKey))
}

/** What agents have handed over while somebody was writing here. */
function useWaitingArtifacts() {
  const { artifacts, waitingArtifactIds, openArtifact, closeTab } = useArtifactPanel()
  // These tabs use the id of the artifact as their key, and `isOne` recognises them by it later.
  const tabs = [...artifacts.values()]
    .filter(({ id }) => waitingArtifactIds.has(id))
    .map(({ id: key, title }): PanelTab => ({ key, icon: <AppWindow />, name: title, title }))
  return { tabs, isOne: (key: string) => waitingArtifactIds.has(key), open: openArtifact, close: closeTab }
}

/** The open files of the selected project. */
export function FileEditorPanel({ project }: { project: Project }) {
  const { id: projectId } = project
  const { tabs, activeTab } = projectView()
  const unsaved = useUnsaved(projectId, tabs)
  const [closing, setClosing] = useState<Closing | null>(null)
  const waiting = useWaitingArtifacts()
  const resize = useStoredWidth({
    storageKey: FILE_VIEWER_WIDTH_KEY,
    min: FILE_VIEWER_MIN_WIDTH,
    max: FILE_VIEWER_MAX_WIDTH,
    usual: FILE_VIEWER_DEFAULT_WIDTH,
  })

  // Has to stay below the hooks above, which must run in the same order on every render, with or
  // without tabs.
  if (tabs.length === 0) return null
  // Undefined when `activeTab` is null or names no open file. The row of tabs is then shown
  // without a selection and without a file under it.
  const active = tabs.find((tab) => fileTabKey(tab) === activeTab)

  const discard = (tab: ProjectFileTab) => discardProjectFileDraft(projectId, tab.filePath, tab.sessionId)
  // Discards without asking, so it must be reached through `askToClose` or the confirmation.
  // Drafts are kept apart from the tabs; without `discard`, the unsaved text would outlive its
  // tab.
  const close = (what: Closing) => {
    if (what === 'all') {
      tabs.forEach(discard)
      changeProjectView({ tabs: [], activeTab: null })
    } else {
      discard(what.tab)
      changeProjectView(closeFileTab(fileTabKey(what.tab)))
    }
  }
  const askToClose = (what: Closing) => {
    // One unsaved file among those to be closed is enough to ask about all of them. If the user
    // declines, `closing` goes back to null and no tab has been touched.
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
        onTabChange={(key) =>
          waiting.isOne(key) ? waiting.open(key) : changeProjectView({ activeTab: key })
        }
        onCloseTab={(key) => {
          // An artifact holds no unsaved text of the user, so it closes without a question. Its
          // key is then looked up among the files, where the search normally finds nothing.
          if (waiting.isOne(key)) waiting.close(key)
          const tab = tabs.find((one) => fileTabKey(one) === key)
          if (tab) askToClose({ tab })
        }}
        onCloseAll={() => askToClose('all')}
        leading={
          <IconButton label="Back to files" onClick={() => changeProjectView({ activeTab: null })}>
            <ArrowLeft />
          </IconButton>
        }
        resize={{ ...resize, name: 'file viewer' }}
      >
        {active && <OpenFile key={fileTabKey(active)} project={project} tab={active} />}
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
          // `closing` still holds what the question was about, so confirming closes exactly that,
          // even if another tab has become active.
          if (closing) close(closing)
        }}
      />
    </>
  )
}

function tabOf(tab: ProjectFileTab, isUnsaved: boolean): PanelTab {
  // A file of a session is marked `WT` in place of its language, which tells it apart from the
  // project's own file with the same name.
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

/**
 * A component of its own because it calls a hook, which the panel couldn't do for a tab that may
 * not exist. It is keyed by the tab, so switching files mounts it anew and carries no state
 * across.
 */
const OpenFile = ({ project, tab }: { project: Project; tab: ProjectFileTab }) => (
  <ProjectFileView
    file={useProjectFileRef({ projectId: project.id, fileSystemType: project.file_system_type, ...tab })}
  />
)
