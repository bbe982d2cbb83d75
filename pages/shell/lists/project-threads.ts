/** The agent threads of every project of the workspace, each project's newest activity first. */
import type { AgentThread } from '@/core/records'
import { KeyedStore, useAllKeys, useKey } from './keyed-store'

export type Threads = readonly AgentThread[]

const NO_THREADS: Threads = []

const threadsByProject = new KeyedStore<Threads>()
/** Which project's list holds a thread. */
const projectOfThread = new Map<string, string>()

/** For a screen: one project's threads. Other projects' threads don't redraw it. */
export const useProjectThreads = (projectId: string | null | undefined): Threads =>
  useKey(threadsByProject, projectId) ?? NO_THREADS

/** For a screen that shows threads of all projects at once, by project id. */
export const useProjectAgents = () => useAllKeys(threadsByProject)

export const projectThreads = (projectId: string): Threads => threadsByProject.get(projectId) ?? NO_THREADS
export const allProjectThreads = () => threadsByProject.all()
export const projectIdOfThread = (threadId: string): string | undefined => projectOfThread.get(threadId)

const index = (projectId: string, before: Threads, after: Threads) => {
  for (const { id } of before) projectOfThread.delete(id)
  for (const { id } of after) projectOfThread.set(id, projectId)
}

/** Changes the list of one project; what comes back unsorted is shown in that order. */
export function changeProjectThreads(projectId: string, update: (threads: Threads) => Threads): void {
  const before = projectThreads(projectId)
  const after = update(before)
  if (after === before) return
  index(projectId, before, after)
  threadsByProject.set(projectId, after)
}
