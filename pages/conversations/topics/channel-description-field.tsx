import { type KeyboardEvent, useState } from 'react'
import { useTopicsCache } from '@/core/data/shared-lists'
import { topicsApi } from '@/core/endpoints/topics'
import { changeEntry } from '@/core/query/list-changes'
import { tellOtherWindows } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import type { Topic } from '@/core/records'
import { ChangedElsewhere } from '@/core/shared-edit'
import { useEditSaver } from '@/core/use-edit-saver'
import { ChangedElsewhereNote } from '@/ui/changed-elsewhere'
import { Field } from '@/ui/field'
import { TextArea } from '@/ui/input'

interface Edit {
  /** What it was made from: what the channel had, and one's own texts since, which may have been saved or not. */
  madeFrom: readonly string[]
  text: string
}

const isChangedElsewhere = ({ madeFrom, text }: Edit, saved: string): boolean =>
  !madeFrom.includes(saved) && saved !== text

/** Saved when the field is left. */
export function ChannelDescriptionField({
  topic: { id, description },
}: {
  topic: Pick<Topic, 'id' | 'description'>
}) {
  const { setTopics, companyId } = useTopicsCache()
  const saved = description ?? ''
  const show = (description: string) => {
    queryClient.patch(queryKeys.discuss.topic(companyId, id), (topic) => ({ ...topic, description }))
    setTopics(changeEntry<Topic>(id, { description }))
  }
  const { draft, isSaving, failure, edit, discard } = useEditSaver<Edit>(`channel-description:${id}`, {
    check: async (edit) => {
      const theirs = (await topicsApi.get(id)).description ?? ''
      if (!isChangedElsewhere(edit, theirs)) return
      show(theirs)
      throw new ChangedElsewhere()
    },
    save: async ({ text }) => {
      await topicsApi.update(id, { description: text })
      show(text)
      tellOtherWindows(queryKeys.discuss.topic(companyId, id), queryKeys.discuss.topics(companyId))
    },
    unexplained: "Couldn't save the description",
  })
  const known = draft?.text ?? saved
  /** None while nobody writes. */
  const [typed, setTyped] = useState<Edit | null>(null)
  const text = typed?.text ?? known
  const conflict = failure && draft && !isSaving && isChangedElsewhere(draft, saved) ? draft : null

  const write = (text: string) => {
    const madeFrom = typed?.madeFrom ?? (draft ? [...draft.madeFrom, draft.text] : [saved])
    setTyped({ madeFrom, text })
  }
  const save = () => {
    setTyped(null)
    if (typed && typed.text.trim() !== known) edit({ ...typed, text: typed.text.trim() })
    else if (draft && failure && !conflict) edit(draft)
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
    <>
      <Field label="Description" error={isSaving || conflict ? undefined : failure}>
        <TextArea
          rows={1}
          placeholder="Add a description"
          value={text}
          onChange={({ target }) => write(target.value)}
          onBlur={save}
          onKeyDown={press}
          className="min-h-8"
        />
      </Field>
      {conflict && (
        <ChangedElsewhereNote
          what="the description"
          mine={text}
          theirs={saved}
          onKeepMine={() => edit({ madeFrom: [saved], text: conflict.text })}
          onTakeTheirs={discard}
        />
      )}
    </>
  )
}
