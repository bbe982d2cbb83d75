/*
 * Draws the files that wait to be sent as a grid of tiles, and nothing at all when there are none.
 * An image shows its own picture through an object URL, while another file shows an icon, a badge
 * made from its name and its size. The tiles hold no list of their own: a click on the remove
 * button goes up as the file's place, and the owner of the list has to take it out.
 */
import { FileText, X } from 'lucide-react'
import { shownFileName } from '@/core/markup/shown-file-name'
import { ForeignPicture, useObjectUrl } from '@/ui/foreign-picture'

const isImage = ({ type }: File): boolean => type.startsWith('image/')

/**
 * Without a dot `lastIndexOf` gives -1 and the slice starts at 0, so 'README' becomes 'READ'.
 * 'report.xlsx' gives 'XLSX', and a name that ends in a dot leaves nothing and falls back to
 * 'FILE'.
 */
const extensionBadge = (name: string): string =>
  name
    .slice(name.lastIndexOf('.') + 1)
    .toUpperCase()
    .slice(0, 4) || 'FILE'

function Picture({ file }: { file: File }) {
  const url = useObjectUrl(file)
  // Nothing is drawn while there is no URL for the file.
  return url && <ForeignPicture src={url} alt="" decoding="async" className="size-full object-cover" />
}

function AttachmentPreviewTile({ file, onRemove }: { file: File; onRemove: () => void }) {
  const name = shownFileName(file.name)
  // Rounds to whole kilobytes: 1,600 bytes show as '2KB', while 500 bytes round to 0 and the tile
  // then leaves the size out.
  const kilobytes = Math.round(file.size / 1024)
  return (
    <li className="group relative h-24 overflow-hidden rounded-lg border border-border bg-surface-sunken">
      {isImage(file) ? (
        <>
          <Picture file={file} />
          <span
            title={name}
            className="absolute inset-x-0 bottom-0 truncate bg-black/60 px-2 py-0.5 text-xs text-white"
          >
            {name}
          </span>
        </>
      ) : (
        <div className="flex size-full flex-col justify-between p-2">
          <FileText className="size-5! text-muted-foreground" />
          <span title={name} className="truncate text-sm">
            {name}
          </span>
          <span className="flex items-center gap-1.5 text-2xs text-muted-foreground">
            <span className="rounded-sm border border-border px-1 font-medium">{extensionBadge(name)}</span>
            {kilobytes > 0 && `${kilobytes}KB`}
          </span>
        </div>
      )}
      <button
        type="button"
        title="Remove file"
        aria-label={`Remove file ${name}`}
        onClick={(event) => {
          // The click stays with the button, so handlers on the elements around the tile do not
          // react to it as well.
          event.stopPropagation()
          onRemove()
        }}
        className="absolute top-1 right-1 inline-flex size-6 items-center justify-center rounded-full bg-surface-raised text-foreground shadow-raised focus-visible:opacity-100 md:opacity-0 md:group-hover:opacity-100"
      >
        <X className="size-3.5" />
      </button>
    </li>
  )
}

interface AttachmentPreviewGridProps {
  files: readonly File[]
  /** Gets the file's place among them. */
  onRemove: (place: number) => void
}

export function AttachmentPreviewGrid({ files, onRemove }: AttachmentPreviewGridProps) {
  if (files.length === 0) return null
  return (
    <ul
      aria-label="Attached files"
      className="grid max-h-56 grid-cols-[repeat(auto-fill,minmax(7.5rem,1fr))] gap-2 overflow-y-auto px-3 pt-3"
    >
      {files.map((file, place) => (
        // oxlint-disable-next-line react/no-array-index-key -- one file may be attached twice
        <AttachmentPreviewTile key={place} file={file} onRemove={() => onRemove(place)} />
      ))}
    </ul>
  )
}
