/** Who works where. Every sample account has the same password. */

export const SAMPLE_PASSWORD = 'Orvel-practice-1'

/**
 * The const assertion keeps the values literal and read-only, and the keys are what the other
 * seeds refer to. A person has one address but may belong to several workspaces: yara is in all
 * three.
 */
export const people = {
  yara: { name: 'Yara Olsen', email: 'yara@northwind.example', timezone: 'Europe/Berlin' },
  mina: { name: 'Mina Kovacs', email: 'mina@northwind.example', timezone: 'Europe/Berlin' },
  jonas: { name: 'Jonas Oduya', email: 'jonas@northwind.example', timezone: 'Europe/London' },
  teo: { name: 'Teo Engel', email: 'teo@northwind.example', timezone: 'Europe/Berlin' },
  ines: { name: 'Ines Marchetti', email: 'ines@northwind.example', timezone: 'Europe/Paris' },
  ravi: { name: 'Ravi Menon', email: 'ravi@harborsupply.example', timezone: 'Asia/Kolkata' },
  hanna: { name: 'Hanna Lindqvist', email: 'hanna@harborsupply.example', timezone: 'Europe/Berlin' },
  samir: { name: 'Samir Haddad', email: 'samir@lumenlabs.example', timezone: 'America/New_York' },
  june: { name: 'June Park', email: 'june@lumenlabs.example', timezone: 'America/Los_Angeles' },
} as const

/**
 * Derived from the object, so adding a person there is enough, and removing one makes each typed
 * reference to that key fail to compile.
 */
export type PersonKey = keyof typeof people

/** Colleagues who are at work, though nobody has signed in for them. */
export const atWork: readonly PersonKey[] = ['jonas', 'ines', 'ravi', 'june']

interface WorkspaceSeed {
  name: string
  /** People with an address there may join by themselves. */
  domain: string
  daysOld: number
  /**
   * Listed here only; in these seeds the owner is not repeated among admins or members.
   */
  owner: PersonKey
  /**
   * Nor do admins appear again in members, so everybody in a workspace is the three taken
   * together.
   */
  admins: PersonKey[]
  members: PersonKey[]
  /**
   * Groups draw on owner, admins and members alike. The type accepts any person, so keeping to
   * people of the same workspace is up to the seed.
   */
  groups: { name: string; description: string; members: PersonKey[] }[]
}

/**
 * The satisfies check compares each entry with WorkspaceSeed without widening the keys to string,
 * which WorkspaceKey relies on.
 */
export const workspaces = {
  northwind: {
    name: 'Northwind',
    domain: 'northwind.example',
    daysOld: 412,
    owner: 'yara',
    admins: ['mina'],
    members: ['jonas', 'teo', 'ines'],
    groups: [
      {
        name: 'Shop team',
        description: 'Builds and runs the storefront.',
        members: ['yara', 'jonas', 'teo'],
      },
      { name: 'Leads', description: '', members: ['yara', 'mina'] },
    ],
  },
  harbor: {
    name: 'Harbor Supply',
    domain: 'harborsupply.example',
    daysOld: 230,
    owner: 'hanna',
    admins: ['ravi'],
    members: ['yara', 'mina'],
    groups: [{ name: 'Warehouse', description: 'Stock, orders and deliveries.', members: ['ravi', 'hanna'] }],
  },
  lumen: {
    name: 'Lumen Labs',
    domain: 'lumenlabs.example',
    daysOld: 61,
    owner: 'samir',
    admins: [],
    members: ['june', 'yara'],
    groups: [],
  },
} as const satisfies Record<string, WorkspaceSeed>

export type WorkspaceKey = keyof typeof workspaces
