/*
 * Lists what a zip archive holds, sorted by name, with the time of change of each entry and a
 * count of the files. The blob is read in the browser, and only the names and dates are taken from
 * it, not the contents. PreviewStatus stands in until the list is there, or when reading fails.
 */
import { useAsyncValue } from '@/core/use-async-value'
import { formatDateTime } from '@/core/time-text'
import { LongTableRows } from './long-table-rows'
import { PreviewStatus } from './preview-states'

interface ZipEntry {
  name: string
  isFolder: boolean
  date: Date
}

/**
 * Starts the search for the longest name, so that an empty archive gives an entry too.
 */
const NO_ENTRY: ZipEntry = { name: '', isFolder: false, date: new Date(0) }

async function listZipEntries(blob: Blob): Promise<ZipEntry[]> {
  const { default: Archive } = await import('jszip')
  const archive = await Archive.loadAsync(blob)
  const entries: ZipEntry[] = []
  archive.forEach((name, { dir: isFolder, date }) => entries.push({ name, isFolder, date }))
  // One collator serves the whole sort and orders names by language rules rather than by character
  // codes. `compare` is bound to it, so it can be taken off.
  const { compare } = new Intl.Collator()
  return entries.sort((a, b) => compare(a.name, b.name))
}

export function ZipPreview({ blob }: { blob: Blob }) {
  const { value: entries, error } = useAsyncValue(blob, listZipEntries)
  if (!entries) return <PreviewStatus error={error} />
  // Length in characters stands for width, which suits the monospaced name column. Of equally long
  // names the first stays.
  const widest = entries.reduce(
    (widest, entry) => (entry.name.length > widest.name.length ? entry : widest),
    NO_ENTRY,
  )
  // Folders have rows but don't count: `a/`, `a/x` and `a/y` make three rows under "2 files in
  // archive".
  const count = entries.filter(({ isFolder }) => !isFolder).length
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- the arrow keys scroll it
    <section tabIndex={0} aria-label="Archive" className="size-full overflow-auto p-4">
      <p className="px-2 pb-3 text-muted-foreground">
        {count} {count === 1 ? 'file' : 'files'} in archive
      </p>
      <table className="w-full text-left text-sm">
        <thead className="text-muted-foreground">
          <tr>
            <th className="px-2 py-1.5 font-medium">Name</th>
            <th className="px-2 py-1.5 font-medium">Modified</th>
          </tr>
        </thead>
        <LongTableRows rows={entries} widest={widest} columns={2} textOf={({ name }) => name}>
          {({ name, isFolder, date }) => (
            <tr key={name} className="border-t">
              <td
                className={`px-2 py-1.5 font-mono wrap-anywhere ${isFolder ? 'text-muted-foreground' : ''}`}
              >
                {name}
              </td>
              <td className="px-2 py-1.5 whitespace-nowrap text-muted-foreground">{formatDateTime(date)}</td>
            </tr>
          )}
        </LongTableRows>
      </table>
    </section>
  )
}
