/*
 * Shows the general settings of a project: its name, look, access and whether it is archived.
 * Changes of the look go through useProjectAppearance, which lays an unsaved choice over the
 * stored look and, on saving, applies it to the latest look from the backend. Renaming and member
 * management are handed to callbacks of the parent, while archiving is a mutation of its own.
 * Answers from the backend are written to the cached project list, and the project queries are
 * then marked as outdated.
 */
import { Pencil, Users } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { trackEvent } from '@/core/analytics'
import { projectsApi } from '@/core/endpoints/projects'
import { changeEntry, putEntry } from '@/core/query/list-changes'
import { outdate } from '@/core/query/other-windows'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import type { Project, ProjectMeta } from '@/core/records'
import { formatDate } from '@/core/time-text'
import { useEditSaver } from '@/core/use-edit-saver'
import { SettingsCard, SettingsRow, SettingsRowIcon, SettingsSection } from '@/ui/settings-rows'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { ConfirmDialog } from '@/ui/confirm-dialog'
import { FailureNote } from '@/ui/states'
import { cachedProject, changeProjects } from '@/workspace/lists/cached-lists'
import { type Rename, RenameField } from '../rename-field'
import { projectVisual } from '@/workspace/project-visual'
import { ProjectColorPicker, projectColorOf, ProjectIconPicker, projectIconOf } from './project-look-pickers'
import { SectionHeader } from './section-header'

/** Somebody else may have chosen another colour or icon by then. */
type ChangeLook = (latest: ProjectMeta) => ProjectMeta

/** A choice shows before the backend has it. Only the latest one tells how it went. */
export function useProjectAppearance({ id, meta }: Project) {
  const { activeWorkspaceId } = useAuth()
  // The key contains the project's id, which keeps the edits of one project apart from those of
  // another.
  const { draft, failure, edit } = useEditSaver<ChangeLook, Project>(`project-appearance:${id}`, {
    check: async () => {
      const latest = await projectsApi.get(id)
      // Only meta is copied to the cache, so that a foreign choice shows at once while the other
      // fields of the entry stay as they are.
      changeProjects(changeEntry<Project>(id, { meta: latest.meta }))
      return latest
    },
    // The second argument is the result of the check. Where the save runs without one, the cached
    // project takes its place.
    save: async (change, latest = cachedProject(id)) => {
      // A closing page that has left the workspace doesn't know what else was chosen, and would remove it.
      if (!latest) throw new Error('The project is unknown here.')
      // The backend gets the whole look, not the changed key alone. With { icon: 'box' } stored,
      // choosing green sends { icon: 'box', color: 'green' }; without the latest look the icon
      // would be lost.
      const meta = change(latest.meta ?? {})
      // The cache takes the backend's answer before the queries are marked as outdated, so the
      // saved look doesn't have to wait for a new fetch.
      changeProjects(changeEntry<Project>(id, await projectsApi.update(id, { meta })))
      void outdate(queryKeys.projects.all(activeWorkspaceId))
    },
    unexplained: 'Failed to save appearance',
    forgetsRefused: true,
  })
  // Without a draft the look passes through unchanged. The same function serves the display and
  // the next edit.
  const withDraft: ChangeLook = (latest) => draft?.(latest) ?? latest
  return {
    meta: withDraft(meta ?? {}),
    error: draft ? undefined : failure,
    // A new choice is put on top of the unsaved one instead of replacing it. Red followed by the
    // box icon turns {} into { color: 'red' } and then into { color: 'red', icon: 'box' }, so one
    // save carries both.
    change: (change: ChangeLook) => edit((latest) => change(withDraft(latest))),
  }
}

interface ProjectGeneralSectionProps {
  project: Project
  /** None while it isn't known. */
  accessCount: number | undefined
  onRename: Rename
  /**
   * Held by the parent, so the name field opens and closes only through onRenamingChange.
   */
  isRenaming: boolean
  onRenamingChange: (isRenaming: boolean) => void
  onManageMembers: () => void
}

export function ProjectGeneralSection({
  project,
  accessCount,
  onManageMembers,
  ...renaming
}: ProjectGeneralSectionProps) {
  const isPersonal = project.is_personal
  // This meta includes the unsaved choice. It is what the pickers mark and what Identity gets in
  // place of the stored one, so the page follows a press at once.
  const { meta, error, change } = useProjectAppearance(project)
  const color = projectColorOf(meta.color)
  const icon = projectIconOf(meta.icon)
  // The key is first taken out and then added again if there is a choice. From { icon: 'box',
  // color: 'red' }, choosing green gives { icon: 'box', color: 'green' }, and taking the colour
  // back gives { icon: 'box' } with no color key left.
  const choose = (key: 'color' | 'icon', choice: string | undefined) =>
    change(({ [key]: _earlier, ...rest }) => (choice ? { ...rest, [key]: choice } : rest))

  return (
    <section className="flex flex-col gap-6">
      <SectionHeader title="General">
        How this project looks, who can see it, and whether it's active.
      </SectionHeader>
      <Identity project={{ ...project, meta }} {...renaming} />
      <SettingsSection
        heading="h3"
        title="Appearance"
        description="Shown in the sidebar and wherever this project appears."
        action={
          (meta.color || meta.icon) && (
            <Button variant="ghost" onClick={() => change(() => ({}))}>
              Reset to automatic
            </Button>
          )
        }
      >
        <SettingsCard>
          <StackedSettingsRow label="Color" description={color?.label ?? 'Automatic. Pick one to set it.'}>
            <ProjectColorPicker value={meta.color} onChange={(key) => choose('color', key)} />
          </StackedSettingsRow>
          {!isPersonal && (
            <StackedSettingsRow
              label="Icon"
              description={icon ? 'Tinted with the project color.' : 'Automatic. Pick one to set it.'}
            >
              <ProjectIconPicker value={meta.icon} onChange={(key) => choose('icon', key)} color={color} />
            </StackedSettingsRow>
          )}
        </SettingsCard>
        {error && <FailureNote>{error}</FailureNote>}
      </SettingsSection>
      <SettingsSection heading="h3" title="Access">
        <SettingsCard>
          <SettingsRow
            lead={
              <SettingsRowIcon>
                <Users />
              </SettingsRowIcon>
            }
            label={isPersonal ? 'Only you' : 'Members'}
            description={accessText(isPersonal, accessCount)}
          >
            {!isPersonal && <Button onClick={onManageMembers}>Manage</Button>}
          </SettingsRow>
        </SettingsCard>
      </SettingsSection>
      <Status project={project} />
    </section>
  )
}

/**
 * The order matters: a personal project ignores the count, and an unknown count must not read as
 * "No members yet."
 */
const accessText = (isPersonal: boolean, count: number | undefined): string => {
  if (isPersonal) return 'Personal project. Only you can see it.'
  if (count === undefined) return 'Members can see every thread.'
  if (count === 0) return 'No members yet.'
  // A count of 1 gives "1 member can see every thread.", and 2 gives "2 members can see every
  // thread."
  return `${count} ${count === 1 ? 'member' : 'members'} can see every thread.`
}

interface StackedSettingsRowProps {
  label: string
  description: string
  children: ReactNode
}

/** For a control that is too large to stand beside its label. */
const StackedSettingsRow = ({ label, description, children }: StackedSettingsRowProps) => (
  <div className="flex flex-col gap-3 border-b px-4 py-3 last:border-b-0">
    <div>
      <p className="font-medium">{label}</p>
      <p className="text-sm text-muted-foreground">{description}</p>
    </div>
    {children}
  </div>
)

/**
 * Derived from the section's props, so that the remaining props can be passed on as they are and
 * the two can't drift apart.
 */
type IdentityProps = Pick<
  ProjectGeneralSectionProps,
  'project' | 'onRename' | 'isRenaming' | 'onRenamingChange'
>

function Identity({ project, onRename, isRenaming, onRenamingChange }: IdentityProps) {
  // Works from the project with the unsaved look merged in, so the large icon changes together
  // with the pickers.
  const { Icon, hueClass } = projectVisual(project)
  const kind = project.is_personal ? 'Personal project' : 'Shared project'
  return (
    <SettingsCard className="flex items-center gap-4 p-4">
      <span
        aria-hidden
        className={cn(
          'grid size-12 shrink-0 place-items-center rounded-xl bg-current/12 [&_.lucide]:size-6',
          hueClass,
        )}
      >
        <Icon />
      </span>
      <div className="min-w-0 flex-1">
        {isRenaming ? (
          <div className="-ml-3.25">
            <RenameField
              name={project.name}
              label="Project name"
              onRename={onRename}
              failure="Couldn't rename the project"
              onDone={() => onRenamingChange(false)}
            />
          </div>
        ) : (
          <p className="truncate text-md font-semibold">{project.name}</p>
        )}
        <p className="text-sm text-muted-foreground">
          {[kind, project.created_at && `Created ${formatDate(project.created_at)}`]
            .filter(Boolean)
            .join(' · ')}
        </p>
      </div>
      {!isRenaming && (
        <Button icon={<Pencil />} onClick={() => onRenamingChange(true)}>
          Rename
        </Button>
      )}
    </SettingsCard>
  )
}

/**
 * One mutation serves both directions. Unarchiving starts straight from the button, and archiving
 * only after the dialog has been confirmed.
 */
function Status({ project }: { project: Project }) {
  const { activeWorkspaceId } = useAuth()
  const [isConfirming, setIsConfirming] = useState(false)
  // Chooses the label, the button and the request, so the three agree within a render.
  const isArchived = project.status === 'archived'

  // Used by the mutation and by the dialog, so a failure without an explanation reads the same in
  // both places.
  const unexplained = 'Failed to update project status'
  // The Unarchive button uses mutate(), whose failure appears in the note under the card. The
  // dialog uses mutateAsync(), whose promise lets it follow the outcome itself.
  const { isPending, failure, mutate, mutateAsync, reset } = useCachedMutation({
    mutationFn: () => projectsApi[isArchived ? 'unarchive' : 'archive'](project.id),
    // The changed project replaces its entry in the cached list, and the new status comes back
    // through the project prop. Only archiving is tracked.
    onSuccess: (changed) => {
      if (!isArchived) trackEvent('project_archived')
      changeProjects(putEntry(changed))
      void outdate(queryKeys.projects.all(activeWorkspaceId))
    },
    unexplained,
  })
  return (
    <SettingsSection heading="h3" title="Status">
      <SettingsCard>
        <SettingsRow
          lead={
            <SettingsRowIcon>
              <span
                className={cn('size-2 rounded-full', isArchived ? 'bg-faint-foreground' : 'bg-success')}
              />
            </SettingsRowIcon>
          }
          label={isArchived ? 'Archived' : 'Active'}
          description={
            isArchived
              ? 'Data is kept, but the project is inactive.'
              : 'Archiving keeps all data and marks the project inactive.'
          }
        >
          {isArchived ? (
            <Button busy={isPending} disabled={!activeWorkspaceId} onClick={() => mutate()}>
              Unarchive
            </Button>
          ) : (
            <Button
              disabled={isPending || !activeWorkspaceId}
              onClick={() => {
                // Clears the failure of an earlier try. It would otherwise appear again under the
                // card when the dialog is closed without a new try.
                reset()
                setIsConfirming(true)
              }}
              className="text-danger"
            >
              Archive
            </Button>
          )}
        </SettingsRow>
      </SettingsCard>
      {!isConfirming && failure && <FailureNote>{failure}</FailureNote>}
      <ConfirmDialog
        open={isConfirming}
        onOpenChange={setIsConfirming}
        title="Archive project"
        description="Existing data is kept, but the project is marked inactive."
        confirmLabel="Archive project"
        danger
        unexplained={unexplained}
        onConfirm={() => mutateAsync()}
      />
    </SettingsSection>
  )
}
