import type { PersonKey } from './people'

/** What the activity log of the first workspace begins with, beside what agents did and who came when. In minutes ago. */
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
  [1490, 'mina', 'org.user.role_changed', { name: 'Ines Marchetti', previous_role: 'admin', role: 'member' }],
  [170, 'jonas', 'project.updated', { name: 'Storefront' }],
]

/** When people sign in, in minutes of the day, on each of the last days. */
export const signIns: readonly [who: PersonKey, minute: number][] = [
  ['mina', 455],
  ['yara', 490],
  ['jonas', 512],
  ['teo', 535],
  ['ines', 541],
]
export const DAYS_OF_SIGN_INS = 30
