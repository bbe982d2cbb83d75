import { type KeyboardEvent, useState } from 'react'
import { useTopicsCache } from '@/core/data/shared-lists'
import { topicsApi } from '@/core/endpoints/topics'
import { messageOf } from '@/core/message-of'
import { changeEntry } from '@/core/query/list-changes'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import type { Topic } from '@/core/records'
import { Field } from '@/ui/field'
import { TextArea } from '@/ui/input'

/** Saved when the field is left. */
export function ChannelDescriptionField({ topic }: { topic: Pick<Topic, 'id' | 'description'> }) {
  const stored = topic.description ?? ''
  const { setTopics, companyId } = useTopicsCache()
  const [draft, setDraft] = useState({ stored, text: stored })
  const [error, setError] = useState<string | null>(null)
  if (draft.stored !== stored) {
    // What is typed while an earlier text is on its way, or somebody else's arrives, stays.
    const isSettled = [draft.stored, stored].includes(draft.text.trim())
    setDraft({ stored, text: isSettled ? stored : draft.text })
    setError(null)
  }
  const setText = (text: string) => setDraft({ stored, text })

  const save = async () => {
    const description = draft.text.trim()
    if (description === stored) return
    setError(null)
    try {
      await topicsApi.update(topic.id, { description })
      queryClient.patch<Topic>(queryKeys.discuss.topic(companyId, topic.id), (topic) => ({
        ...topic,
        description,
      }))
      setTopics(changeEntry<Topic>(topic.id, { description }))
    } catch (failure) {
      setError(messageOf(failure, "Couldn't save the description"))
    }
  }
  const press = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (event.key === 'Escape') {
      setText(stored)
      setError(null)
    } else if (event.key === 'Enter' && !event.shiftKey && !event.nativeEvent.isComposing) {
      event.preventDefault()
      event.currentTarget.blur()
    }
  }
  return (
    <Field label="Description" error={error}>
      <TextArea
        rows={1}
        placeholder="Add a description"
        value={draft.text}
        onChange={({ target }) => setText(target.value)}
        onBlur={() => void save()}
        onKeyDown={press}
        className="min-h-8"
      />
    </Field>
  )
}
