/*
 * Ties the stored files of one skill to an editable form and a draft kept under workspace and
 * slug. The query's file list becomes a map by path, the form edits that map, and a save sends all
 * of it back as a sorted list before putting the same list in the query cache. The user's files
 * can also go into a newly created skill instead.
 */
import { useRef, useState } from 'react'
import { errorStatus } from '@/core/api/errors'
import { trackEvent } from '@/core/analytics'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { type NewSkill, workspaceSkillsApi } from '@/core/endpoints/skills'
import { outdate } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import type { WorkspaceSkill } from '@/core/records'
import { useSharedForm } from '@/core/use-shared-edit'
import { useSkillDraft } from './skill-drafts'
import { ROOT_FILE, sortSkillFiles, skillFilesByPath } from './skill-files'

/** The files of a skill with what the user makes of them. */
export function useSkillEditing(slug = '') {
  const queryFn = () => workspaceSkillsApi.getFiles(slug)
  const { data, error, companyId, queryKey } = useWorkspaceQuery({
    queryKey: (company) => queryKeys.skills.files(company, slug),
    queryFn,
    enabled: slug !== '',
    staleTime: 0,
    refetchOnWindowFocus: false,
  })
  const draft = useSkillDraft(`${companyId ?? ''}/${slug}`)
  const [hasSaved, setHasSaved] = useState(false)
  // Skills that addAsNew has created, by category and name, for as long as the component stays
  // mounted.
  const begunCopies = useRef(new Map<string, WorkspaceSkill>())
  const form = useSharedForm({
    saved: skillFilesByPath(data?.files ?? []),
    read: async () => skillFilesByPath((await queryClient.readAgain({ queryKey, queryFn })).files),
    // All files are stored together.
    write: async (all) => {
      const files = sortSkillFiles(all)
      await workspaceSkillsApi.update(slug, { files })
      trackEvent('skill_edited', { slug })
      queryClient.patch(queryKey, () => ({ files, editable: true }))
      await outdate(queryKey, queryKeys.skills.list(companyId))
    },
    onSaved: () => setHasSaved(true),
    unexplained: 'Failed to save changes',
    kept: draft.state,
  })
  const files = sortSkillFiles(form.value)
  return {
    ...form,
    data,
    loadError: error,
    files,
    /** Somebody has deleted the skill, and the user still has words of it. */
    isGone: errorStatus(error) === 404 && files.length > 0,
    // Creates the skill, reads the files it began with and lays the user's over them, so where
    // both have a path the user's wins. If create succeeds but the update fails, a second call
    // with the same category and name finds the record here and goes on from reading, without
    // creating a duplicate.
    addAsNew: async (skill: NewSkill) => {
      const content = form.value[ROOT_FILE]?.content
      const name = `${skill.category ?? ''}/${skill.name}`
      // An earlier try may have failed behind this.
      const added =
        begunCopies.current.get(name) ??
        (await workspaceSkillsApi.create({ ...skill, ...(content && { content }) }))
      begunCopies.current.set(name, added)
      const begun = skillFilesByPath((await workspaceSkillsApi.getFiles(added.slug)).files)
      await workspaceSkillsApi.update(added.slug, { files: sortSkillFiles({ ...begun, ...form.value }) })
      return added
    },
    hasSaved,
    discard: draft.discard,
  }
}
