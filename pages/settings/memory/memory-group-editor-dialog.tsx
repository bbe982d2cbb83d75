import { useState } from 'react'
import { useMemoryGroupMutations } from '@/core/data/memory-groups'
import type { MemoryGroup } from '@/core/endpoints/memory'
import { messageOf } from '@/core/message-of'
import { Field } from '@/ui/field'
import { Input, TextArea } from '@/ui/input'
import { FormDialog } from '@/ui/form-dialog'

interface MemoryGroupEditorDialogProps {
  /** None for a new one. */
  group: MemoryGroup | undefined
  onCreated: (groupId: string) => void
  onClose: () => void
}

export function MemoryGroupEditorDialog({ group, onCreated, onClose }: MemoryGroupEditorDialogProps) {
  const { create, update } = useMemoryGroupMutations()
  const [name, setName] = useState(group?.name ?? '')
  const [description, setDescription] = useState(group?.description ?? '')
  const { isPending, error } = group ? update : create

  const save = async () => {
    const data = { name: name.trim(), description: description.trim() }
    try {
      if (group) await update.mutateAsync({ id: group.id, data })
      else onCreated((await create.mutateAsync(data)).id)
      onClose()
    } catch {
      // The mutation holds the error, which shows above the fields.
    }
  }
  return (
    <FormDialog
      size="sm"
      title={group ? 'Edit memory system' : 'New memory system'}
      description={
        group ? 'Change how this memory system is named and described.' : "You'll add projects to it next."
      }
      submitLabel={group ? 'Save' : 'Create'}
      isBusy={isPending}
      canSubmit={name.trim() !== ''}
      error={error ? messageOf(error, 'Failed to save memory system') : undefined}
      onSubmit={() => void save()}
      onClose={onClose}
    >
      <Field label="Name">
        <Input
          maxLength={100}
          placeholder="Client work"
          value={name}
          onChange={({ target }) => setName(target.value)}
        />
      </Field>
      <Field label="Description (optional)">
        <TextArea
          maxLength={500}
          placeholder="What these projects have in common"
          className="min-h-19"
          value={description}
          onChange={({ target }) => setDescription(target.value)}
        />
      </Field>
    </FormDialog>
  )
}
