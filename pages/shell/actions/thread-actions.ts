/*
 * Carries out what rows ask for their conversations and projects: archive, fork, rename, restore
 * and delete. An action mostly calls the service first and changes the cached lists, pins and
 * unread counts once that has answered. The layout is read through `shell()` at the moment it is
 * needed, so that whoever has gone to another page meanwhile isn't moved. Archiving and renaming
 * reject on failure; forking, restoring and deleting report it and resolve.
 */
import { projectsApi } from '@/core/endpoints/projects'
import { threadsApi } from '@/core/endpoints/threads'
import { topicsApi } from '@/core/endpoints/topics'
import { projectThreadPath, ROUTES } from '@/core/paths'
import { changeEntry } from '@/core/query/list-changes'
import { outdate } from '@/core/query/other-windows'
import { queryKeys } from '@/core/query/query-keys'
import type { AgentThread, Project } from '@/core/records'
import { createEditSaver } from '@/core/saved-edit'
import { checkName, isChangedElsewhere, type MemberEdit, NamedElsewhere } from '@/core/shared-edit'
import { NEW_THREAD_ID, threadDisplayTitle } from '@/core/threads'
import { showAnswered } from '@/ui/steady-area'
import { tellFailure } from '@/ui/tell-failure'
import { changeProjects, forgetTopic, showTitle } from '@/workspace/lists/cached-lists'
import { shownWorkspaceId } from '@/workspace/lists/load-target'
import {
  forgetArchivedThread,
  listArchivedThread,
  listRestoredThread,
} from '@/workspace/lists/project-threads'
import { listFork } from '@/workspace/lists/thread-listings'
import { clearUnread } from '@/workspace/lists/unread'
import { unpinThread } from '@/workspace/lists/pinned-threads'
import { changeProjectView, setSelectedProjectId } from '@/workspace/project-view'
import { actionState } from '../action-state'
import { refreshThreads } from './refresh-threads'
import type { ShellNow } from './shell-now'

/** What a row says of the conversation that it shows. */
interface ThreadRef {
  /**
   * For a 'topic' this is the id of the channel.
   */
  threadId: string
  threadType: 'topic' | 'agent'
  /** Only agent threads have one. */
  projectId?: string | undefined
}

const named = {
  topic: {
    read: async (id: string) => (await topicsApi.get(id)).title,
    write: (id: string, title: string) => topicsApi.update(id, { title }),
    show: showTitle,
  },
  agent: {
    // Compared as it is displayed, since the name from which an edit began is the displayed one
    // too.
    read: async (id: string) => threadDisplayTitle((await threadsApi.get(id)).title),
    write: (id: string, title: string) => threadsApi.update(id, { title }),
    show: showTitle,
  },
  project: {
    read: async (id: string) => (await projectsApi.get(id)).name,
    write: (id: string, name: string) => projectsApi.update(id, { name }),
    show: (id: string, name: string) => {
      changeProjects(changeEntry<Project>(id, { name }))
      void outdate(queryKeys.projects.all(shownWorkspaceId()))
    },
  },
}

/** Rejects when it fails: the field for the name shows why. A page that closes meanwhile sends the name all the same. */
async function rename(kind: keyof typeof named, id: string, name: MemberEdit<string>): Promise<void> {
  const { read, write, show } = named[kind]
  // Stays the user's own name until the check has read the stored one, so that a failed reading
  // isn't taken for a rename by somebody else.
  let latest = name.mine
  const saver = createEditSaver({
    check: async () => {
      latest = await read(id)
      checkName(name, latest)
    },
    save: (mine: string) => write(id, mine),
    unexplained: '',
    forgetsRefused: true,
  })
  saver.edit(name.mine)
  if (await saver.flush()) show(id, name.mine)
  else if (isChangedElsewhere(name, latest)) {
    // Begun from 'Shop' while the service has 'Theirs', a rename to 'Mine' isn't written: the row
    // changes to 'Theirs' and the error names it.
    show(id, latest)
    throw new NamedElsewhere(latest)
  } else throw new Error(saver.getState().failure)
}

/**
 * Returns the handler for a `catch`. It doesn't throw again, so a promise that ends with it
 * resolves; `onArchiveThread` rethrows by itself.
 */
const noteFailure = (what: string, told: string) => (error: unknown) => {
  console.error(`[Dashboard] Failed to ${what} thread:`, error)
  tellFailure(told, error)
}

/** What rows do to the threads, channels and projects that they show. */
export function threadActions(shell: ShellNow) {
  async function archiveTopic(topicId: string) {
    await topicsApi.delete(topicId)
    forgetTopic(topicId)
    const { open, navigate } = shell()
    // Replaces the entry in the history, so that going back doesn't lead to the archived channel.
    if (open.topicId === topicId) void navigate(ROUTES.DASHBOARD, { replace: true })
  }

  async function archiveAgentThread(threadId: string) {
    const thread = await threadsApi.archive(threadId)
    listArchivedThread(thread)
    // Read after the request, as another thread may have been opened while it ran.
    const { open, navigate } = shell()
    if (open.threadId === threadId) void navigate(projectThreadPath(thread.project_id, NEW_THREAD_ID))
    // The time makes the key differ when the same thread is archived a second time.
    actionState.setState({ archiveUndo: { key: `${threadId}:${Date.now()}`, threadId } })
  }

  // Shared by all calls of `onForkThread`, so a second click on the same thread does nothing until
  // the first fork has ended.
  const beingForked = new Set<string>()

  async function openFork(projectId: string, fork: AgentThread) {
    // Must be read before the selection changes below, or the two projects would always be equal.
    const { selectedProjectId, navigate } = shell()
    setSelectedProjectId(projectId)
    changeProjectView({ panelMode: 'threads' })
    void navigate(projectThreadPath(projectId, fork.id))
    // Selecting another project reads its threads anyway.
    if (projectId === selectedProjectId)
      await refreshThreads(projectId, '[Dashboard] Failed to refresh agents after fork:')
  }

  return {
    /** Rejects when it fails, so that the row becomes usable again. */
    onArchiveThread: async ({ threadId, threadType }: ThreadRef): Promise<void> => {
      actionState.setState({ archivingId: threadId })
      try {
        await (threadType === 'topic' ? archiveTopic(threadId) : archiveAgentThread(threadId))
        // Reached only after the service has agreed; a refused conversation keeps its pin.
        unpinThread(threadId)
      } catch (error) {
        noteFailure('archive', `Couldn't archive the ${threadType === 'topic' ? 'channel' : 'agent'}`)(error)
        throw error
      } finally {
        actionState.setState({ archivingId: null })
      }
    },

    onForkThread: async ({
      threadId,
      projectId,
    }: Pick<ThreadRef, 'threadId' | 'projectId'>): Promise<void> => {
      const companyId = shownWorkspaceId()
      const { path, canSendMessages } = shell()
      if (!companyId || !projectId || !canSendMessages || beingForked.has(threadId)) return
      beingForked.add(threadId)
      try {
        const { id, thread } = await threadsApi.fork(threadId)
        // The thread is read only if the answer lacks it. Its project is set to that of the row,
        // as the fork may come without one.
        const fork = { ...(thread ?? (await threadsApi.get(id))), project_id: projectId }
        // In another workspace the fork belongs neither in the lists nor on the screen.
        if (shownWorkspaceId() !== companyId) return
        // The backend may list it only a moment later.
        listFork(projectId, fork)
        // The fork is listed in any case, but opened only for somebody who is still on the page
        // where they asked for it.
        if (shell().path === path) void openFork(projectId, fork)
      } catch (error) {
        noteFailure('fork', "Couldn't fork the agent")(error)
      } finally {
        // Runs also after a failure or an early return, so that the thread can be forked again.
        beingForked.delete(threadId)
      }
    },

    onRenameThread: ({ threadId, threadType }: ThreadRef, name: MemberEdit<string>) =>
      rename(threadType, threadId, name),
    onRenameProject: (projectId: string, name: MemberEdit<string>) => rename('project', projectId, name),

    onRestoreThread: (threadId: string): Promise<void> =>
      threadsApi
        .unarchive(threadId)
        .then(listRestoredThread)
        .then(showAnswered)
        .catch(noteFailure('restore', "Couldn't restore the agent")),

    onDeleteThreadPermanently: (threadId: string): Promise<void> =>
      threadsApi
        .delete(threadId)
        .then(() => {
          // Only after the deletion has succeeded; otherwise the thread stays listed and keeps its
          // unread count.
          forgetArchivedThread(threadId)
          clearUnread(threadId)
        })
        .catch(noteFailure('permanently delete', "Couldn't delete the agent")),

    onDismissArchiveUndo: () => actionState.setState({ archiveUndo: null }),
  }
}
