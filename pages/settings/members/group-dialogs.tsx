/*
 * Creates, edits and deletes groups of users in three form dialogs, and words what a deletion
 * takes away. Creating and editing run their requests through `changes.attempt`, whose result is a
 * failure text or nothing, while deleting is a cached mutation that reports its own failure. An
 * edit may overlap with somebody else's, so saving settles the name and description first, then
 * reads the users afresh and sends only the differences in membership. Each dialog refreshes the
 * directory before it closes after a success, so the page behind it is up to date by then.
 */
import { capitalize } from '@/core/capitalize'
import { countText } from '@/core/count-text'
import { Folder, MessageSquare, Plug } from 'lucide-react'
import { type ReactNode, useId, useState } from 'react'
import { useOrgUsers } from '@/core/data/shared-lists'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { type GroupUsage, usersApi } from '@/core/endpoints/users'
import { messageOf } from '@/core/message-of'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import type { OrgGroup, OrgUser } from '@/core/records'
import { useSharedChoice, useSharedEdit } from '@/core/use-shared-edit'
import { AccessField } from '@/ui/access-field'
import { userAccessOption } from '@/ui/access-options'
import { ChangedElsewhereNotes } from '@/ui/changed-elsewhere'
import { Field } from '@/ui/field'
import { Input, TextArea } from '@/ui/input'
import { orgUserDisplayName, orgUsersInGroup } from '@/ui/members'
import { SettingsChip } from '@/ui/settings-rows'
import { useGrowingList } from '@/ui/use-growing-list'
import type { DirectoryChanges } from './directory-changes'
import { FormDialog } from '@/ui/form-dialog'
import { LoadingNote } from '@/ui/states'
import { isEveryone } from './groups-table'

interface GroupDialogProps {
  users: readonly OrgUser[]
  changes: DirectoryChanges
  onClose: () => void
}

/**
 * A group without a description gets '' here, so the text area has a string to show and the saved
 * and edited texts can be compared field by field.
 */
const groupText = ({ name, description }: OrgGroup) => ({ name, description: description ?? '' })

/**
 * Sends up to two requests, the group first because adding members needs its id. Once the group
 * exists the dialog closes even if the members could not be added: submitting the same form again
 * would create a second group.
 */
export function CreateGroupDialog({ users, changes, onClose }: GroupDialogProps) {
  const [text, setText] = useState({ name: '', description: '' })
  const members = useSharedChoice()
  const [isBusy, setIsBusy] = useState(false)
  const [error, setError] = useState<string>()

  const create = async () => {
    setIsBusy(true)
    // Filled inside the callback, since `attempt` hands back just the failure. It is read only
    // where there was none, so the '' never reaches a request.
    let groupId = ''
    const failure = await changes.attempt(async () => {
      // A blank description becomes undefined, which JSON leaves out: ' Support ' with no
      // description is sent as {"name":"Support"}.
      const [name, description] = [text.name.trim(), text.description.trim() || undefined]
      groupId = (await usersApi.createGroup({ name, description })).id
    }, 'Failed to create group')
    // A failed creation leaves the dialog open with the typed text and the reason; a success
    // clears the message of an earlier try.
    setError(failure)
    if (!failure) {
      // Nobody chosen means no second request. The result of this attempt is not read, because the
      // dialog closes either way.
      if (members.chosen.length > 0)
        await changes.attempt(
          () => usersApi.addGroupMembers(groupId, members.chosen),
          'Group created, but failed to add the selected members. Add them from the Edit member modal.',
        )
      await changes.refresh()
      onClose()
    }
    setIsBusy(false)
  }
  return (
    <FormDialog
      title="Create group"
      description="Groups are reusable across project membership and thread ownership workflows."
      submitLabel="Create group"
      busyLabel="Creating..."
      isBusy={isBusy}
      error={error}
      canSubmit={text.name.trim() !== ''}
      onSubmit={() => void create()}
      onClose={onClose}
    >
      <GroupText value={text} onChange={(changes) => setText({ ...text, ...changes })} />
      <PeopleField label="Initial members" hint="(optional)" users={users} {...members} />
    </FormDialog>
  )
}

/**
 * Keeps two independent edits, the text and the membership. Each starts from what was saved when
 * the dialog opened and is merged at saving with what is stored by then.
 */
export function EditGroupDialog({ group, users, changes, onClose }: GroupDialogProps & { group: OrgGroup }) {
  // The parameter hides the prop of the same name on purpose of use: rendering passes the users at
  // hand, saving passes a fresh reading.
  const memberIdsIn = (users: readonly OrgUser[]) => orgUsersInGroup(users, group.id).map(({ id }) => id)
  const members = useSharedChoice(memberIdsIn(users))
  const text = useSharedEdit({
    saved: groupText(group),
    // Where the fresh list no longer holds the group, the one the dialog was opened with stands in
    // for it.
    read: async () => groupText((await changes.readGroups()).find(({ id }) => id === group.id) ?? group),
    // Unlike on creation, an emptied description is sent as ''. As undefined it would drop out of
    // the JSON and the old description would stay.
    write: ({ name, description }) =>
      usersApi.updateGroup(group.id, { name: name.trim(), description: description.trim() }),
  })
  const [isBusy, setIsBusy] = useState(false)
  const [error, setError] = useState<string>()

  const save = async () => {
    // Kept apart from the failure because saving the text can also end with false and no error,
    // when somebody else has changed the same field. The dialog must then stay open to show the
    // conflict.
    let isSaved = false
    setIsBusy(true)
    const failure = await changes.attempt(async () => {
      isSaved = await text.save()
      // Membership is left alone until the conflict in the text is settled, so one press never
      // saves half of an edit that still has a question open.
      if (!isSaved) return
      const latest = memberIdsIn(await changes.readUsers())
      // Puts the viewer's own changes onto the latest members. Opened with Ann, with Ann then
      // taken out and Cy put in: if Bo has joined meanwhile, latest is Ann and Bo, wanted is Bo
      // and Cy, so Cy is added, Ann is removed and Bo is left as he is.
      const wanted = members.onTopOf(latest)
      const [isMember, isWanted] = [new Set(latest), new Set(wanted)]
      const added = wanted.filter((id) => !isMember.has(id))
      const removed = latest.filter((id) => !isWanted.has(id))
      // Empty differences send nothing. If adding fails, removing is not tried; the next save
      // computes both lists from a new reading, so what already went through is not sent again.
      if (added.length > 0) await usersApi.addGroupMembers(group.id, added)
      if (removed.length > 0) await usersApi.removeGroupMembers(group.id, removed)
    }, 'Failed to save group')
    // Also after a failure: the steps before it have been done.
    await changes.refresh()
    setIsBusy(false)
    setError(failure)
    // Both conditions are needed: a conflict leaves `isSaved` false without a failure, and a
    // refused change of members leaves a failure although the text is saved.
    if (isSaved && !failure) onClose()
  }
  return (
    <FormDialog
      title="Edit group"
      description="Update this group's details and manage its members."
      submitLabel="Save changes"
      busyLabel="Saving..."
      isBusy={isBusy}
      error={error}
      canSubmit={text.value.name.trim() !== ''}
      onSubmit={() => void save()}
      onClose={onClose}
    >
      <ChangedElsewhereNotes
        conflicts={text.conflicts}
        names={{ name: 'the name', description: 'the description' }}
      />
      <GroupText
        value={text.value}
        onChange={text.change}
        nameNote={isEveryone(group) && "The default Everyone group can't be renamed."}
      />
      {isEveryone(group) ? (
        <EveryoneSection users={users} />
      ) : (
        <PeopleField label="Members" users={users} {...members} />
      )}
    </FormDialog>
  )
}

function EveryoneSection({ users }: { users: readonly OrgUser[] }) {
  const { drawn, onScroll } = useGrowingList(users.length)
  return (
    <section>
      <h3 className="text-sm font-medium">Members</h3>
      <p className="mt-1 mb-2 text-sm text-muted-foreground">
        Every workspace member belongs to the default Everyone group automatically — it can't be edited here.
      </p>
      <div onScroll={onScroll} className="flex max-h-40 flex-wrap gap-1 overflow-y-auto">
        {users.slice(0, drawn).map((user) => (
          <SettingsChip key={user.id}>{orgUserDisplayName(user)}</SettingsChip>
        ))}
      </div>
    </section>
  )
}

interface GroupTextProps {
  value: ReturnType<typeof groupText>
  /**
   * Reports only the field that was typed in; the receiver merges it with the other one.
   */
  onChange: (changes: Partial<ReturnType<typeof groupText>>) => void
  /** Why the name stays as it is. */
  nameNote?: string | false
}

/**
 * `nameNote` does two jobs: a text is shown as the hint and also disables the name, while false or
 * nothing leaves the name open to editing.
 */
const GroupText = ({ value: { name, description }, onChange, nameNote }: GroupTextProps) => (
  <>
    <Field label="Name" hint={nameNote}>
      <Input
        placeholder="Group name, e.g. Engineering"
        disabled={Boolean(nameNote)}
        value={name}
        onChange={({ target }) => onChange({ name: target.value })}
      />
    </Field>
    <Field label="Description">
      <TextArea
        className="min-h-19"
        placeholder="Description"
        value={description}
        onChange={({ target }) => onChange({ description: target.value })}
      />
    </Field>
  </>
)

/**
 * `chosen` and `toggle` are named as in the result of `useSharedChoice`, which both dialogs spread
 * into this component. Renaming them here breaks that.
 */
interface PeopleFieldProps {
  label: string
  hint?: string
  users: readonly OrgUser[]
  chosen: readonly string[]
  toggle: (userId: string) => void
}

function PeopleField({ label, hint, users, chosen, toggle }: PeopleFieldProps) {
  const inputId = useId()
  // A set, so that marking the options does not search the whole choice once for each user.
  const isChosen = new Set(chosen)
  return (
    <div className="flex flex-col gap-1.5">
      <label htmlFor={inputId} className="text-sm font-medium">
        {label} {hint && <span className="font-normal text-muted-foreground">{hint}</span>}
      </label>
      <AccessField
        query={useOrgUsers()}
        inputId={inputId}
        label="Search people"
        placeholder="Search people"
        people={users.map((user) => userAccessOption(user, isChosen.has(user.id), () => toggle(user.id)))}
        emptyTitle="No people found."
      />
    </div>
  )
}

/** What is lost with the group, in a sentence. */
export function deletionText(usage: GroupUsage | undefined, isLoading: boolean, memberCount: number): string {
  // Has to come first: while loading, `usage` is undefined and would otherwise read as a group
  // used nowhere.
  if (isLoading) return 'Checking where this group is used…'
  // After a failed look-up there is no usage either; the empty lists then lead on to the member
  // count.
  const { projects, topics, integrations } = usage ?? { projects: [], topics: [], integrations: [] }
  // Use elsewhere outranks the members. With 1 project, 2 topics and no integration the sum is 3,
  // and the sentence names all three counts, the 0 included.
  if (projects.length + topics.length + integrations.length > 0)
    return `Deleting it will remove the group from ${countText(projects.length, 'project')}, ${countText(topics.length, 'channel')}, and ${countText(integrations.length, 'integration')}. This can't be undone.`
  if (memberCount > 0)
    return `This group has ${countText(memberCount, 'member')}. Deleting it will remove them from the group. This can't be undone.`
  return "This can't be undone."
}

/**
 * Deleting is blocked while the usage is being looked up, but not after the look-up has failed:
 * the error is shown and the button works.
 */
export function DeleteGroupDialog({
  group,
  users,
  changes,
  onClose,
}: GroupDialogProps & { group: OrgGroup }) {
  const lookUp = useWorkspaceQuery({
    queryKey: (companyId) => queryKeys.org.groupUsage(companyId, group.id),
    // The answer, or a single list in it, may be null. Turning each into an array here lets the
    // rest of the dialog read lengths without checking.
    queryFn: async (): Promise<GroupUsage> => {
      const { projects, topics, integrations } = (await usersApi.getGroupUsage(group.id)) ?? {}
      return { projects: projects ?? [], topics: topics ?? [], integrations: integrations ?? [] }
    },
    staleTime: 0,
  })
  // What is known from an earlier look may have changed: nobody decides on it.
  const isLoading = lookUp.isLoading || lookUp.isFetching
  // Hides an earlier answer during a refetch, so the description and the lists below it wait for
  // the same fresh data.
  const usage = isLoading ? undefined : lookUp.data
  const remove = useCachedMutation({
    // Closing comes last, so a refused deletion throws before it and the dialog stays open with
    // the reason.
    async mutationFn() {
      await usersApi.deleteGroup(group.id)
      await changes.refresh()
      onClose()
    },
    // Somebody else may have deleted it.
    onError: () => void changes.refresh(),
    unexplained: 'Failed to delete group',
  })
  // A failed deletion is the more recent news and takes precedence over a failed look-up.
  const error = remove.failure ?? (lookUp.error && messageOf(lookUp.error, 'Failed to load usage'))

  return (
    <FormDialog
      size="sm"
      title={`Delete “${group.name}”?`}
      description={deletionText(usage, isLoading, orgUsersInGroup(users, group.id).length)}
      submitLabel="Delete"
      busyLabel="Deleting…"
      danger
      isBusy={remove.isPending}
      canSubmit={!isLoading}
      error={error ? capitalize(error) : undefined}
      onSubmit={() => remove.mutate()}
      onClose={onClose}
    >
      {isLoading && <LoadingNote>Loading where this group is used…</LoadingNote>}
      {usage && usage.projects.length + usage.topics.length + usage.integrations.length > 0 && (
        <div className="flex max-h-72 flex-col gap-3 overflow-y-auto">
          <p className="font-medium">The group will be removed from:</p>
          <GroupUsageList
            label="Projects"
            icon={<Folder />}
            entries={usage.projects.map(({ name }) => name)}
          />
          <GroupUsageList
            label="Channels"
            icon={<MessageSquare />}
            entries={usage.topics.map(({ title }) => title)}
          />
          <GroupUsageList
            label="Integrations"
            icon={<Plug />}
            entries={usage.integrations.map(({ provider, label }) =>
              label ? `${provider} · ${label}` : provider,
            )}
          />
        </div>
      )}
    </FormDialog>
  )
}

interface GroupUsageListProps {
  label: string
  icon: ReactNode
  entries: readonly string[]
}

/**
 * Draws nothing for an empty list, heading included. The entries are plain strings and may repeat,
 * so their position serves as the key.
 */
const GroupUsageList = ({ label, icon, entries }: GroupUsageListProps) =>
  entries.length > 0 && (
    <section>
      <h3 className="flex items-center gap-1.5 text-xs font-medium text-muted-foreground uppercase">
        {icon} {label}
      </h3>
      <ul className="mt-1">
        {entries.map((entry, place) => (
          <li key={place} title={entry} className="truncate pl-5.5">
            {entry}
          </li>
        ))}
      </ul>
    </section>
  )
