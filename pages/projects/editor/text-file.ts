/** A text file as its editor has it: what was saved, what the user has made of it, and the way between the two. */
import { messageOf } from '@/core/message-of'
import { createEditSaver, type EditSaver } from '@/core/saved-edit'
import { Subscribable } from '@/core/stores/subscribable'
import { projectTextFileCache } from '@/files/file-contents'
import { projectFileDrafts } from '@/files/file-drafts'
import { tellFileWritten, useProjectFileRefreshStore } from '@/files/file-refresh'
import {
  fileKeyOf,
  isFileMissing,
  loadProjectTextFile,
  openProjectTextFile,
  type ProjectFileRef,
  readProjectTextFile,
  saveProjectFile,
} from '@/files/project-file-access'

interface TextFileState {
  /** What the file holds, as far as is known. */
  saved?: string | undefined
  /** What the editor shows. */
  current?: string | undefined
  isLoading: boolean
  loadError?: string | undefined
  isSaving: boolean
  saveError?: string | undefined
  /** Somebody else has changed what the user has changed too. */
  isChangedElsewhere?: boolean
  /** The same, and the user has come to save or to go on: nothing is saved before a decision. */
  isUndecided?: boolean
}

export const isEdited = ({ saved, current }: Pick<TextFileState, 'saved' | 'current'>): boolean =>
  saved !== undefined && current !== undefined && saved !== current

/** Some of the file's bytes are no text: saving what is shown in their place would destroy them. */
export const isUndecodable = ({ saved }: Pick<TextFileState, 'saved'>): boolean =>
  saved?.includes('\uFFFD') ?? false

const GONE = 'This file is no longer there.'

interface Save extends ProjectFileRef {
  content: string
  /** The user has read why the last save didn't go through, and tries again. */
  isRepeated: boolean
}

/** Nothing knows the version that a save replaces: so a look comes right before it. */
async function checkSave({ content: _mine, isRepeated, ...file }: Save): Promise<void> {
  const key = fileKeyOf(file)
  try {
    // The copy here may be behind the store that it is saved to.
    const found = await readProjectTextFile({ ...file, forceSync: file.fileSystemType !== 'git' })
    projectTextFileCache.set(key, found)
    projectFileDrafts.check(key, found)
  } catch (failure) {
    if (!isFileMissing(failure)) throw failure
    if (!isRepeated) throw new Error(GONE, { cause: failure })
  }
}

/** By file, for all that show it: they save one after the other. What is refused stays as the file's draft. */
const savers = new Map<string, EditSaver<Save>>()

function saverOf(key: string): EditSaver<Save> {
  const saver =
    savers.get(key) ??
    createEditSaver({
      check: checkSave,
      save: (file) => {
        projectFileDrafts.noteSent(key, file.content)
        return saveProjectFile(file)
      },
      unexplained: 'Failed to save file',
      forgetsRefused: true,
    })
  savers.set(key, saver)
  return saver
}

const versionOf = (key: string): number => useProjectFileRefreshStore.getState().refreshVersions.get(key) ?? 0

export class TextFile extends Subscribable {
  private state: TextFileState
  private latestLoad = 0
  private lookFailure: string | undefined

  constructor(private readonly key: string) {
    super()
    const saved = projectTextFileCache.get(key)
    const current = projectFileDrafts.get(key) ?? saved
    this.state = { saved, current, isLoading: current === undefined, isSaving: false }
  }

  getState = (): TextFileState => this.state

  private change(change: Partial<TextFileState>): void {
    const state = { ...this.state, ...change }
    const isChangedElsewhere = isEdited(state) && projectFileDrafts.isChangedElsewhere(this.key, state.saved!)
    this.state = {
      ...state,
      isChangedElsewhere,
      isUndecided: isChangedElsewhere && state.isUndecided === true,
    }
    this.tell()
  }

  /** Never replaces what the user has typed. What shows stays until there is something newer. */
  async load(file: ProjectFileRef): Promise<void> {
    const cached = projectTextFileCache.get(this.key)
    const draft = projectFileDrafts.get(this.key)
    if (cached !== undefined && !isEdited(this.state)) {
      // Later drafts are those of other windows.
      const current = this.state.saved === undefined ? (draft ?? cached) : cached
      this.change({ saved: cached, current, isLoading: false, loadError: undefined })
    }
    if (this.state.saved !== undefined) {
      await this.lookAgain(file)
      return
    }
    const load = ++this.latestLoad
    this.change(
      draft === undefined
        ? { current: undefined, isLoading: true, loadError: undefined }
        : { current: draft, isLoading: false, loadError: undefined },
    )
    try {
      const saved = await openProjectTextFile(file)
      if (load !== this.latestLoad) return
      this.dropDraft(saved)
      const { current } = this.state
      this.change({
        saved,
        current: projectFileDrafts.get(this.key) ?? (isEdited(this.state) ? current : saved),
        isLoading: false,
        saveError: undefined,
        isUndecided: true,
      })
    } catch (failure) {
      if (load !== this.latestLoad) return
      const message = messageOf(failure, 'Failed to load file')
      const unsaved = projectFileDrafts.get(this.key)
      this.change({
        isLoading: false,
        // A file may be gone while the user's own words are here: they still show, and can be saved.
        ...(unsaved === undefined
          ? { loadError: message }
          : { saved: '', current: unsaved, saveError: message }),
      })
    }
  }

  /** One that holds no more than the file does. */
  private dropDraft(saved: string | undefined): void {
    if (projectFileDrafts.get(this.key) === saved) projectFileDrafts.delete(this.key)
  }

  /**
   * Somebody else may have written the file since it was read. Without a look, the next save would undo that
   * unnoticed. What shows stays when the file can't be read.
   */
  private async lookAgain(file: ProjectFileRef): Promise<void> {
    const load = ++this.latestLoad
    const known = this.state.saved
    const found = await loadProjectTextFile(file).catch((failure: unknown) => ({ failure }))
    const { saved, isSaving } = this.state
    if (load !== this.latestLoad || isSaving || saved !== known) return
    if (typeof found !== 'string') {
      const { failure } = found
      // Without a cached text it is known that the file has changed: what shows is old.
      const isOld = !projectTextFileCache.has(this.key)
      if (isFileMissing(failure)) this.lookFailure = GONE
      else if (isOld) this.lookFailure = messageOf(failure, 'Failed to load file')
      else return
      this.change({ saveError: this.lookFailure })
      return
    }
    projectTextFileCache.set(this.key, found)
    this.dropDraft(found)
    // Without a draft, what shows is that of another window, which has saved or discarded it.
    const hasDraft = isEdited(this.state) && projectFileDrafts.has(this.key)
    const current = hasDraft ? this.state.current : found
    const { saveError } = this.state
    const isOver = current === found || saveError === this.lookFailure
    this.change({ saved: found, current, saveError: isOver ? undefined : saveError })
  }

  /** What is typed in another window, or in another view of the file, goes on here. */
  readonly follow = (): void => {
    const current = projectFileDrafts.get(this.key)
    if (current !== undefined && current !== this.state.current) this.change({ current })
  }

  edit(text: string): void {
    const base = projectTextFileCache.get(this.key) ?? this.state.saved
    // During a save nobody knows yet what the file will hold.
    if (text !== base || this.state.isSaving) projectFileDrafts.edit(this.key, text, base ?? '')
    else projectFileDrafts.delete(this.key)
    this.change({ current: text })
  }

  /** What is typed meanwhile stays unsaved. Answers whether the file has been saved. */
  async save(file: ProjectFileRef): Promise<boolean> {
    const { current: content, isSaving, saveError } = this.state
    if (content === undefined || isSaving || !isEdited(this.state)) return false
    this.change({ isSaving: true, saveError: undefined })
    const version = versionOf(this.key)
    const saver = saverOf(this.key)
    saver.edit({ ...file, content, isRepeated: saveError !== undefined })
    const isSaved = await saver.flush()
    const { draft: next, failure } = saver.getState()
    if (!next) savers.delete(this.key)

    if (!isSaved) {
      const saved = projectTextFileCache.get(this.key) ?? this.state.saved
      this.dropDraft(saved)
      this.change({ saved, isSaving: false, isUndecided: true })
      if (!this.state.isChangedElsewhere) this.change({ saveError: failure })
      return false
    }
    this.dropDraft(content)
    projectFileDrafts.rebase(this.key, content)
    tellFileWritten(file.projectId, file.filePath, file.sessionId ?? '')
    const isChangedMeanwhile = versionOf(this.key) !== version
    if (!isChangedMeanwhile) projectTextFileCache.set(this.key, content)
    this.change({ saved: content, isSaving: false })
    if (isChangedMeanwhile) void this.load(file)
    return true
  }

  /** Puts what the user has written in the place of somebody else's text, which the user has seen. */
  keepMine(file: ProjectFileRef): Promise<boolean> {
    projectFileDrafts.rebase(this.key, this.state.saved!)
    this.change({})
    return this.save(file)
  }

  takeTheirs(): void {
    projectFileDrafts.delete(this.key)
    this.change({ current: this.state.saved, saveError: undefined })
  }
}
