/*
 * Holds the values of a project form, turns them into the body of a create request and narrows the
 * people and groups on offer. It only computes: the functions return new values and leave their
 * arguments as they are.
 */
import type { GitRepository } from '@/core/endpoints/git-providers'
import type { OrgGroup, OrgUser, ProjectMeta } from '@/core/records'

interface NewProjectForm {
  name: string
  fileSystemType: 'regular' | 'git'
  connectionId: string | null
  repository: GitRepository | null
  userIds: readonly string[]
  groupIds: readonly string[]
  /** Narrows the people and groups to choose from. */
  search: string
}

/**
 * The current user starts out chosen; without an id the list starts empty.
 */
export const emptyProjectForm = (currentUserId: string | null): NewProjectForm => ({
  name: '',
  fileSystemType: 'regular',
  connectionId: null,
  repository: null,
  userIds: currentUserId ? [currentUserId] : [],
  groupIds: [],
  search: '',
})

export function newProjectRequest(form: NewProjectForm, meta: ProjectMeta) {
  const { fileSystemType, connectionId, repository } = form
  const project = { name: form.name.trim(), file_system_type: fileSystemType, meta }
  // A connection or repository still held by the form isn't sent for a regular project.
  if (fileSystemType !== 'git' || !connectionId || !repository) return project
  const git_binding = {
    provider: 'github-app',
    integration_connection_id: connectionId,
    repo_full_name: repository.full_name,
    repo_owner: repository.owner.login,
    repo_name: repository.name,
    default_branch: repository.default_branch || 'main',
    clone_url: repository.clone_url,
    repo_id: repository.id,
  }
  return { ...project, git_binding }
}

/** The people and groups whose names, addresses or descriptions hold the search text. */
export function filterAccessCandidates(
  search: string,
  users: readonly OrgUser[],
  groups: readonly OrgGroup[],
) {
  // Trimmed and in lower case, " Ann " finds "Joanna". An empty search becomes '', which every
  // text includes, so one present text is enough to keep an entry.
  const wanted = search.trim().toLowerCase()
  const matches = (...texts: (string | null | undefined)[]) =>
    texts.some((text) => text?.toLowerCase().includes(wanted))
  return {
    users: users.filter(({ name, email }) => matches(name, email)),
    groups: groups.filter(({ name, description }) => matches(name, description)),
  }
}
