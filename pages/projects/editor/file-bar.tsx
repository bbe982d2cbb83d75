/*
 * Renders the bar above an open file from its reference, with the path and the controls that suit
 * the file. The choice between rendered and source text lives in the project view and not here, so
 * it is shared by the files that have the toggle. Version history appears just for files outside
 * git that belong to no session.
 */
import type { ReactNode } from 'react'
import { isRenderedTextFile } from '@/core/file-types'
import type { ProjectFileRef } from '@/files/project-file-access'
import { baseNameOf } from '@/files/project-paths'
import { Badge } from '@/ui/badge'
import { changeProjectView, projectView } from '@/workspace/project-view'
import { RenderModeToggle } from '../render-mode-toggle'
import { FileVersionHistoryPopover } from '../tree/file-versions'

interface FileBarProps {
  file: ProjectFileRef
  /** What can be done with this kind of file alone. */
  children?: ReactNode
}

/** Stands above an open file: which one it is, and what can be done with it. */
export function FileBar({ file, children }: FileBarProps) {
  const { projectId, filePath, sessionId, fileSystemType } = file
  const { viewMode } = projectView()
  // Its length splits the path: `src/a/b.ts` has 10 characters and `b.ts` has 4, so the first 6,
  // `src/a/`, stay muted.
  const name = baseNameOf(filePath)
  return (
    <div className="flex h-10 shrink-0 items-center gap-2 border-b px-3 text-sm">
      <p title={filePath} className="min-w-0 flex-1 truncate text-muted-foreground">
        {filePath.slice(0, filePath.length - name.length)}
        <span className="font-medium text-foreground">{name}</span>
      </p>
      {sessionId && <Badge>Worktree</Badge>}
      {isRenderedTextFile(filePath) && (
        <RenderModeToggle mode={viewMode} onChange={(mode) => changeProjectView({ viewMode: mode })} />
      )}
      {fileSystemType !== 'git' && !sessionId && (
        <FileVersionHistoryPopover projectId={projectId} filePath={filePath} />
      )}
      {children}
    </div>
  )
}
