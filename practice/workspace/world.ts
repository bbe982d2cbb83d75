/**
 * Everything that the practice workspace knows, in memory. What several resources read stands here; what one
 * resource alone needs, it keeps in a part of its own (`worldPart`). A reset makes a new world.
 */
import { createHash, randomUUID } from 'node:crypto'

import type { Company, IsoTime, OrgGroup, Project } from '@/core/records'

import type { Conversation, StoredMessage, ToolCall } from './talks/conversation-records'
import type { GitRemotes } from './projects/git-remotes'

export interface World {
  readonly now: () => Date
  /** Waits, as the scripted agent does between its steps; rejects when the signal fires. */
  readonly pause: (milliseconds: number, signal: AbortSignal) => Promise<void>
  /** Where links in mails lead. */
  readonly pagesUrl: string
  /** What a real service would have sent. */
  readonly mail: Mail[]
  readonly log: (line: string) => void
  readonly announce: Announcer
  /** None where there is no git. */
  readonly gitRemotes: GitRemotes | null
  readonly accounts: Map<string, Account>
  readonly companies: Map<string, StoredCompany>
  readonly members: Member[]
  /** People who count as online without a page of theirs. */
  readonly atWork: Set<string>
  readonly groups: Map<string, Group>
  readonly projects: Map<string, StoredProject>
  /** Agent threads, channels, direct messages and discussions: one kind of record, told apart by `kind`. */
  readonly conversations: Map<string, Conversation>
  /** By conversation, oldest first. */
  readonly messages: Map<string, StoredMessage[]>
  readonly toolCalls: Map<string, ToolCall>
}

/** Sends frames to the pages that listen. Each frame reaches only sockets of people who may see it. */
export interface Announcer {
  /** To every page that has this chat session open. */
  toSession(sessionId: string, frame: Frame): void
  /** On the company channel; to `userIds` alone when given. */
  toCompany(companyId: string, frame: Frame, userIds?: readonly string[]): void
  /** On the user channel, to one person's pages of that workspace. */
  toUser(companyId: string, userId: string, frame: Frame): void
  /** To the desktop host behind one person's pages of that workspace. */
  toHost(companyId: string, userId: string, frame: Frame): void
  /** Closes the sockets of a person who may no longer listen there. */
  shutOut(companyId: string, userId: string): void
}

export type Frame = { type: string } & Record<string, unknown>

export interface Mail {
  to: string
  subject: string
  code?: string
  link?: string
}

export interface Account {
  id: string
  zitadel_user_id: string
  email: string
  name: string
  /** None for people who only come through single sign-on. */
  password_hash: string
  timezone: string | null
  profile_image_url: string | null
  is_super_admin: boolean
  onboarding_completed: boolean
}

export interface StoredCompany extends Company {
  /** People with an address there may join by themselves. */
  domain: string
}

export interface Member {
  company_id: string
  user_id: string
  role: string
  deactivated: boolean
  /** Made the workspace. */
  is_org_creator: boolean
  created_at: IsoTime
}

export interface Group extends OrgGroup {
  company_id: string
  description: string
  user_ids: string[]
}

export interface StoredProject extends Project {
  company_id: string
  description: string
  status: 'active' | 'archived'
  created_by: string
  created_at: IsoTime
  updated_at: IsoTime
  instructions: string
  /** People who are in it by name; members of its groups are in it too. */
  user_ids: string[]
  group_ids: string[]
}

export function createWorld(
  surroundings: Pick<World, 'now' | 'pause' | 'pagesUrl' | 'log' | 'announce' | 'gitRemotes'>,
): World {
  return {
    ...surroundings,
    mail: [],
    accounts: new Map(),
    companies: new Map(),
    members: [],
    atWork: new Set(),
    groups: new Map(),
    projects: new Map(),
    conversations: new Map(),
    messages: new Map(),
    toolCalls: new Map(),
  }
}

/**
 * One resource's own records, made with `seed` when a world is first asked for them:
 * `const schedules = worldPart((world) => new Map<string, Schedule>())`, then `schedules(world).get(id)`.
 */
export function worldPart<Records>(seed: (world: World) => Records): (world: World) => Records {
  const parts = new WeakMap<World, { records: Records }>()
  return (world) => {
    const part = parts.get(world) ?? { records: seed(world) }
    parts.set(world, part)
    return part.records
  }
}

export function sendMail(world: World, mail: Mail): void {
  world.mail.push(mail)
  world.log(`Mail to ${mail.to}: ${mail.subject}: ${mail.code ?? mail.link ?? ''}`)
}

export const newId = (): string => randomUUID()

/** The same id for the same name at every start, so that links and remembered workspaces stay good. */
export function stableId(name: string): string {
  const hex = createHash('sha256').update(name).digest('hex')
  return hex.replace(/^(.{8})(.{4}).(.{3}).(.{3})(.{12}).*$/, '$1-$2-4$3-a$4-$5')
}

/** The world's present, as records carry it. */
export const isoNow = (world: World): IsoTime => world.now().toISOString()

// The sample data counts its times back from there, in minutes.
export const HOUR = 60
export const DAY = 24 * HOUR

export const isoAgo = (world: World, minutes: number): IsoTime =>
  new Date(world.now().getTime() - minutes * 60_000).toISOString()
