/*
 * Turns a click on a row into a selected project and a path to navigate to. A project whose thread
 * can be told from what is known opens immediately; otherwise its threads are read first.
 */
import { projectThreadPath } from '@/core/paths'
import { readLastThreadId, resolveThreadId } from '@/core/threads'
import { awaitPage } from '@/core/waiting-keys'
import { shownWorkspaceId } from '@/workspace/lists/load-target'
import { activeThreads } from '@/workspace/lists/project-threads'
import { readProjectThreads } from '@/workspace/lists/thread-listings'
import { setSelectedProjectId } from '@/workspace/project-view'
import type { ShellNow } from './shell-now'

/** Opens what a row stands for. */
export function openActions(shell: ShellNow) {
  const openPath = (path: string): void => void shell().navigate(path)
  const openThread = (projectId: string, threadId: string): void => {
    setSelectedProjectId(projectId)
    openPath(projectThreadPath(projectId, threadId))
  }
  return {
    openPath,
    openThread,
    /** At the thread that this window had open last in it, else at its newest, which may still have to be read. */
    openProject: (projectId: string): void => {
      const last = readLastThreadId(projectId)
      const open = () => openThread(projectId, resolveThreadId(last, activeThreads.store.get(projectId)))
      // The list is looked up when open runs, not when it is defined, so after a read it finds the
      // new threads.
      if (last || activeThreads.store.get(projectId)) {
        open()
        return
      }
      const { path: from } = shell()
      const companyId = shownWorkspaceId()
      // Compares path and workspace with those at the press: whoever has gone elsewhere meanwhile
      // isn't pulled back.
      const isStillThere = () => shell().path === from && shownWorkspaceId() === companyId
      // The failure is caught here, so a failed read still ends normally for awaitPage.
      const read = readProjectThreads(projectId, isStillThere).catch((error: unknown) =>
        console.warn('[Dashboard] The threads of a project could not be read:', error),
      )
      void awaitPage(read, () => isStillThere() && open())
    },
  }
}
