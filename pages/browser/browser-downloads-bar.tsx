/*
 * Draws the list of a profile's downloads, and nothing at all while there are none. The panel
 * hands in the downloads and the callbacks; no state is kept here, so a row changes when the next
 * download state comes in through the props. Each row turns the byte counts and the state into one
 * line of text, an icon and the buttons that fit: a running download can be cancelled, a completed
 * one opened or shown in its folder. The two exported helpers make that text without rendering, so
 * they can be checked alone.
 */
import { CircleCheck, CircleX, Download, FolderOpen, Trash2, X } from 'lucide-react'
import type { BrowserDownloadState } from '@host/bridge'
import { formatFileSize } from '@/core/file-size'
import { shownFileName } from '@/core/markup/shown-file-name'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { FileName } from '@/ui/file-name'
import { IconButton } from '@/ui/icon-button'
import { Spinner } from '@/ui/spinner'

/**
 * Limits the rows, not the data: "Clear done" looks at the whole list, so it can appear for a
 * download that has no row.
 */
const SHOWN_DOWNLOADS = 8

/**
 * Undefined, null, 0 and negative counts give a dash, so a download of 1024 bytes that has just
 * begun reads "— / 1.0 KB · 0%".
 */
export const formatDownloadBytes = (bytes?: number | null): string =>
  !bytes || bytes < 0 ? '—' : formatFileSize(bytes)

type Transfer = Pick<BrowserDownloadState, 'receivedBytes' | 'totalBytes' | 'state'>

/**
 * An unknown total counts as 0 or less and gives 0%, which avoids a division by zero. The cap
 * matters when more arrives than was announced: 2 MB of 1 MB would be 200%, and reads 100%.
 */
const percentOf = ({ receivedBytes, totalBytes }: Transfer): number =>
  totalBytes > 0 ? Math.min(100, Math.round((receivedBytes / totalBytes) * 100)) : 0

/**
 * Has a word for each state but "progressing", which shows its percentage instead; a new state
 * needs an entry here.
 */
const ends = { completed: 'Done', cancelled: 'Cancelled', interrupted: 'Interrupted' }

export function downloadDetail(download: Transfer): string {
  const { receivedBytes, totalBytes, state } = download
  // Without a known total the part after the slash is left out, rather than shown as a dash.
  const total = totalBytes > 0 ? ` / ${formatDownloadBytes(totalBytes)}` : ''
  const progress = state === 'progressing' ? `${percentOf(download)}%` : ends[state]
  return `${formatDownloadBytes(receivedBytes)}${total} · ${progress}`
}

function DownloadStateIcon({ state }: { state: BrowserDownloadState['state'] }) {
  if (state === 'progressing') return <Spinner label="Loading" className="text-primary" />
  if (state === 'completed') return <CircleCheck className="shrink-0 text-success" />
  // Cancelled and interrupted share the icon; the muted colour tells the user's own choice from a
  // failure.
  return (
    <CircleX className={cn('shrink-0', state === 'cancelled' ? 'text-muted-foreground' : 'text-danger')} />
  )
}

interface DownloadActions {
  onCancel: (id: string) => void
  onShowInFolder: (id: string) => void
  onOpen: (id: string) => void
}

function DownloadRow({
  download,
  onCancel,
  onShowInFolder,
  onOpen,
}: DownloadActions & { download: BrowserDownloadState }) {
  const { id, state } = download
  const fileName = shownFileName(download.fileName)
  const percent = percentOf(download)
  return (
    <li className="flex items-center gap-2 py-1">
      <DownloadStateIcon state={state} />
      <div className="min-w-0 flex-1">
        <FileName name={fileName} className="text-sm" />
        <p className="truncate text-xs text-muted-foreground tabular-nums">{downloadDetail(download)}</p>
        {state === 'progressing' && (
          <progress
            aria-label={fileName}
            value={percent}
            max={100}
            className="mt-1 block h-0.5 w-full appearance-none overflow-clip rounded-full [&::-webkit-progress-bar]:bg-selected [&::-webkit-progress-value]:bg-primary"
          />
        )}
      </div>
      {state === 'progressing' && (
        <IconButton size="sm" label="Cancel" onClick={() => onCancel(id)}>
          <X />
        </IconButton>
      )}
      {state === 'completed' && (
        <>
          <IconButton size="sm" label="Open" onClick={() => onOpen(id)}>
            <CircleCheck />
          </IconButton>
          <IconButton size="sm" label="Show in folder" onClick={() => onShowInFolder(id)}>
            <FolderOpen />
          </IconButton>
        </>
      )}
    </li>
  )
}

interface BrowserDownloadsBarProps extends DownloadActions {
  downloads: readonly BrowserDownloadState[]
  /**
   * Done means whatever is no longer progressing: cancelled and interrupted downloads go too.
   */
  onClearCompleted: () => void
}

/** The latest downloads, below the page. */
export function BrowserDownloadsBar({ downloads, onClearCompleted, ...actions }: BrowserDownloadsBarProps) {
  if (downloads.length === 0) return null
  return (
    <section aria-label="Downloads" className="border-t px-3 py-1.5">
      <header className="flex h-7 items-center gap-1.5 text-sm text-muted-foreground">
        <Download />
        <h2 className="flex-1 font-medium">Downloads</h2>
        {downloads.some(({ state }) => state !== 'progressing') && (
          <Button variant="ghost" size="sm" onClick={onClearCompleted}>
            <Trash2 />
            Clear done
          </Button>
        )}
      </header>
      <ul className="max-h-28 overflow-y-auto">
        {downloads.slice(0, SHOWN_DOWNLOADS).map((download) => (
          <DownloadRow key={download.id} download={download} {...actions} />
        ))}
      </ul>
    </section>
  )
}
