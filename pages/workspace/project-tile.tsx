/*
 * Draws a project's icon in its hue, bare or centred on a tile, with both forms taking their looks
 * from projectVisual.
 */
import type { Project } from '@/core/records'
import { cn } from '@/ui/cn'
import { projectVisual } from './project-visual'

interface ProjectIconProps {
  project: Pick<Project, 'id' | 'is_personal' | 'meta'>
}

export function ProjectIcon({ project }: ProjectIconProps) {
  const { Icon, hueClass } = projectVisual(project)
  return <Icon className={hueClass} />
}

/** The icon on a ground of its colour. */
export function ProjectTile({ project }: ProjectIconProps) {
  // The ground is bg-current, which follows the text colour, so hueClass alone colours it.
  const { Icon, hueClass } = projectVisual(project)
  return (
    <span
      aria-hidden
      className={cn('grid size-8 shrink-0 place-items-center rounded-lg bg-current/12', hueClass)}
    >
      <Icon />
    </span>
  )
}
