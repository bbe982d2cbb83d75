/*
 * Lays out the settings of a project as a dialog with a navigation column and one visible section.
 * The caller owns which section is chosen and hears of changes through `onSectionChange`; the
 * dialog itself holds just the renaming flag. Members are read once, in the dialog, and handed to
 * the members section, so the number in the navigation and the list of entries follow the same
 * edits. The integrations section stays mounted and is hidden by a class, while the others mount
 * when they are shown.
 */
import { Network, Plug, Settings, Users } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useOrgDirectory } from '@/core/data/shared-lists'
import { joinReads } from '@/core/query/read-state'
import type { Project } from '@/core/records'
import { IntegrationSectionHeading } from '@/integrations/integration-logo'
import { ShareRecipientsPicker } from '@/integrations/share-recipients-picker'
import { BareDialog } from '@/ui/dialog'
import { ListRow } from '@/ui/list-row'
import { orgUsersInGroup } from '@/ui/members'
import { FailureNote } from '@/ui/states'
import type { ProjectSettingsSection } from '@/workspace/outlet-context'
import { ProjectTile } from '@/workspace/project-tile'
import type { Rename } from '../rename-field'
import { ProjectGeneralSection, useProjectAppearance } from './project-general-section'
import { ProjectMemorySection } from './project-memory-section'
import { SectionHeader } from './section-header'
import { useProjectMembers } from './use-project-members'

interface ProjectSettingsDialogProps {
  section: ProjectSettingsSection
  onSectionChange: (section: ProjectSettingsSection) => void
  onClose: () => void
  project: Project
  onRename: Rename
  /** The tools that the project's agents may use. */
  tools: ReactNode
}

/**
 * The order here is the order in the navigation. `isShared` marks sections that make sense only
 * when a project can have other people in it; they are left out for a personal project.
 */
const SECTIONS = [
  { id: 'general', label: 'General', Icon: Settings, isShared: false },
  { id: 'members', label: 'Members', Icon: Users, isShared: true },
  { id: 'memory', label: 'Memory', Icon: Network, isShared: true },
  { id: 'integrations', label: 'Integrations', Icon: Plug, isShared: false },
] as const

export function ProjectSettingsDialog({
  section,
  onSectionChange,
  onClose,
  project,
  onRename,
  tools,
}: ProjectSettingsDialogProps) {
  // Lifted out of the general section because the dialog needs it: while a rename is going on,
  // Escape must not take its default effect, or the key would close all the settings with it.
  const [isRenaming, setIsRenaming] = useState(false)
  // Laid over the project for the tile in the navigation, so the tile shows the appearance that
  // this hook reports and not the one in the record.
  const { meta } = useProjectAppearance(project)
  const { users, usersQuery } = useOrgDirectory()
  const members = useProjectMembers(project.id)
  // Groups are resolved to the ids of their users, so that they can be compared with the people
  // who were added directly.
  const throughGroups = members.groupIds.flatMap((id) => orgUsersInGroup(users, id).map((user) => user.id))
  // Both reads must have succeeded: without the directory the groups would resolve to nobody, and
  // the count would come out too low.
  const isCounted = joinReads(members.query, usersQuery).status === 'success'
  // The set counts a person once, however many ways they have in. With `userIds` a and b and a
  // group of b and c, the list is a, b, b, c and the count is 3. Neither 0 nor undefined puts a
  // number in the navigation.
  const accessCount = isCounted ? new Set([...members.userIds, ...throughGroups]).size : undefined
  const sections = SECTIONS.filter(({ isShared }) => !isShared || !project.is_personal)
  // The requested section comes from outside and may not exist for this project. Asking for
  // `memory` in a personal project shows `general`, and the navigation marks that one as selected.
  const shown = sections.some(({ id }) => id === section) ? section : 'general'

  return (
    <BareDialog
      open
      onOpenChange={onClose}
      onEscape={(event) => isRenaming && event.preventDefault()}
      focusesFields={false}
      title="Project settings"
      className="h-180 max-w-220 flex-row overflow-hidden"
    >
      <nav
        aria-label="Project settings sections"
        className="flex w-52 shrink-0 flex-col gap-0.5 border-r bg-background p-3"
      >
        <div className="mb-3 flex items-center gap-2.5 px-1 pt-1">
          <ProjectTile project={{ ...project, meta }} />
          <div className="min-w-0">
            <p className="truncate font-semibold">{project.name}</p>
            <p className="text-xs text-muted-foreground">Project settings</p>
          </div>
        </div>
        {sections.map(({ id, label, Icon: SectionIcon }) => (
          <ListRow
            key={id}
            icon={<SectionIcon />}
            selected={id === shown}
            trailing={id === 'members' && Boolean(accessCount) && <span>{accessCount}</span>}
            onClick={() => onSectionChange(id)}
          >
            {label}
          </ListRow>
        ))}
      </nav>
      <div className="min-w-0 flex-1 overflow-y-auto px-11 pt-5 pb-8">
        {shown === 'general' && (
          <ProjectGeneralSection
            project={project}
            accessCount={accessCount}
            onRename={onRename}
            isRenaming={isRenaming}
            onRenamingChange={setIsRenaming}
            onManageMembers={() => onSectionChange('members')}
          />
        )}
        {shown === 'members' && <MembersSection members={members} />}
        {shown === 'memory' && <ProjectMemorySection projectId={project.id} onNavigateAway={onClose} />}
        {/* Keeps what it has loaded while another section shows. */}
        <section className={shown === 'integrations' ? 'flex flex-col gap-4' : 'hidden'}>
          <SectionHeader title="Integrations" />
          {/* In the side panel, where it stands too, it keeps clear of the edges. */}
          <div className="-m-3">{tools}</div>
        </section>
      </div>
    </BareDialog>
  )
}

/**
 * Takes the members from the dialog and doesn't call their hook again, so an edit made here also
 * changes the count in the navigation at once.
 */
function MembersSection({ members }: { members: ReturnType<typeof useProjectMembers> }) {
  const directory = useOrgDirectory()
  const { userIds, groupIds, query, error, setMembers } = members
  // The type is part of the id because users and groups share one list: user `7` becomes `user:7`,
  // group `7` becomes `org_group:7`. Revoking builds the same strings again to find the entry, so
  // both places must keep this format.
  const entryOf = (subject_type: 'org_group' | 'user', subject_id: string, subject_name?: string | null) => ({
    id: `${subject_type}:${subject_id}`,
    subject_type,
    subject_id,
    subject_name,
    granted_at: '',
  })
  // Groups come first, then people. An id that the directory doesn't know, or doesn't know yet,
  // still gets an entry, only without a name.
  const entries = [
    ...groupIds.map((id) =>
      entryOf('org_group', id, directory.groups.find((group) => group.id === id)?.name),
    ),
    ...userIds.map((id) => {
      // An empty name falls through to the email as well, since `||` is used and not `??`.
      const user = directory.users.find((one) => one.id === id)
      return entryOf('user', id, user?.name || user?.email)
    }),
  ]
  return (
    <section className="flex flex-col gap-4">
      <SectionHeader title="Members">
        People and groups added here can see every thread in this project.
      </SectionHeader>
      {error && <FailureNote>{error}</FailureNote>}
      <div>
        <IntegrationSectionHeading
          title="Who has access"
          count={query.status === 'success' ? entries.length : undefined}
        />
        <ShareRecipientsPicker
          shares={entries}
          query={query}
          failure="Failed to load project members"
          emptyText="No members yet. Only you can see this project."
          onShare={(type, id) =>
            type === 'user' ? setMembers([...userIds, id], groupIds) : setMembers(userIds, [...groupIds, id])
          }
          onRevoke={(entryId) =>
            setMembers(
              userIds.filter((id) => entryId !== `user:${id}`),
              groupIds.filter((id) => entryId !== `org_group:${id}`),
            )
          }
        />
      </div>
    </section>
  )
}
