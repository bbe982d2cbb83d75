import { History } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { FileVersion } from '@/core/endpoints/project-files'
import { projectsApi } from '@/core/endpoints/projects'
import { messageOf } from '@/core/message-of'
import { formatDateTime } from '@/core/time-text'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { IconButton } from '@/ui/icon-button'
import { Popover } from '@/ui/popover'
import { Spinner } from '@/ui/spinner'
import { outdatePath } from '@/files/file-refresh'
import { baseNameOf } from '@/files/project-paths'
import { FailureNote } from '@/ui/states'

const KIBIBYTE = 1024

function formatFileSize(bytes: number): string {
  if (bytes < KIBIBYTE) return `${bytes} B`
  if (bytes < KIBIBYTE ** 2) return `${(bytes / KIBIBYTE).toFixed(1)} KB`
  return `${(bytes / KIBIBYTE ** 2).toFixed(1)} MB`
}

interface FileProps {
  projectId: string
  filePath: string
}

type Loaded = { versions: readonly FileVersion[] } | { error: string }

async function loadVersions(projectId: string, filePath: string): Promise<Loaded> {
  try {
    return await projectsApi.getFileVersions(projectId, filePath)
  } catch (failure) {
    return { error: messageOf(failure, 'Failed to load versions') }
  }
}

/** What a file has held, the newest first. */
const FileVersionList = ({ projectId, filePath }: FileProps) => (
  <Versions key={`${projectId}|${filePath}`} projectId={projectId} filePath={filePath} />
)

function Versions({ projectId, filePath }: FileProps) {
  const [loaded, setLoaded] = useState<Loaded>()
  const [restoring, setRestoring] = useState<string>()

  useEffect(() => {
    let isShown = true
    void loadVersions(projectId, filePath).then((found) => isShown && setLoaded(found))
    return () => {
      isShown = false
    }
  }, [projectId, filePath])

  const restore = async (versionId: string) => {
    setRestoring(versionId)
    try {
      await projectsApi.restoreFileVersion(projectId, versionId)
      outdatePath(projectId, filePath)
      setLoaded(await loadVersions(projectId, filePath))
    } catch (failure) {
      setLoaded({ error: messageOf(failure, 'Restore failed') })
    }
    setRestoring(undefined)
  }

  if (!loaded)
    return (
      <p className="flex items-center gap-2 p-2 text-muted-foreground">
        <Spinner label="Loading versions" /> Loading…
      </p>
    )
  if ('error' in loaded) return <FailureNote>{loaded.error}</FailureNote>
  if (loaded.versions.length === 0) return <p className="p-2 text-muted-foreground">No versions recorded.</p>
  return (
    <ul className="divide-y divide-border">
      {loaded.versions.map(({ id, versionId, createdAt, sizeBytes, sha256 }, index) => (
        <li key={id} className="flex items-center gap-3 px-2 py-2">
          <div className="min-w-0 flex-1">
            <p>
              {formatDateTime(createdAt)}
              {index === 0 && <span className="text-muted-foreground"> (current)</span>}
            </p>
            <p className="text-xs text-muted-foreground">
              {[typeof sizeBytes === 'number' && formatFileSize(sizeBytes), sha256?.slice(0, 8)]
                .filter(Boolean)
                .join(' · ')}
            </p>
          </div>
          {index > 0 && (
            <Button
              size="sm"
              busy={restoring === versionId}
              disabled={restoring !== undefined && restoring !== versionId}
              onClick={() => void restore(versionId)}
            >
              Restore
            </Button>
          )}
        </li>
      ))}
    </ul>
  )
}

export const FileVersionHistoryPopover = (file: FileProps) => (
  <Popover
    label="Version history"
    align="end"
    trigger={
      <IconButton label="Version history">
        <History />
      </IconButton>
    }
    className="w-80 p-1"
  >
    <FileVersionList {...file} />
  </Popover>
)

interface FileVersionHistoryDialogProps {
  projectId: string
  /** None: closed. */
  filePath: string | null
  onClose: () => void
}

export const FileVersionHistoryDialog = ({ projectId, filePath, onClose }: FileVersionHistoryDialogProps) => (
  <Dialog
    open={Boolean(projectId && filePath)}
    onOpenChange={(isOpen) => !isOpen && onClose()}
    title={`Version history — ${baseNameOf(filePath ?? '')}`}
    description="Restore an earlier version as the file's new current content. The current version is kept in history, so a restore is always reversible."
  >
    <div className="max-h-[60vh] overflow-y-auto">
      {filePath && <FileVersionList projectId={projectId} filePath={filePath} />}
    </div>
  </Dialog>
)
