/*
 * Lets the user choose the project in which new agents start. While the query loads there is only
 * a note; after that `LoadedList` gets both the query and the items and wraps the select with its
 * tooltip. The choice is held by the parent: `selected` comes in, and a pick goes out through
 * `onChoose` as a project id. `inPickerOrder` is for callers and isn't applied here.
 */
import type { QueryResult } from '@/core/query/use-cached-query'
import type { Project } from '@/core/records'
import { ProjectIcon } from '@/workspace/project-tile'
import { LoadedList } from '@/ui/loaded-list'
import { Select, SelectItem } from '@/ui/select'
import { Tooltip } from '@/ui/tooltip'
import { LoadingNote } from '@/ui/states'

/** The first is where an agent starts unless another is chosen. */
export const inPickerOrder = (projects: readonly Project[]): Project[] =>
  projects.toSorted((a, b) => Number(b.is_personal) - Number(a.is_personal) || a.name.localeCompare(b.name))

interface ProjectPickerProps {
  /**
   * The options appear in the order given here, so a caller that wants the personal project first
   * has to sort beforehand.
   */
  projects: readonly Project[]
  query: QueryResult<unknown>
  /**
   * Undefined while nothing is chosen; the select then gets no value and has its placeholder to
   * show.
   */
  selected: Project | undefined
  isDisabled: boolean
  onChoose: (projectId: string) => void
}

export function ProjectPicker({ projects, query, selected, isDisabled, onChoose }: ProjectPickerProps) {
  if (query.isLoading) return <LoadingNote className="h-7 px-2 text-sm">Loading...</LoadingNote>
  return (
    <LoadedList
      inline
      items={projects}
      name="projects"
      empty="Create a project to get started"
      query={query}
      className="text-muted-foreground"
    >
      <Tooltip label="Project new agents are started in" side="top">
        <span className="flex min-w-0">
          <Select
            variant="ghost"
            label="Project"
            placeholder="Select project"
            value={selected?.id}
            onValueChange={onChoose}
            disabled={isDisabled}
            className="max-w-56 rounded-full"
          >
            {projects.map((project) => (
              <SelectItem key={project.id} value={project.id} icon={<ProjectIcon project={project} />}>
                {project.name}
              </SelectItem>
            ))}
          </Select>
        </span>
      </Tooltip>
    </LoadedList>
  )
}
