/*
 * Constant data for the sample projects, keyed by short names. ProjectKey is taken from those
 * keys, so a table elsewhere that names a project missing here doesn't compile.
 */
import type { PersonKey, WorkspaceKey } from './people'

export interface ProjectSeed {
  workspace: WorkspaceKey
  name: string
  icon: string
  color: string
  /**
   * Decides between a git and a regular file system; a git project also gets a binding with main
   * as its default branch.
   */
  isGit?: boolean
  /** Everyone of the workspace unless given. */
  members?: readonly PersonKey[]
  daysOld: number
}

/**
 * With satisfies each entry is checked while the literal keys survive; annotating the constant as
 * a Record of strings would widen ProjectKey to string.
 */
export const projects = {
  storefront: {
    workspace: 'northwind',
    name: 'Storefront',
    icon: 'layers',
    color: 'teal',
    isGit: true,
    daysOld: 340,
  },
  numbers: {
    workspace: 'northwind',
    name: 'Weekly numbers',
    icon: 'trending',
    color: 'orange',
    daysOld: 120,
  },
  hiring: {
    workspace: 'northwind',
    name: 'Hiring',
    icon: 'users',
    color: 'violet',
    members: ['yara', 'mina'],
    daysOld: 45,
  },
  orders: { workspace: 'harbor', name: 'Order desk', icon: 'cart', color: 'blue', daysOld: 200 },
  suppliers: { workspace: 'harbor', name: 'Supplier check', icon: 'clipboard', color: 'green', daysOld: 30 },
  prototype: {
    workspace: 'lumen',
    name: 'Lamp prototype',
    icon: 'lightbulb',
    color: 'amber',
    isGit: true,
    daysOld: 55,
  },
} as const satisfies Record<string, ProjectSeed>

export type ProjectKey = keyof typeof projects
