import type { PersonKey } from './people'

/** What the activity log of the first workspace begins with, oldest first. Times are minutes ago. */
export const activity: readonly [
  minutesAgo: number,
  who: PersonKey,
  event: string,
  details: Record<string, string>,
][] = [
  [6400, 'yara', 'project.created', { name: 'Hiring' }],
  [6390, 'yara', 'project.members_updated', { name: 'Hiring' }],
  [4300, 'mina', 'org.user.invited', { email: 'ines@northwind.example' }],
  [4200, 'ines', 'org.user.joined', {}],
  [2900, 'mina', 'org.group.created', { name: 'Leads' }],
  [1500, 'jonas', 'topic.created', { title: 'launch' }],
  [180, 'yara', 'auth.login', {}],
]
