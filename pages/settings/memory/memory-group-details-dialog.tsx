/*
 * Shows one memory group with its projects and, where `can_manage` allows it, lets the viewer add
 * and remove projects, go on to the editor or delete the group. Nothing of `group` is copied into
 * state, so a change appears when the parent passes a newer one. Adding and removing are sent at
 * once, without a save step, and share a single failure line. Deleting asks for confirmation and
 * closes the dialog after it has succeeded.
 */
import { Network, Pencil, Trash2, X } from 'lucide-react'
import { useState } from 'react'
import { useMemoryGroupMutations } from '@/core/data/memory-groups'
import { useProjects } from '@/core/data/shared-lists'
import type { MemoryGroup } from '@/core/endpoints/memory'
import { AddFromListPopover } from '@/ui/add-from-list-popover'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { ConfirmDialog } from '@/ui/confirm-dialog'
import { Dialog } from '@/ui/dialog'
import { IconButton } from '@/ui/icon-button'
import { SettingsCard, SettingsRow, SettingsRowIcon, SettingsSection } from '@/ui/settings-rows'
import { FailureLine } from '@/ui/states'
import { ProjectTile } from '@/workspace/project-tile'

/**
 * The sentence shown at the limit spells out the number 25, so both have to change together.
 */
const MOST_PROJECTS = 25

const projectsNoun = (count: number): string => (count === 1 ? 'project' : 'projects')

/**
 * Goes by the full count, hidden projects included: with one project visible out of three there is
 * no hint, because sharing already has its two.
 */
const hintFor = (count: number): string | undefined => {
  if (count === 0) return 'No projects yet. Add at least two so their agents can share memory.'
  return count === 1 ? 'Add another project to start sharing memory.' : undefined
}

interface MemoryGroupDetailsDialogProps {
  group: MemoryGroup
  onEdit: () => void
  onClose: () => void
}

/**
 * The right to manage comes with the group itself, in `can_manage`, and not from the viewer's
 * general permissions. Without it the dialog is read-only.
 */
export function MemoryGroupDetailsDialog({ group, onEdit, onClose }: MemoryGroupDetailsDialogProps) {
  const { id, name, description, projects, project_count, can_manage } = group
  // Renamed because `projects` already means those in the group. These are the candidates for the
  // popover, less the personal, the archived and those that the viewer can see are in the group.
  const { projects: allProjects, ...projectsQuery } = useProjects()
  const { addProject, removeProject, remove } = useMemoryGroupMutations()
  const [isDeleting, setIsDeleting] = useState(false)
  // `projects` has just those that the viewer may see, while the count covers the others too: 5
  // counted and 2 listed leave 3. A count lower than the list gives a negative number, which the
  // check for `hidden > 0` keeps off the screen.
  const hidden = project_count - projects.length
  const hint = hintFor(project_count)
  // Hidden projects take up places as well: 20 visible and 5 hidden make the group full.
  const isFull = project_count >= MOST_PROJECTS

  return (
    <Dialog
      open
      onOpenChange={onClose}
      focusesFields={false}
      lead={
        <SettingsRowIcon>
          <Network />
        </SettingsRowIcon>
      }
      title={name}
      description={`${description || 'Memory system'} · ${project_count} ${projectsNoun(project_count)}`}
      action={
        can_manage && (
          <Button icon={<Pencil />} onClick={onEdit}>
            Edit
          </Button>
        )
      }
    >
      <div className="flex flex-col gap-5">
        <SettingsSection
          heading="h3"
          title="Projects"
          description="Their agents search each other's memory."
          action={
            can_manage && (
              <AddFromListPopover
                compact
                label="Add project"
                searchPlaceholder="Search projects"
                emptyText="No projects to add. Personal and archived projects can't join."
                query={projectsQuery}
                name="projects"
                options={allProjects.filter(
                  (project) =>
                    !project.is_personal &&
                    project.status !== 'archived' &&
                    !projects.some((member) => member.id === project.id),
                )}
                disabled={isFull || addProject.isPending}
                onSelect={(projectId) => {
                  // Clears the failure of an earlier removal, which would otherwise still stand on
                  // the shared line while a project is added.
                  removeProject.reset()
                  addProject.mutate({ groupId: id, projectId })
                }}
              />
            )
          }
        >
          <SettingsCard>
            {projects.map((project) => (
              <ProjectRow
                key={project.id}
                project={project}
                onRemove={
                  can_manage &&
                  (() => {
                    // Needed for more than tidiness: the failure line prefers
                    // `addProject.failure`, so an old one would hide the failure of this removal.
                    addProject.reset()
                    removeProject.mutate({ groupId: id, projectId: project.id })
                  })
                }
                isBusy={removeProject.isPending}
              />
            ))}
            {hidden > 0 && (
              <p className="border-b px-4 py-3 text-muted-foreground last:border-b-0">
                +{hidden} {projectsNoun(hidden)} you can't see
              </p>
            )}
            {hint && <p className="px-4 py-3 text-muted-foreground">{hint}</p>}
          </SettingsCard>
          <p className="text-xs text-muted-foreground">
            New memory is still saved only to the project it came from.
          </p>
          <FailureLine>{addProject.failure ?? removeProject.failure}</FailureLine>
          {isFull && can_manage && (
            <p className="text-sm text-muted-foreground">
              This memory system has reached the limit of 25 projects.
            </p>
          )}
        </SettingsSection>
        {can_manage && (
          <SettingsCard>
            <SettingsRow
              label="Delete memory system"
              description="Projects stop searching each other's memory. Each keeps its own."
            >
              <Button icon={<Trash2 />} className="text-danger" onClick={() => setIsDeleting(true)}>
                Delete
              </Button>
            </SettingsRow>
          </SettingsCard>
        )}
      </div>
      <ConfirmDialog
        danger
        open={isDeleting}
        onOpenChange={setIsDeleting}
        title={`Delete ${name}?`}
        description="Projects stop searching each other's memory. No memory is deleted: each project keeps its own."
        confirmLabel="Delete memory system"
        onConfirm={async () => {
          // Awaited with `mutateAsync`, which rejects on failure, so `onClose` isn't reached and
          // the dialog stays open. Plain `mutate` would return at once and close it before the
          // outcome is known.
          await remove.mutateAsync(id)
          onClose()
        }}
      />
    </Dialog>
  )
}

interface ProjectRowProps {
  project: MemoryGroup['projects'][number]
  /** None for who may not. */
  onRemove: (() => void) | false
  /**
   * Comes from the one removal mutation that the rows share, so while a project is being removed
   * the buttons of all rows are disabled.
   */
  isBusy: boolean
}

/**
 * A project can be archived and still belong to the group, hence the badge. Once removed it can't
 * be added back while it is archived, because the popover leaves such projects out.
 */
function ProjectRow({ project, onRemove, isBusy }: ProjectRowProps) {
  return (
    <SettingsRow
      lead={<ProjectTile project={project} />}
      label={
        <span className="flex items-center gap-2">
          <span className="truncate">{project.name}</span>
          {project.status === 'archived' && <Badge>Archived</Badge>}
        </span>
      }
    >
      {onRemove && (
        <IconButton
          label={`Remove ${project.name}`}
          tooltip="Remove from memory system"
          disabled={isBusy}
          onClick={onRemove}
        >
          <X />
        </IconButton>
      )}
    </SettingsRow>
  )
}
