import { useMemo, useRef, useState, useSyncExternalStore } from 'react'
import { trackEvent } from '@/core/analytics'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { type WorkspaceSkillFile, workspaceSkillsApi } from '@/core/endpoints/skills'
import { messageOf } from '@/core/message-of'
import { outdate } from '@/core/query/other-windows'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import {
  changedSkillFiles,
  conflictsOf,
  contentOf,
  keepSkillChanges,
  openSkillChanges,
  readSkillChanges,
  skillDrafts,
} from './skill-changes'

interface SaveState {
  isRunning?: boolean
  hasSaved?: boolean
  /** Others have changed the same: nothing is saved before the user has decided. */
  asksToDecide?: boolean
  error?: string
}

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
  const [save, setSave] = useState<SaveState>({})
  /** What a save may have left there, though its answer got lost: nobody else has written that. */
  const sent = useRef<readonly WorkspaceSkillFile[]>(undefined)
  const readChanges = () => new Map(readSkillChanges(skillDrafts.get(draftKey)))

  /** Null deletes the file. */
  const change = (path: string, content: string | null) => {
    const all = readChanges()
    const base = all.has(path) ? all.get(path)!.base : contentOf(saved, path)
    all.set(path, { base, content })
    // During a save nobody knows yet what the service will hold.
    keepSkillChanges(draftKey, save.isRunning ? all : openSkillChanges(all, saved))
    if (save.hasSaved) setSave({})
  }

  const saveAll = async () => {
    if (!slug || save.isRunning) return
    setSave({ isRunning: true })
    try {
      // All files are stored together, and others may have changed some of them since they were read.
      const latest = (await workspaceSkillsApi.getFiles(slug)) ?? { files: [...saved], editable: true }
      const isSent = (path: string) =>
        sent.current !== undefined && contentOf(sent.current, path) === contentOf(latest.files, path)
      if (!conflictsOf(changes, latest.files).every(isSent)) {
        queryClient.patch(queryKey, () => latest)
        setSave({ asksToDecide: true })
        return
      }
      const files = changedSkillFiles(latest.files, changes)
      sent.current = files
      await workspaceSkillsApi.update(slug, { files })
      sent.current = undefined
      trackEvent('skill_edited', { slug })
      queryClient.patch(queryKey, () => ({ files, editable: true }))
      // What was typed meanwhile is still to be saved, on top of this.
      const typed = readChanges()
      for (const [path, { content }] of typed)
        if (changes.has(path)) typed.set(path, { base: contentOf(files, path), content })
      keepSkillChanges(draftKey, openSkillChanges(typed, files))
      await outdate(queryKey, queryKeys.skills.list(companyId))
      setSave({ hasSaved: true })
    } catch (failure) {
      setSave({ error: messageOf(failure, 'Failed to save changes') })
    }
  }
  const conflicts = save.asksToDecide ? conflictsOf(changes, saved) : []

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
    /** Files that somebody else has changed too, as soon as a save has come upon them. */
    conflicts: conflicts.map((path) => {
      const [mine, theirs] = [changes.get(path)!.content, contentOf(saved, path)]
      return {
        path,
        mine,
        theirs,
        onKeepMine: () =>
          keepSkillChanges(draftKey, readChanges().set(path, { base: theirs, content: mine })),
        onTakeTheirs: () => change(path, theirs),
      }
    }),
    save,
    saveAll,
  }
}
