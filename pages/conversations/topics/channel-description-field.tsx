import { type KeyboardEvent, useState } from 'react'
import { useTopicsCache } from '@/core/data/shared-lists'
import { topicsApi } from '@/core/endpoints/topics'
import { changeEntry } from '@/core/query/list-changes'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import type { Topic } from '@/core/records'
import { useEditSaver } from '@/core/use-edit-saver'
import { Field } from '@/ui/field'
import { TextArea } from '@/ui/input'

/** Saved when the field is left. */
export function ChannelDescriptionField({
  topic: { id, description },
}: {
  topic: Pick<Topic, 'id' | 'description'>
}) {
  const { setTopics, companyId } = useTopicsCache()
  const { draft, isSaving, failure, edit, discard } = useEditSaver<string>(`channel-description:${id}`, {
    save: async (description) => {
      await topicsApi.update(id, { description })
      queryClient.patch(queryKeys.discuss.topic(companyId, id), (topic) => ({ ...topic, description }))
      setTopics(changeEntry<Topic>(id, { description }))
    },
    unexplained: "Couldn't save the description",
  })
  const known = draft ?? description ?? ''
  /** None while nobody writes. */
  const [typed, setTyped] = useState<string | null>(null)
  const text = typed ?? known

  const save = () => {
    setTyped(null)
    if (text.trim() !== known || failure) edit(text.trim())
  }
  const press = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Escape') {
      setTyped(null)
      if (failure) discard()
    } else if (event.key === 'Enter' && !event.shiftKey) {
      event.preventDefault()
      event.currentTarget.blur()
    }
  }
  return (
    <Field label="Description" error={isSaving ? undefined : failure}>
      <TextArea
        rows={1}
        placeholder="Add a description"
        value={text}
        onChange={({ target }) => setTyped(target.value)}
        onBlur={save}
        onKeyDown={press}
        className="min-h-8"
      />
    </Field>
  )
}
