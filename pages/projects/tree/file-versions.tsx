/*
 * Lists the versions of a file and restores an earlier one, with one list shared by a popover and
 * a dialog. The list comes from a query; a restore posts the id of the chosen version and then
 * marks both the file and this query as outdated. Rows are taken to come newest first, so the
 * first is labelled as the current one and has no button.
 */
import { History } from 'lucide-react'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { projectsApi } from '@/core/endpoints/projects'
import { formatFileSize } from '@/core/file-size'
import { messageOf } from '@/core/message-of'
import { outdate } from '@/core/query/other-windows'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { formatDateTime } from '@/core/time-text'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { LoadedList } from '@/ui/loaded-list'
import { IconButton } from '@/ui/icon-button'
import { Popover } from '@/ui/popover'
import { outdatePath } from '@/files/file-refresh'
import { baseNameOf } from '@/files/project-paths'
import { FailureNote } from '@/ui/states'

interface FileProps {
  projectId: string
  filePath: string
}

/** What a file has held, the newest first. */
function FileVersionList({ projectId, filePath }: FileProps) {
  // The key is kept apart because a restore needs it to outdate this very list. With a `staleTime`
  // of 0 a cached list counts as stale at once, so showing the history again fetches it anew.
  // Without retries a failure shows straight away.
  const { queryKey, ...query } = useWorkspaceQuery({
    queryKey: (company) => queryKeys.projects.fileVersions(company, projectId, filePath),
    queryFn: () => projectsApi.getFileVersions(projectId, filePath),
    staleTime: 0,
    retry: false,
  })
  const restoring = useCachedMutation({
    mutationFn: (versionId: string) => projectsApi.restoreFileVersion(projectId, versionId),
    // A restore changes the content of the file as well as its history, so the path is outdated
    // along with the list of versions.
    onSuccess: () => {
      outdatePath(projectId, filePath)
      return outdate(queryKey)
    },
  })

  // A failed restore puts its message in place of the whole list for as long as the mutation holds
  // the error.
  if (restoring.error) return <FailureNote>{messageOf(restoring.error, 'Restore failed')}</FailureNote>
  // Also empty while loading or after a failure. `LoadedList` gets the query too, which tells
  // these cases from a file without versions.
  const versions = query.data?.versions ?? []
  // Size and hash may both be missing, and are filtered out before joining so that no lone dot
  // remains. The `typeof` check lets a size of 0 through, which a plain truth test would drop.
  // During a restore its own button is busy and the others are disabled, as `variables` holds the
  // id that was sent.
  return (
    <LoadedList
      inline
      query={query}
      name="versions"
      failure="Failed to load versions"
      items={versions}
      empty="No versions recorded."
      className="p-2 text-base text-muted-foreground"
    >
      <ul className="divide-y divide-border">
        {versions.map(({ id, versionId, createdAt, sizeBytes, sha256 }, index) => (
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
                busy={restoring.isPending && restoring.variables === versionId}
                disabled={restoring.isPending && restoring.variables !== versionId}
                onClick={() => restoring.mutate(versionId)}
              >
                Restore
              </Button>
            )}
          </li>
        ))}
      </ul>
    </LoadedList>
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

/**
 * It is open as long as it is mounted, so the owner has to remove it in `onClose`. Any change of
 * state that the dialog asks for can then only mean closing.
 */
export const FileVersionHistoryDialog = ({ onClose, ...file }: FileProps & { onClose: () => void }) => (
  <Dialog
    open
    onOpenChange={onClose}
    title={`Version history — ${baseNameOf(file.filePath)}`}
    description="Restore an earlier version as the file's new current content. The current version is kept in history, so a restore is always reversible."
  >
    <div className="max-h-[60vh] overflow-y-auto">
      <FileVersionList {...file} />
    </div>
  </Dialog>
)
