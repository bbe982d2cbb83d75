/*
 * Works on agent threads, singly or by project. Services differ in how much of a thread they
 * answer with, so create, archive and unarchive fall back on `threadsApi.get` when the answer
 * lacks what callers need. That fallback costs a second request.
 */
import type { AgentThread } from '../records'
import { soundThread } from '../sound-records'
import { at, del, get, listed, post, put, query } from './operation'

interface NewThread {
  title: string
  agent_type: AgentThread['agent_type']
  reuse_git_session_id?: string
}

/** Some services do it without a word of what the thread is now. */
const changed =
  (threadId: string) =>
  async (answer: unknown): Promise<AgentThread> =>
    soundThread.one(answer) ?? threadsApi.get(threadId)

/**
 * `changed` names this table above its definition. That works because it touches the table only
 * when an answer arrives, after the module has loaded.
 */
export const threadsApi = {
  listByProject: (projectId: string, status?: string) =>
    get(at`/projects/${projectId}/threads`, query({ status: status || undefined })).then(soundThread.list),
  /** The threads of several projects, keyed by project id. */
  listByProjects: async (projectIds: string[], status?: string) => {
    const threads = await get<Record<string, AgentThread[]> | null>(
      at`/threads`,
      query({ project_ids: projectIds.join(','), status: status || undefined }),
    )
    // Null becomes an empty record, so callers can look up a project id without a check.
    return threads ?? {}
  },
  /** Its first message goes to its session: where the answer leaves that out, the thread is read. */
  create: async (projectId: string, thread: NewThread): Promise<AgentThread> => {
    const answer = soundThread.answered(await post(at`/projects/${projectId}/threads`, thread))
    const asked = { project_id: projectId, ...thread }
    // The later spread wins: asked for title "Draft" and answered with title "Plan", the thread is
    // called "Plan". Fields the answer omits keep the requested values.
    const made = { ...asked, ...answer }
    // The thread exists by now, so a failed read must not make creation look failed. The catch
    // puts `answer` back in, and the result may then still lack a `session_id`.
    return made.session_id ? made : { ...made, ...(await threadsApi.get(made.id).catch(() => answer)) }
  },
  get: (threadId: string) => get(at`/threads/${threadId}`).then(soundThread.answered),
  update: (threadId: string, changes: Partial<AgentThread>) =>
    put<AgentThread>(at`/threads/${threadId}`, changes),
  archive: (threadId: string) => post(at`/threads/${threadId}/archive`).then(changed(threadId)),
  unarchive: (threadId: string) => post(at`/threads/${threadId}/unarchive`).then(changed(threadId)),
  delete: (threadId: string) => del(at`/threads/${threadId}`),
  fork: async (threadId: string): Promise<{ id: string; thread?: AgentThread | undefined }> => {
    const { id, thread } = await post<{ id: string; thread?: unknown }>(at`/threads/${threadId}/fork`)
    // The id is returned separately, so a caller can go on to the fork even when no thread record
    // came with it.
    return { id, thread: soundThread.one(thread) }
  },
  listPrimaryMembers: (threadId: string) =>
    listed(get<{ user_id: string }[]>(at`/threads/${threadId}/primary-members`)),
  updatePrimaryMembers: (threadId: string, userIds: string[]) =>
    put<{ user_id: string }[]>(at`/threads/${threadId}/primary-members`, { user_ids: userIds }),
}
