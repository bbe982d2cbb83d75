/*
 * Collects a name, a look and the members of a new shared project, then creates it in two
 * requests: the project first, its members second. The mutation keeps the created project in a
 * ref, so that a failure of the second request can be tried again without making a second project.
 * The cached project list gets the new entry as soon as it exists, before its members are saved.
 * The dialog closes only when both steps are through, and it moves on to the project's thread only
 * if the check taken at the start still holds.
 */
import { Folder } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { trackEvent } from '@/core/analytics'
import { useOrgDirectory } from '@/core/data/shared-lists'
import { projectsApi } from '@/core/endpoints/projects'
import { messageOf } from '@/core/message-of'
import { projectThreadPath } from '@/core/paths'
import { putEntry } from '@/core/query/list-changes'
import { outdate } from '@/core/query/other-windows'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import type { Project } from '@/core/records'
import { NEW_THREAD_ID } from '@/core/threads'
import { useSharedChoice } from '@/core/use-shared-edit'
import { useStillHere } from '@/core/use-still-here'
import { AccessField } from '@/ui/access-field'
import { groupAccessOption, userAccessOption } from '@/ui/access-options'
import { MemberAvatar } from '@/ui/avatar'
import { ChosenChip } from '@/ui/chosen-chip'
import { cn } from '@/ui/cn'
import { FormDialog } from '@/ui/form-dialog'
import { Input } from '@/ui/input'
import { changeProjects } from '@/workspace/lists/cached-lists'
import { setSelectedProjectId } from '@/workspace/project-view'
import { PROJECT_COLORS, PROJECT_ICONS } from '@/workspace/project-visual'
import { ProjectColorPicker, projectColorOf, ProjectIconPicker, projectIconOf } from './project-look-pickers'

/**
 * Math.random() stays below 1, so the index runs from 0 to length - 1: with 10 entries, 0.97 gives
 * 9. An empty list has no entry to take a key from, and the read would throw.
 */
const anyKeyOf = (entries: readonly { key: string }[]): string =>
  entries[Math.floor(Math.random() * entries.length)]!.key

/** Begins with an empty form, another colour and another icon each time it is opened. */
export function NewProjectDialog({ onClose }: { onClose: () => void }) {
  const navigate = useNavigate()
  const { activeWorkspaceId, dbUser } = useAuth()
  const currentUserId = dbUser?.id
  const directory = useOrgDirectory()
  const [name, setName] = useState('')
  const [color, setColor] = useState<string | undefined>(() => anyKeyOf(PROJECT_COLORS))
  const [icon, setIcon] = useState<string | undefined>(() => anyKeyOf(PROJECT_ICONS))
  const people = useSharedChoice()
  const groups = useSharedChoice()
  /** Once the project exists, another try only adds its members. */
  const created = useRef<Project>(undefined)
  const stillHere = useStillHere()

  // Rejects when the request fails or its answer has no id. The ref that calls this then stays
  // unset, and the next submit creates again.
  const create = async (): Promise<Project> => {
    // A colour or icon that was taken back leaves no key at all, rather than a key set to
    // undefined. With both taken back, meta is {}.
    const meta = { ...(color && { color }), ...(icon && { icon }) }
    const project = await projectsApi.create({ name: name.trim(), file_system_type: 'regular', meta })
    // The member request and the thread path are both built from the id, so an answer without one
    // has to end the run before the list is changed.
    if (!project?.id) throw new Error('Project created but server returned no project ID')
    trackEvent('project_created')
    changeProjects(putEntry(project))
    return project
  }

  const addMembers = async (projectId: string) => {
    // The current user goes first, ahead of the chosen people, so the request names them even when
    // nobody else was picked.
    const users = [...(currentUserId ? [currentUserId] : []), ...people.chosen]
    if (users.length + groups.chosen.length === 0) return
    await projectsApi.updateMembers(projectId, {
      users: users.map((user_id) => ({ user_id })),
      groups: groups.chosen.map((group_id) => ({ group_id })),
    })
  }

  const { isPending, failure, mutate } = useCachedMutation({
    mutationFn: async () => {
      // Taken before the first await, so that the question asked after the last one covers the
      // whole time the requests took.
      const isStillHere = stillHere()
      // Assigned only once create() has resolved. If the members fail afterwards, the next submit
      // finds the project here, skips create() and goes straight to addMembers().
      created.current ??= await create()
      const { id, onboarding_thread_id } = created.current
      // Says that the project exists, since a plain error would suggest that nothing was made. The
      // original reason follows in the same message.
      await addMembers(id).catch((reason: unknown) => {
        throw new Error(`The project is made, but its members could not be added. ${messageOf(reason, '')}`)
      })
      // The requests may end after the user has gone elsewhere. The project is still made and the
      // dialog told to close, but the selection and the page are then left alone.
      if (isStillHere()) {
        setSelectedProjectId(id)
        void navigate(projectThreadPath(id, onboarding_thread_id || NEW_THREAD_ID))
      }
      onClose()
    },
    // Runs for a failure of either step. The form stays open with its values, because onClose() is
    // reached only at the end of a successful run.
    onError: (error) => {
      console.error('[Dashboard] Failed to create project:', error)
      // It may exist, though the answer got lost.
      void outdate(queryKeys.projects.all(activeWorkspaceId))
    },
    unexplained: 'Failed to create project',
  })

  // Undefined until the directory holds the user, and the "You" chip is missing until then. It is
  // the very object from the directory's list, which is why the people below can be filtered by
  // identity.
  const currentUser = directory.users.find(({ id }) => id === currentUserId)
  const colorEntry = projectColorOf(color)
  // A choice that was taken back has no entry in the table, so the preview falls back to a folder.
  const Icon = projectIconOf(icon)?.Icon ?? Folder

  return (
    <FormDialog
      title="New project"
      description={<span className="sr-only">Set up a shared workspace and decide who has access.</span>}
      submitLabel="Create project"
      busyLabel="Creating..."
      isBusy={isPending}
      canSubmit={name.trim() !== ''}
      error={failure}
      onSubmit={mutate}
      onClose={onClose}
    >
      <div className="flex flex-col gap-5">
        <div className="flex items-center gap-3">
          <span
            aria-hidden
            className={cn(
              'grid size-10 shrink-0 place-items-center rounded-lg [&_.lucide]:size-5',
              colorEntry ? [colorEntry.tile, colorEntry.text] : 'bg-selected text-muted-foreground',
            )}
          >
            <Icon />
          </span>
          <div className="flex-1">
            <Input
              aria-label="Project name"
              placeholder="Project name"
              value={name}
              onChange={({ target }) => setName(target.value)}
            />
          </div>
        </div>
        <Row label="Color">
          <ProjectColorPicker value={color} onChange={setColor} disabled={isPending} />
        </Row>
        <Row label="Icon">
          <ProjectIconPicker value={icon} onChange={setIcon} color={colorEntry} disabled={isPending} />
        </Row>
        <Row label="Access">
          <AccessField
            isFloating
            query={directory}
            label="Access"
            fixedToken={
              currentUser && (
                <ChosenChip
                  name="You"
                  lead={
                    <MemberAvatar
                      size="2xs"
                      label={currentUser.name || currentUser.email || 'You'}
                      member={currentUser}
                    />
                  }
                />
              )
            }
            people={directory.users
              .filter((user) => user !== currentUser)
              .map((user) =>
                userAccessOption(user, people.chosen.includes(user.id), () => people.toggle(user.id)),
              )}
            groups={directory.groups.map((group) =>
              groupAccessOption(group, directory.users, groups.chosen.includes(group.id), () =>
                groups.toggle(group.id),
              ),
            )}
            placeholder="Add people or groups"
            emptyTitle="No people or groups found"
            emptyHint="Add people or create groups from Team members to use them here."
          />
        </Row>
      </div>
    </FormDialog>
  )
}

/**
 * The label is hidden from screen readers because the controls placed in a row bring their own
 * accessible names.
 */
const Row = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className="flex flex-col gap-2">
    <span aria-hidden className="text-sm font-medium">
      {label}
    </span>
    {children}
  </div>
)
