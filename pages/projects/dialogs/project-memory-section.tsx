/*
 * Shows the memory systems a project belongs to, and lets the user add it to another or take it
 * out. One query delivers the groups, and the component divides them by whether their `projects`
 * contain `projectId`, so the list and the choices in the popover come from the same data and no
 * membership is kept in local state. Adding and removing are separate mutations that share one
 * place for their failure, which is why starting one resets the other.
 */
import { Network, X } from 'lucide-react'
import { Link } from 'react-router'
import { IntegrationSectionHeading } from '@/integrations/integration-logo'
import { AddFromListPopover } from '@/ui/add-from-list-popover'
import { useMemoryGroupMutations, useMemoryGroups } from '@/core/data/memory-groups'
import { IconButton } from '@/ui/icon-button'
import { LoadedList } from '@/ui/loaded-list'
import { ListSkeleton } from '@/ui/skeleton'
import { EmptyState, FailureNote } from '@/ui/states'
import { settingsPath } from '@/workspace/settings-sections'
import { SectionHeader } from './section-header'

interface ProjectMemorySectionProps {
  projectId: string
  /** The user follows the link to the settings page. */
  onNavigateAway: () => void
}

/** The memory systems of a project: its agents search the memory of the other projects in them. */
export function ProjectMemorySection({ projectId, onNavigateAway }: ProjectMemorySectionProps) {
  // `groups` is filtered on every render, also while the query is still loading or has failed, so
  // the hook must deliver an array in those states too. The rest of the result goes to both the
  // popover and the list.
  const { groups, ...query } = useMemoryGroups()
  const { addProject, removeProject } = useMemoryGroupMutations()
  const holds = ({ projects }: (typeof groups)[number]) => projects.some(({ id }) => id === projectId)
  // With groups A (has the project), B (lacks it, `can_manage` true) and C (lacks it, `can_manage`
  // false), `own` is A, the popover offers B, and C appears nowhere.
  const own = groups.filter(holds)
  // A failed addition takes precedence here, so a leftover one would hide the failure of a later
  // removal.
  const failure = addProject.failure ?? removeProject.failure

  return (
    <section className="flex flex-col gap-4">
      <SectionHeader title="Memory">
        This project's agents also search the memory of other projects in its memory systems.
      </SectionHeader>
      <div>
        <IntegrationSectionHeading
          title="Memory system"
          count={query.status === 'success' ? own.length : undefined}
        />
        <p className="mb-3 text-muted-foreground">
          Agents in the other projects can search this project's memory too, whoever is asking. New memory
          from this project is still saved only here.
        </p>
        <AddFromListPopover
          label="Add to a memory system"
          searchPlaceholder="Search memory systems"
          emptyText="No memory systems you can add this project to."
          query={query}
          name="memory systems"
          options={groups.filter((group) => group.can_manage && !holds(group))}
          disabled={addProject.isPending}
          onSelect={(groupId) => {
            // Without this, the message of an earlier failed removal would still stand below the
            // popover after a successful addition.
            removeProject.reset()
            addProject.mutate({ groupId, projectId })
          }}
        />
        {failure && <FailureNote className="mt-2">{failure}</FailureNote>}
      </div>
      <LoadedList
        query={query}
        name="memory systems"
        failure="Failed to load memory systems"
        items={own}
        loading={<ListSkeleton label="Loading memory systems" rows={2} />}
        empty={
          <EmptyState
            icon={<Network />}
            title="Not in a memory system"
            description="This project's agents search only its own memory and the workspace's."
          />
        }
      >
        <ul className="divide-y rounded-lg border">
          {own.map(({ id, name, project_count }) => (
            <li key={id} className="flex items-center gap-3 px-3 py-2">
              <Network className="text-muted-foreground" />
              <span className="min-w-0 flex-1">
                <span className="block truncate">{name}</span>
                <span className="block text-sm text-muted-foreground">
                  {project_count} {project_count === 1 ? 'project' : 'projects'}
                </span>
              </span>
              <IconButton
                label={`Remove from ${name}`}
                tooltip="Remove"
                disabled={removeProject.isPending}
                onClick={() => {
                  // Clears an earlier failed addition, which would otherwise be shown in place of
                  // whatever this removal reports.
                  addProject.reset()
                  removeProject.mutate({ groupId: id, projectId })
                }}
              >
                <X />
              </IconButton>
            </li>
          ))}
        </ul>
      </LoadedList>
      <Link
        to={settingsPath('memory-groups')}
        onClick={onNavigateAway}
        className="self-start text-primary hover:underline"
      >
        Manage memory systems
      </Link>
    </section>
  )
}
