/*
 * A form for the name and description of a memory group, which creates one or edits the one given.
 * `useSharedForm` holds the typed values and is told how to read the saved texts afresh and how to
 * write them. The conflicts that it reports are shown above the fields.
 */
import { useMemoryGroupMutations } from '@/core/data/memory-groups'
import type { MemoryGroup, MemoryGroupText } from '@/core/endpoints/memory'
import { useSharedForm } from '@/core/use-shared-edit'
import { ChangedElsewhereNotes } from '@/ui/changed-elsewhere'
import { Field } from '@/ui/field'
import { Input, TextArea } from '@/ui/input'
import { FormDialog } from '@/ui/form-dialog'

interface MemoryGroupEditorDialogProps {
  /** None for a new one. */
  group: MemoryGroup | undefined
  onCreated: (groupId: string) => void
  onClose: () => void
}

/**
 * Absent texts become empty strings, so the inputs have a string as their value from the start.
 */
const textOf = (group: MemoryGroup | undefined): MemoryGroupText => ({
  name: group?.name ?? '',
  description: group?.description ?? '',
})

export function MemoryGroupEditorDialog({ group, onCreated, onClose }: MemoryGroupEditorDialogProps) {
  const { create, update, read } = useMemoryGroupMutations()
  const edit = useSharedForm({
    onSaved: onClose,
    unexplained: 'Failed to save memory system',
    saved: textOf(group),
    // A new group has nothing to read and gets blank texts. One that is no longer in the fresh
    // list falls back to the group passed in, so its absence isn't taken for texts that were
    // cleared.
    read: async () => textOf(group && ((await read()).find(({ id }) => id === group.id) ?? group)),
    write: async ({ name, description }) => {
      // Trimmed on writing alone, so blanks can be typed freely: " Clients " is sent as "Clients".
      const data = { name: name.trim(), description: description.trim() }
      // Both writes are awaited, so a failure reaches the form. `onCreated` needs the id from the
      // service and therefore runs after the creation has succeeded.
      if (group) await update.mutateAsync({ id: group.id, data })
      else onCreated((await create.mutateAsync(data)).id)
    },
  })
  const { name, description } = edit.value
  return (
    <FormDialog
      size="sm"
      title={group ? 'Edit memory system' : 'New memory system'}
      description={
        group ? 'Change how this memory system is named and described.' : "You'll add projects to it next."
      }
      submitLabel={group ? 'Save' : 'Create'}
      isBusy={edit.isBusy}
      canSubmit={name.trim() !== ''}
      error={edit.error}
      onSubmit={() => edit.submit()}
      onClose={onClose}
    >
      <ChangedElsewhereNotes
        conflicts={edit.conflicts}
        names={{ name: 'the name', description: 'the description' }}
      />
      <Field label="Name">
        <Input
          maxLength={100}
          placeholder="Client work"
          value={name}
          onChange={({ target }) => edit.change({ name: target.value })}
        />
      </Field>
      <Field label="Description (optional)">
        <TextArea
          maxLength={500}
          placeholder="What these projects have in common"
          className="min-h-19"
          value={description}
          onChange={({ target }) => edit.change({ description: target.value })}
        />
      </Field>
    </FormDialog>
  )
}
