/*
 * Lets the user choose who takes part in a channel, or who the primary members of a thread are.
 * The choice lives in the members object of the caller: the dialog reads it, toggles its entries
 * and asks it to save or cancel. Options are made from the directory at each render, and none is
 * offered before the present members are known. Groups can be chosen for channels alone.
 */
import { useOrgDirectory } from '@/core/data/shared-lists'
import { joinReads } from '@/core/query/read-state'
import type { OrgGroup, OrgUser } from '@/core/records'
import { AccessField } from '@/ui/access-field'
import { groupAccessOption, peopleCount, resolveAccessUserIds, userAccessOption } from '@/ui/access-options'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import type { ChatEngine } from '@/chat/engine/chat-engine'
import { useChatEngineState } from '@/chat/engine/use-engine'
import { FailureNote } from '@/ui/states'
import type { ConversationMembers } from './use-conversation-members'

const TOPIC_TEXTS = {
  title: 'Channel participants',
  description: 'Choose who can access and participate in this channel.',
  label: 'People and groups',
  placeholder: 'Add people or groups',
  emptyTitle: 'No people or groups found',
  emptyHint: 'Add people or create groups from Team members to use them here.',
}

/**
 * Needs the same keys as the texts for channels, since the dialog takes either of them apart in
 * the same way.
 */
const THREAD_TEXTS = {
  title: 'Primary thread members',
  description: 'All project members can view this thread; primary members identify owners.',
  label: 'People',
  placeholder: 'Search by name or email',
  emptyTitle: 'No people found',
  emptyHint: 'Add people from Team members to use them here.',
}

/** Those of the chosen groups that give the person access already. */
const groupsWithUser = (user: OrgUser, groupIds: readonly string[]): string[] =>
  user.groups.filter(({ id }) => groupIds.includes(id)).map(({ name }) => name)

interface ConversationMembersDialogProps {
  /**
   * Also says whether the dialog is open. The Cancel button and any other way of closing both end
   * in its cancel.
   */
  members: ConversationMembers
  isTopic: boolean
  /**
   * Read for its error only. The page sends the errors of the members there, which is how they get
   * into this dialog.
   */
  engine: ChatEngine
}

export function ConversationMembersDialog({ members, isTopic, engine }: ConversationMembersDialogProps) {
  // The rest is the read state of the whole directory. A thread waits for the users alone, because
  // it shows no groups.
  const { users: orgUsers, groups: orgGroups, usersQuery, ...directory } = useOrgDirectory()
  const error = useChatEngineState(engine, (state) => state.error)
  // The footer counts the set of people that these ids lead to, so somebody who is chosen and also
  // belongs to a chosen group counts once.
  const { userIds, groupIds, areKnown, isSaving } = members
  // Title and description go to the dialog itself, and whatever is left is spread into the access
  // field.
  const { title, description, ...texts } = isTopic ? TOPIC_TEXTS : THREAD_TEXTS

  const userOption = (user: OrgUser) => {
    const selected = userIds.includes(user.id)
    const option = userAccessOption(user, selected, () => members.toggleUser(user.id))
    // Somebody in Design and Sales, of which only Design is chosen, is disabled with the note "Has
    // access via Design". Whoever is chosen directly stays enabled, or they could not be taken out
    // again.
    const through = selected ? [] : groupsWithUser(user, groupIds)
    return through.length > 0
      ? { ...option, disabled: true, note: `Has access via ${through.join(', ')}` }
      : option
  }
  const groupOption = (group: OrgGroup) =>
    groupAccessOption(group, orgUsers, groupIds.includes(group.id), () => members.toggleGroup(group.id))
  return (
    <Dialog
      open={members.isOpen}
      onOpenChange={members.cancel}
      title={title}
      description={description}
      footer={
        <>
          <span className="mr-auto text-sm text-muted-foreground">
            {areKnown && peopleCount(resolveAccessUserIds(userIds, groupIds, orgUsers).size)}
          </span>
          <Button disabled={isSaving} onClick={members.cancel}>
            Cancel
          </Button>
          <Button variant="primary" disabled={isSaving || !areKnown} onClick={() => void members.save()}>
            {isSaving ? 'Saving...' : 'Save'}
          </Button>
        </>
      }
    >
      <AccessField
        query={joinReads(members.query, isTopic ? directory : usersQuery)}
        {...texts}
        startsFocused
        people={areKnown ? orgUsers.map(userOption) : []}
        groups={areKnown && isTopic ? orgGroups.map(groupOption) : []}
      />
      {error && <FailureNote className="mt-2">{error}</FailureNote>}
    </Dialog>
  )
}
