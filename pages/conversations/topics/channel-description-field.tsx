/*
 * Edits the description of a channel in place and saves it when the field is left. A draft holds
 * the typed text together with the texts it was made from, which lets a save tell a text it knows
 * from one that somebody else wrote. Each save that follows a check first reads the server's text.
 * If that one is foreign, the save stops and the user chooses between the two.
 */
import type { KeyboardEvent } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { topicsApi } from '@/core/endpoints/topics'
import { changeEntry } from '@/core/query/list-changes'
import { tellOtherWindows } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import type { Topic } from '@/core/records'
import { ChangedElsewhere, editFrom, isChangedElsewhere, isSame, type MemberEdit } from '@/core/shared-edit'
import { useEditSaver } from '@/core/use-edit-saver'
import { ChangedElsewhereNote } from '@/ui/changed-elsewhere'
import { Field } from '@/ui/field'
import { TextArea } from '@/ui/input'
import { changeTopics } from '@/workspace/lists/cached-lists'

/**
 * Throwing is what stops the save: both the check and the save call this before anything is sent.
 */
function refuseConflict(edit: MemberEdit<string>, theirs: string): void {
  if (isChangedElsewhere(edit, theirs)) throw new ChangedElsewhere()
}

/** Saved when the field is left. */
export function ChannelDescriptionField({
  topic: { id, description },
}: {
  topic: Pick<Topic, 'id' | 'description'>
}) {
  const { activeWorkspaceId: companyId } = useAuth()
  const saved = description ?? ''
  // The description is cached twice, in the single topic and in the lists of topics, and both have
  // to agree.
  const show = (description: string) => {
    queryClient.patch(queryKeys.discuss.topic(companyId, id), (topic) => ({ ...topic, description }))
    changeTopics(changeEntry<Topic>(id, { description }))
  }
  const { draft, isSaving, failure, edit, flush, discard } = useEditSaver<MemberEdit<string>>(
    `channel-description:${id}`,
    {
      delay: Infinity,
      check: async (edit) => {
        const theirs = (await topicsApi.get(id)).description ?? ''
        // Comes before the refusal, so that the cache holds their text when the note offers it to
        // the user.
        show(theirs)
        refuseConflict(edit, theirs)
      },
      save: async (edit) => {
        const mine = edit.mine.trim()
        // A closing page checks nothing, and may know all the same.
        const known = queryClient.getQueryData(queryKeys.discuss.topics(companyId))
        // Where the cache has no description for the topic, mine stands in for it, and so no
        // conflict arises.
        refuseConflict(edit, known?.find((topic) => topic.id === id)?.description ?? mine)
        await topicsApi.update(id, { description: mine })
        show(mine)
        tellOtherWindows(queryKeys.discuss.topic(companyId, id), queryKeys.discuss.topics(companyId))
      },
      unexplained: "Couldn't save the description",
    },
  )
  const text = draft?.mine ?? saved
  // Compares with the saved text at each render and not with the kind of failure. A failed save
  // for another reason, such as a refused text, shows its error at the field instead.
  const conflict = failure && draft && !isSaving && isChangedElsewhere(draft, saved) ? draft : null

  const write = (mine: string) => {
    // The first change starts from the saved text, later ones keep their origin. If "Plans for
    // June" made from "Plans" is being sent, the next draft is made from both.
    const { madeFrom } = draft ?? { madeFrom: [saved] }
    // What was sent may be there, though its answer got lost.
    const next = editFrom(draft && (isSaving || failure) ? [...madeFrom, draft.mine] : madeFrom, mine)
    // The old draft goes even when no edit follows, so typing the original text again brings the
    // field back to the saved one.
    discard()
    if (next) edit(next)
  }
  // A draft made from a single text was never sent, so it can be dropped when it equals the saved
  // one. After a send even an equal text goes out. In a conflict leaving saves nothing, as the
  // buttons of the note decide.
  const leave = () => {
    // What was sent before may still arrive, or be there though its answer got lost.
    if (draft?.madeFrom.length === 1 && isSame(draft.mine, saved)) discard()
    else if (!conflict) void flush()
  }
  const press = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Escape') discard()
    else if (event.key === 'Enter' && !event.shiftKey) {
      // Keeps the line break out of the text. The blur then saves through the same path as leaving
      // by mouse; Shift+Enter still starts a new line.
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
          onBlur={leave}
          onKeyDown={press}
          className="min-h-8"
        />
      </Field>
      {conflict && (
        <ChangedElsewhereNote
          what="the description"
          mine={text}
          theirs={saved}
          onKeepMine={() => {
            // Makes the draft anew from their text. The check then knows that text and lets mine
            // replace it.
            edit({ mine: conflict.mine, madeFrom: [saved] })
            void flush()
          }}
          onTakeTheirs={discard}
        />
      )}
    </>
  )
}
