/** Memory systems: projects whose agents search each other's memory. */
import { Network, Plus } from 'lucide-react'
import { useCallback, useState } from 'react'
import { useMemoryGroups } from '@/core/data/memory-groups'
import type { MemoryGroup } from '@/core/endpoints/memory'
import { formatDate } from '@/core/time-text'
import { Button } from '@/ui/button'
import { LoadedList } from '@/ui/loaded-list'
import { SettingsChip, settingsLinkRowClass, SettingsTable } from '@/ui/settings-rows'
import { EmptyList } from '@/ui/states'
import { GrowingRows } from '../growing-rows'
import { SettingsHeaderActions } from '../header-actions'
import { MemoryGroupDetailsDialog } from './memory-group-details-dialog'
import { MemoryGroupEditorDialog } from './memory-group-editor-dialog'

/**
 * A row shows at most this many project names; whatever is left over becomes a single "+N".
 */
const MOST_CHIPS = 3

/**
 * Two pieces of state drive the dialogs: the id of the system whose details are open, and the
 * system being edited. They are independent, so pressing edit in the details leaves the details
 * open beneath the editor, and closing the editor returns to them.
 */
export function MemorySystemsTab() {
  const { groups, ...query } = useMemoryGroups()
  // Only the id is kept, so the details dialog is handed the group as the list holds it after each
  // reload and not a copy from the time of the click.
  const [selectedId, setSelectedId] = useState<string>()
  // 'new' opens the editor with no group, a group opens it for that one, and undefined keeps it
  // closed.
  const [edited, setEdited] = useState<MemoryGroup | 'new'>()
  // useCallback keeps this function the same from one render to the next, so the details dialog
  // doesn't get a new onClose each time the tab renders.
  const closeDetails = useCallback(() => setSelectedId(undefined), [])
  /** As the list has it now: a system that has left the list closes its details. */
  const selected = groups.find(({ id }) => id === selectedId)
  // One button for two places: the page header once there are rows, and the empty list otherwise.
  // The length check on the header keeps it from showing twice.
  const add = (
    <Button variant="primary" icon={<Plus />} onClick={() => setEdited('new')}>
      New memory system
    </Button>
  )

  // A created system is selected by its id, so its details open as soon as the list contains it.
  // The editor looks its group up in the list again, and falls back to the group it was opened
  // with if that one has gone, so the form isn't taken away in the middle of an edit.
  return (
    <div className="flex flex-col gap-4">
      {groups.length > 0 && <SettingsHeaderActions>{add}</SettingsHeaderActions>}
      <p className="text-muted-foreground">
        Agents in a project also search the memory of the other projects in its memory systems. New memory is
        still saved only to the project it came from.
      </p>
      <LoadedList
        query={query}
        name="memory systems"
        failure="Failed to load memory systems"
        items={groups}
        empty={
          <EmptyList
            icon={<Network />}
            title="No memory systems yet"
            description="Create a memory system and add related projects, so their agents can use what the others have learned."
            action={add}
          />
        }
      >
        <SettingsTable
          className="min-w-0"
          columns={{ Name: 'w-2/5', Projects: '', Created: 'w-28 @max-[26rem]:hidden' }}
        >
          <GrowingRows rows={groups}>
            {(group) => (
              <tr key={group.id} className={settingsLinkRowClass}>
                <td>
                  <button
                    type="button"
                    onClick={() => setSelectedId(group.id)}
                    // It takes the clicks of the whole row.
                    className="block max-w-full truncate text-left font-medium after:absolute after:inset-0 after:z-1"
                  >
                    {group.name}
                  </button>
                  {group.description && (
                    <p className="truncate text-sm text-muted-foreground">{group.description}</p>
                  )}
                </td>
                <td>
                  <MemoryGroupProjectChips group={group} />
                </td>
                <td className="text-muted-foreground @max-[26rem]:hidden">{formatDate(group.created_at)}</td>
              </tr>
            )}
          </GrowingRows>
        </SettingsTable>
      </LoadedList>

      {selected && (
        <MemoryGroupDetailsDialog
          group={selected}
          onEdit={() => setEdited(selected)}
          onClose={closeDetails}
        />
      )}
      {edited && (
        <MemoryGroupEditorDialog
          group={edited === 'new' ? undefined : (groups.find(({ id }) => id === edited.id) ?? edited)}
          onCreated={setSelectedId}
          onClose={() => setEdited(undefined)}
        />
      )}
    </div>
  )
}

/** The projects that the viewer can see, and how many more there are. */
function MemoryGroupProjectChips({ group: { projects, project_count } }: { group: MemoryGroup }) {
  // The total is tested and not the array, because the viewer may see fewer projects than there
  // are: a count of 2 with an empty array shows "+2", not "No projects".
  if (project_count === 0) return <span className="text-muted-foreground">No projects</span>
  const shown = projects.slice(0, MOST_CHIPS)
  // Counted from the total, so it covers both the projects cut off by the limit and those the
  // viewer can't see. With 7 in total and 5 visible, 3 chips and "+4" appear; with 4 in total and
  // 1 visible, 1 chip and "+3".
  const more = project_count - shown.length
  return (
    <div className="flex items-center gap-1 overflow-hidden">
      {shown.map(({ id, name }) => (
        <SettingsChip key={id}>{name}</SettingsChip>
      ))}
      {more > 0 && <span className="text-sm text-muted-foreground tabular-nums">+{more}</span>}
    </div>
  )
}
