/*
 * Creates a project from the dialog's form, adds its members and then opens its first thread. The
 * two requests can fail separately, so the created project is remembered and a second try goes
 * straight on to the members. Closing the dialog doesn't stop a running request; it only keeps the
 * result from changing the page, and a failure is then reported outside the dialog.
 */
import { useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { trackEvent } from '@/core/analytics'
import { useOrgDirectory } from '@/core/data/shared-lists'
import { projectsApi } from '@/core/endpoints/projects'
import { messageOf } from '@/core/message-of'
import { projectThreadPath } from '@/core/paths'
import { putEntry } from '@/core/query/list-changes'
import type { Project, ProjectMeta } from '@/core/records'
import { NEW_THREAD_ID } from '@/core/threads'
import { useStillHere } from '@/core/use-still-here'
import { NewProjectDialog } from '@/projects/dialogs/new-project-dialog'
import { tellFailure } from '@/ui/tell-failure'
import { changeProjects } from '@/workspace/lists/cached-lists'
import { setSelectedProjectId } from '@/workspace/project-view'
import { actionState } from '../action-state'
import { emptyProjectForm, filterAccessCandidates, newProjectRequest } from './new-project-form'

const close = () => actionState.setState({ isNewProjectOpen: false })

/** Every opening begins with an empty form. */
export function NewProject() {
  const navigate = useNavigate()
  const { dbUser } = useAuth()
  const { users, groups } = useOrgDirectory()
  const currentUserId = dbUser?.id ?? null
  // The function runs on the first render only, so a user who becomes known later isn't filled
  // into the form; addMembers therefore adds the current user itself.
  const [form, setForm] = useState(() => emptyProjectForm(currentUserId))
  const [isCreating, setIsCreating] = useState(false)
  const [error, setError] = useState<string | null>(null)
  /** Once the project exists, another try only adds its members. */
  const created = useRef<Project>(undefined)
  const stillHere = useStillHere()

  const create = async (meta: ProjectMeta): Promise<Project> => {
    const project = await projectsApi.create(newProjectRequest(form, meta))
    // Without an id neither the members nor the page could be addressed, so this counts as a
    // failure.
    if (!project?.id) throw new Error('Project created but server returned no project ID')
    trackEvent('project_created')
    // Puts the project into the cached list at once, so that it is known before its page opens.
    changeProjects(putEntry(project))
    return project
  }

  const addMembers = async (projectId: string) => {
    // The set drops duplicates: with 'a' and 'b' chosen and 'a' signed in, two users are sent, not
    // three.
    const userIds = new Set([...form.userIds, ...(currentUserId ? [currentUserId] : [])])
    if (userIds.size + form.groupIds.length === 0) return
    await projectsApi.updateMembers(projectId, {
      users: [...userIds].map((user_id) => ({ user_id })),
      groups: form.groupIds.map((group_id) => ({ group_id })),
    })
  }

  const submit = async (meta: ProjectMeta) => {
    if (!form.name.trim() || isCreating) return
    // Taken before the first await, to be asked after it whether the dialog is still open.
    const isStillHere = stillHere()
    setIsCreating(true)
    setError(null)
    try {
      // Assigned only when the creation succeeds, so a failed one is repeated by the next try.
      created.current ??= await create(meta)
      const { id, onboarding_thread_id } = created.current
      await addMembers(id)
      if (!isStillHere()) return // Who has closed the dialog is busy elsewhere.
      close()
      setSelectedProjectId(id)
      void navigate(projectThreadPath(id, onboarding_thread_id || NEW_THREAD_ID))
    } catch (failure) {
      console.error('[Dashboard] Failed to create project:', failure)
      // The dialog can no longer show its error, so the message names the step that failed, judged
      // by whether the project exists.
      if (!isStillHere())
        tellFailure(
          created.current ? "Couldn't add the members to the new project" : "Couldn't create the project",
          failure,
        )
      setError(messageOf(failure, 'Failed to create project'))
      setIsCreating(false)
    }
  }

  return (
    <NewProjectDialog
      form={form}
      onChange={(changes) => setForm((before) => ({ ...before, ...changes }))}
      directory={{ users, groups }}
      candidates={filterAccessCandidates(form.search, users, groups)}
      currentUserId={currentUserId}
      isCreating={isCreating}
      error={error}
      onSubmit={(meta) => void submit(meta)}
      onClose={close}
    />
  )
}
