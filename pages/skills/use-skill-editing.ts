import { useMemo, useState, useSyncExternalStore } from 'react'
import { trackEvent } from '@/core/analytics'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { type WorkspaceSkillFile, workspaceSkillsApi } from '@/core/endpoints/skills'
import { messageOf } from '@/core/message-of'
import { outdate } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import {
  changedSkillFiles,
  keepSkillChanges,
  openSkillChanges,
  readSkillChanges,
  skillDrafts,
} from './skill-changes'

const NO_FILES: readonly WorkspaceSkillFile[] = []

/** The files of a skill with what the user makes of them. */
export function useSkillEditing(slug: string | undefined) {
  const { data, error, companyId, queryKey } = useWorkspaceQuery({
    queryKey: (company) => queryKeys.skills.files(company, slug ?? ''),
    queryFn: () => workspaceSkillsApi.getFiles(slug!),
    enabled: slug !== undefined,
    staleTime: 0,
    refetchOnWindowFocus: false,
  })
  const saved = data?.files ?? NO_FILES
  const draftKey = `${companyId ?? ''}/${slug ?? ''}`
  const draft = useSyncExternalStore(skillDrafts.subscribe, () => skillDrafts.get(draftKey))
  const changes = useMemo(() => openSkillChanges(readSkillChanges(draft), saved), [draft, saved])
  const files = useMemo(() => changedSkillFiles(saved, changes), [saved, changes])
  const [save, setSave] = useState<{ isRunning: boolean; hasSaved: boolean; error?: string }>({
    isRunning: false,
    hasSaved: false,
  })

  /** Null deletes the file. */
  const change = (path: string, content: string | null) => {
    const all = new Map(readSkillChanges(skillDrafts.get(draftKey))).set(path, content)
    // During a save nobody knows yet what the service will hold.
    keepSkillChanges(draftKey, save.isRunning ? all : openSkillChanges(all, saved))
    if (save.hasSaved) setSave({ ...save, hasSaved: false })
  }

  const saveAll = async () => {
    if (!slug || save.isRunning) return
    setSave({ ...save, isRunning: true, hasSaved: false })
    try {
      // All files are stored together, and others may have changed some of them since they were read.
      const latest = await workspaceSkillsApi.getFiles(slug)
      const files = changedSkillFiles(latest?.files ?? saved, changes)
      await workspaceSkillsApi.update(slug, { files })
      trackEvent('skill_edited', { slug })
      queryClient.patch(queryKey, () => ({ files, editable: true }))
      // What was typed meanwhile is still to be saved.
      keepSkillChanges(draftKey, openSkillChanges(readSkillChanges(skillDrafts.get(draftKey)), files))
      await outdate(queryKey, queryKeys.skills.list(companyId))
      setSave({ isRunning: false, hasSaved: true })
    } catch (failure) {
      setSave({ isRunning: false, hasSaved: false, error: messageOf(failure, 'Failed to save changes') })
    }
  }

  return {
    isLoading: slug !== undefined && data === undefined && !error,
    /** Some of what was read can be shown, whatever a later reading came to. */
    isRead: Boolean(data),
    failure: error,
    isEditable: data?.editable !== false,
    saved,
    files,
    changedPaths: useMemo(() => new Set(changes.keys()), [changes]),
    change,
    discard: () => keepSkillChanges(draftKey, new Map()),
    save,
    saveAll,
  }
}
