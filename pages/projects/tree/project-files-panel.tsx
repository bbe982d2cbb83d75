/*
 * Shows the files of a project's main tree or of the open thread's worktree, and lets the user
 * open, change and upload them. Each render gathers what decides the listing into one view; a
 * ProjectFiles store, made once per mounted panel, loads from that view and hands back tree,
 * statuses and error. Effects start the loads: a full one when the inputs change, silent ones
 * after file operations and outside events. Pending uploads and git marks are laid over the stored
 * tree for display only. Code that runs after its render reads the view through latestView, so
 * that it doesn't load for a place the user has left.
 */
import { FolderPlus, FolderTree, Upload } from 'lucide-react'
import {
  type ReactNode,
  useCallback,
  useEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import { useLocation } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { isDesktopApp } from '@/core/desktop/bridge'
import { projectsApi } from '@/core/endpoints/projects'
import { messageOf } from '@/core/message-of'
import { changeEntry } from '@/core/query/list-changes'
import type { Project } from '@/core/records'
import { useChange } from '@/core/use-change'
import { useLatest } from '@/core/use-latest'
import { cn } from '@/ui/cn'
import { ContextMenu, MenuItem } from '@/ui/menu'
import { Spinner } from '@/ui/spinner'
import { EmptyState, FailureNote, FailureState, LoadingNote } from '@/ui/states'
import { Tab, TabList, Tabs } from '@/ui/tabs'
import { openProjectFile, projectFilesRefresh } from '@/chat/place/selected-project-files'
import { sessionAgentType, threadGitSessionId } from '@/core/git-sessions'
import { fileTabKey } from '@/workspace/file-tabs'
import { changeProjects } from '@/workspace/lists/cached-lists'
import { useProjectThreads } from '@/workspace/lists/project-threads'
import { openConversation } from '@/workspace/open-conversation'
import { projectView } from '@/workspace/project-view'
import { canListLocalProjectFiles } from '@/files/local-clone'
import { isCloudAgentType } from '@/files/project-file-access'
import {
  canModifyProjectFiles,
  DESKTOP_WORKTREE_NOTICE,
  projectFileSource,
  showFilesError,
  showLocalSyncStatus,
  showWorktreeFilesEmpty,
  showWorktreeFilesLoading,
} from '../file-source'
import { addPendingUploads } from '../file-tree'
import { decorateTreeGitStatus, gitChangeEntries } from '../git-changes'
import { folderLabel, parentFolderOf } from '@/files/project-paths'
import { isProvisioningFailed, isProvisioningPending } from '@/core/project-readiness'
import { useWindowEvent } from '@/core/use-window-event'
import { CloneBox, ClonePlaceholder } from './clone-status'
import { useFileDrop } from './file-drops'
import { FileOperationDialog } from './file-operation-dialog'
import { FileTree } from './file-tree-view'
import { FileVersionHistoryDialog } from './file-versions'
import { type FilesInView, isListedHere } from './list-files'
import { placeOfFiles, ProjectFiles } from './project-files'
import { downloadProjectFile, useFileOperations } from './use-file-operations'
import { useLocalSync, useSyncOnVisit } from './use-local-sync'
import { useProvisioning } from './use-provisioning'

type Place = 'main' | 'worktree'

/** The worktree of the open thread, for as long as the user doesn't choose the main tree. */
function usePlace({ id, file_system_type }: Project) {
  const { threadId } = openConversation(useLocation().pathname)
  const threads = useProjectThreads(id) ?? []
  // Only git projects can have a worktree here; for others the thread is left out, and with it the
  // Worktree tab.
  const thread = file_system_type === 'git' ? threads.find(({ id: known }) => known === threadId) : undefined
  // A blank session id counts as none.
  const worktreeSessionId = (thread && threadGitSessionId(thread)?.trim()) || undefined
  // The choice is kept with the worktree it was made for. If the user picks Main at worktree A and
  // opens a thread with worktree B, the two differ and B's worktree is shown. Back at A, Main
  // holds again, unless another choice was made in between.
  const [chosen, setChosen] = useState<{ worktree: string | undefined; place: Place }>()
  const usual = worktreeSessionId ? 'worktree' : 'main'
  const place: Place = chosen && chosen.worktree === worktreeSessionId ? chosen.place : usual
  return {
    place,
    setPlace: (next: Place) => setChosen({ worktree: worktreeSessionId, place: next }),
    worktree: worktreeSessionId,
    /** Where the agents of that session run. */
    worktreeAgentType: worktreeSessionId && sessionAgentType(threads, worktreeSessionId),
  }
}

/** The files of the selected project, to open and to change. */
export function ProjectFilesPanel({ project }: { project: Project }) {
  const { id: projectId, file_system_type: fileSystemType, git_binding: gitBinding } = project
  const { activeWorkspaceId: workspaceId } = useAuth()
  const { projectFilesSilentRefreshToken: filesRefreshToken } = projectFilesRefresh()
  // The path of the file in the active tab, or null when there is no such tab or it holds no file.
  const selectedFilePath = projectView(
    ({ tabs, activeTab }) => tabs.find((tab) => fileTabKey(tab) === activeTab)?.filePath ?? null,
  )
  const isGitProject = fileSystemType === 'git'
  const isDesktopGit = isGitProject && isDesktopApp()
  const { place, setPlace, worktree, worktreeAgentType } = usePlace(project)
  // Without a session id the listing takes the main tree, so this one value switches the whole
  // panel between the two places.
  const sessionId = place === 'worktree' ? worktree : undefined
  const viewingWorktree = sessionId !== undefined
  const isCloudWorktree = viewingWorktree && isCloudAgentType(worktreeAgentType)
  const repository = gitBinding?.repo_full_name

  useProvisioning(project)
  const provisioningStatus = gitBinding?.provisioning_status
  const isPending = isGitProject && isProvisioningPending(provisioningStatus)
  const hasFailed = isGitProject && isProvisioningFailed(provisioningStatus)
  const sync = useLocalSync(projectId, workspaceId, isGitProject)

  const view: FilesInView = {
    projectId,
    workspaceId,
    isGitProject,
    isDesktop: isDesktopApp(),
    provisioningStatus,
    localSyncStatus: sync.status,
    defaultBranch: gitBinding?.default_branch?.trim() || 'main',
    sessionId,
    agentType: worktreeAgentType,
  }
  // Also the key of the tree below: another place mounts a new FileTree, so that nothing it holds
  // is carried over.
  const filesPlace = placeOfFiles(view)
  const latestView = useLatest(view)
  // The initializer runs once, so the store keeps the setReady of the first render for as long as
  // the panel is mounted.
  const [files] = useState(() => new ProjectFiles(sync.setReady))
  // React calls both functions without their object, so they must work without `this`. getState
  // has to return the same object until something changes, or the panel would render without end.
  const { tree, statuses, isLoading, loadError } = useSyncExternalStore(files.subscribe, files.getState)
  useEffect(() => () => files.stop(), [files])

  // One string of what decides which files are listed. The view is a new object in each render,
  // while strings compare by value, so the effect in useLoads runs only when a part differs. The
  // sync status enters through projectFileSource alone: a change that leaves the source as it is
  // starts no new load.
  const inputs = [
    projectId,
    workspaceId,
    provisioningStatus,
    projectFileSource(view),
    sessionId,
    worktreeAgentType,
    canListLocalProjectFiles(),
    view.defaultBranch,
  ].join('|')
  // Takes the view at the time of the call. A silent load keeps the open folders, and on failure
  // also the files on the screen.
  const reloadSilently = useCallback(
    () => void files.load(latestView(), { silent: true }),
    [files, latestView],
  )
  useLoads(files, latestView, inputs, filesRefreshToken, reloadSilently)
  useSyncOnVisit(sync.run, isGitProject, () => {
    // Files are listed from the local copy only in the desktop application, so elsewhere a sync
    // gives no reason to look again.
    if (isDesktopGit) reloadSilently()
  })

  // The selected folder is kept with the file that was selected at the time. A folder the user
  // picks lasts until another file is selected; then the folder of that file takes over, so
  // opening 'src/b.ts' selects 'src'. Setting state while rendering makes React render again
  // before it shows anything, and the second pass finds both files equal and stops.
  const [selectedFolder, setSelectedFolder] = useState({ file: selectedFilePath, path: '' })
  if (selectedFolder.file !== selectedFilePath)
    setSelectedFolder({ file: selectedFilePath, path: parentFolderOf(selectedFilePath ?? '') })
  const selectFolder = (path: string) => setSelectedFolder({ file: selectedFilePath, path })
  // A git tree may be loaded folder by folder, so the folders above the file are fetched first;
  // without that the file would have no row to mark.
  useEffect(() => {
    if (selectedFilePath) void files.reveal(latestView(), selectedFilePath)
  }, [files, latestView, selectedFilePath])

  const operations = useFileOperations(view, () => {
    reloadSilently()
    void sync.run(true)
  })
  const { dialog, openDialog, uploads, isUploading, isMutating } = operations
  // Dialogs about one existing entry carry `isFolder` and share FileOperationDialog. Naming a new
  // folder happens inside the tree, and the history has a dialog of its own.
  const operation = dialog && 'isFolder' in dialog ? dialog : undefined

  // For a git project on the desktop, every sync status but 'ready' is passed on as blocked,
  // 'idle' as much as 'syncing'.
  const canModify = canModifyProjectFiles({
    projectId,
    isUploading,
    isMutating,
    viewingWorktree,
    isCloudWorktree,
    localSyncBlocked: isDesktopGit && sync.status !== 'ready',
    gitProvisioningPending: isPending,
    gitProvisioningFailed: hasFailed,
    isGitProject,
  })
  // Git projects take no uploads even where files can be modified. The drop area, the tree's
  // upload handlers and the menu item all follow this value.
  const canUpload = canModify && !isCloudWorktree && !isGitProject

  const picker = useRef<HTMLInputElement>(null)
  // The folder goes into the state first, because the hidden input reports only the chosen files
  // and its handler reads the folder from there.
  const requestUpload = (folder: string) => {
    selectFolder(folder)
    picker.current?.click()
  }
  // The folder is passed on directly, as the state set here is seen only from the next render on.
  const uploadTo = (dropped: File[], folder: string) => {
    selectFolder(folder)
    void operations.upload(dropped, folder)
  }
  const area = useFileDrop(
    selectedFolder.path,
    { onUploadFiles: uploadTo, onPromoteChatMedia: operations.promote },
    canUpload,
  )

  const [isRestarting, setRestarting] = useState(false)
  // The order matters: the request comes first, and only once it is accepted is the project marked
  // as pending in the cached list, the old tree emptied and the local sync reset. If the request
  // fails, the files stay as they were and the reason is stored as the load error.
  const restart = async () => {
    setRestarting(true)
    files.change({ loadError: undefined })
    try {
      await projectsApi.reprovisionGit(projectId)
      changeProjects(
        changeEntry<Project>(projectId, { git_binding: { ...gitBinding, provisioning_status: 'pending' } }),
      )
      files.change({ tree: [], statuses: {} })
      sync.reset()
    } catch (failure) {
      files.change({ loadError: messageOf(failure, 'Failed to restart repository clone') })
    }
    // Reached after success and failure alike, since the catch above doesn't throw again.
    setRestarting(false)
  }
  const clone = { hasFailed, name: repository, isRestarting, onRestart: () => void restart() }

  // Uploads that are still running appear here but not in the stored tree, so a reload needn't
  // keep them and the operation dialog, which gets `tree`, doesn't see them. Git marks are for
  // worktrees only.
  const shownTree = useMemo(() => {
    const grown = addPendingUploads(tree, uploads)
    const changes = viewingWorktree ? gitChangeEntries(statuses) : []
    return changes.length > 0
      ? decorateTreeGitStatus(grown, new Map(changes.map(({ path, status }) => [path, status])))
      : grown
  }, [tree, uploads, statuses, viewingWorktree])

  const flags = {
    viewingWorktree,
    isLoadingFiles: isLoading,
    fileTreeEmpty: shownTree.length === 0,
    hasPendingUploads: uploads.length > 0,
    hasLoadError: loadError !== undefined,
  }
  // Decides where a load error is told: in place of the tree, or in the line above it when there
  // is still something to show.
  const isUnread = showFilesError(flags)
  const isNaming = dialog?.type === 'create-folder'
  const isEmpty = viewingWorktree
    ? showWorktreeFilesEmpty(flags)
    : !isLoading && flags.fileTreeEmpty && !flags.hasPendingUploads

  // The field for the new folder's name has the focus then.
  const latestNaming = useLatest(isNaming)
  // Asks for the latest state because choosing "New folder" starts the naming while the menu is
  // closing. The menu would otherwise move the focus back and take it from the field.
  const keepFocus = (event: Event) => {
    if (latestNaming()) event.preventDefault()
  }

  // The first case that fits wins. The state of the clone comes first, because a git project that
  // isn't provisioned gets no listing and the other flags would say little. Errors come before the
  // empty state, so that a failed listing isn't taken for a project without files.
  const content = (): ReactNode => {
    if (isPending || hasFailed) return <ClonePlaceholder {...clone} />
    if (showWorktreeFilesLoading(flags))
      return (
        <EmptyState
          icon={<Spinner />}
          title="Preparing worktree…"
          description="The worktree is being set up. Files will appear here shortly."
        />
      )
    // Only when there is nothing else to show: a tree already on the screen stays there during a
    // reload.
    if (isLoading && flags.fileTreeEmpty && !flags.hasPendingUploads)
      return <p className="p-4 text-center text-muted-foreground">Loading files...</p>
    // Not a failure that a retry could mend, as the listing gives this answer without asking
    // anyone, so there is no retry button.
    if (isUnread && loadError === DESKTOP_WORKTREE_NOTICE)
      return <EmptyState title="Worktree files are on the desktop" description={loadError} />
    if (isUnread)
      return (
        <FailureState
          title={viewingWorktree ? 'Could not load worktree files' : 'Could not load files'}
          description={loadError}
          onRetry={() => void files.load(view)}
        />
      )
    // A new folder is named inside the tree, so an empty tree is still rendered while that goes
    // on.
    if (isEmpty && !isNaming)
      return viewingWorktree ? (
        <EmptyState
          icon={<FolderTree />}
          title="No worktree files yet"
          description="Files appear here as the agent edits this worktree"
        />
      ) : (
        <button
          type="button"
          disabled={!canModify}
          onClick={() => requestUpload('')}
          className="m-3 flex flex-1 flex-col items-center justify-center rounded-lg border border-dashed p-6 text-center enabled:hover:bg-hover"
        >
          <Upload className="mb-3 size-6 text-faint-foreground" />
          <span className="font-semibold">No files yet</span>
          <span className="mt-1 text-muted-foreground">Drag files here, or right-click for actions</span>
        </button>
      )
    return (
      <FileTree
        key={filesPlace}
        place={filesPlace}
        items={shownTree}
        selectedFilePath={selectedFilePath}
        selectedFolderPath={selectedFolder.path}
        canModify={canModify}
        showVersionHistory={!isGitProject}
        newFolder={
          isNaming
            ? {
                parentPath: dialog.parentPath,
                isSubmitting: isMutating,
                onSubmit: (path) => void operations.createFolder(path),
                onCancel: operations.closeDialog,
              }
            : null
        }
        onMenuCloseAutoFocus={keepFocus}
        onFileSelect={(path) =>
          openProjectFile(path, { sessionId, ...(isCloudWorktree && { preferCloud: true }) })
        }
        onFolderSelect={selectFolder}
        onFolderExpand={(path) => files.openFolder(view, path)}
        onOpenDialog={openDialog}
        onMoveEntry={canModify ? (from, to) => void operations.move(from, to) : undefined}
        onDownload={(filePath) =>
          void downloadProjectFile({
            workspaceId,
            projectId,
            filePath,
            sessionId,
            fileSystemType,
            preferCloud: isCloudWorktree,
          })
        }
        {...(canUpload && {
          onUploadFiles: uploadTo,
          onPromoteChatMedia: (media, folder) => void operations.promote(media, folder),
          onRequestUpload: requestUpload,
        })}
      />
    )
  }

  // Each error is told in one place. An open operation dialog shows the operation's error itself,
  // and content() shows the load error when the files are unread. If both are left for this line,
  // the operation's error goes first.
  const errorText = (operation ? undefined : operations.error) ?? (isUnread ? undefined : loadError)
  return (
    <div
      {...area.handlers}
      className={cn('flex size-full min-h-0 flex-col', area.isTarget && 'bg-primary-soft')}
    >
      {(isPending || hasFailed) && <CloneBox {...clone} />}
      {showLocalSyncStatus({ isDesktopGit, isCloudWorktree, localSyncStatus: sync.status }) &&
        (sync.status === 'syncing' ? (
          <LoadingNote className="px-4 py-2 text-sm">
            Cloning {repository ?? 'repository'} to this machine…
          </LoadingNote>
        ) : (
          <FailureNote className="mx-3 my-2 text-sm">
            {sync.error ?? 'Local clone failed. Cloud files are still available.'}
          </FailureNote>
        ))}
      {isUploading && <UploadLine folder={folderLabel(uploads[0]?.destinationPath ?? selectedFolder.path)} />}
      {errorText && <FailureNote className="mx-3 my-2 text-sm">{errorText}</FailureNote>}
      {worktree && (
        <Tabs value={place} onValueChange={setPlace} className="shrink-0 px-3 py-2">
          <TabList label="Files of">
            <Tab value="main">Main</Tab>
            <Tab value="worktree">Worktree</Tab>
          </TabList>
        </Tabs>
      )}
      <ContextMenu
        onCloseAutoFocus={keepFocus}
        items={
          <>
            <MenuItem
              icon={<FolderPlus />}
              disabled={!canModify}
              onSelect={() => openDialog({ type: 'create-folder', parentPath: selectedFolder.path })}
            >
              New folder
            </MenuItem>
            <MenuItem
              icon={<Upload />}
              disabled={!canUpload}
              onSelect={() => requestUpload(selectedFolder.path)}
            >
              Upload files
            </MenuItem>
          </>
        }
      >
        <div className="flex min-h-0 flex-1 flex-col pt-1">{content()}</div>
      </ContextMenu>
      <input
        ref={picker}
        type="file"
        multiple
        hidden
        aria-label="Upload files"
        onChange={({ currentTarget }) => {
          // Copies the files into an array before the input is emptied, as clearing it also clears
          // its file list. Without the clearing, picking the same file again would fire no change
          // event.
          void operations.upload([...(currentTarget.files ?? [])], selectedFolder.path)
          currentTarget.value = ''
        }}
      />
      {operations.question}
      {operation && (
        <FileOperationDialog
          {...operation}
          fileTree={tree}
          isSubmitting={isMutating}
          error={operations.error}
          onClose={operations.closeDialog}
          onMove={(from, to) => void operations.move(from, to)}
          onDelete={(path) => void operations.remove(path)}
        />
      )}
      {dialog?.type === 'history' && (
        <FileVersionHistoryDialog
          projectId={projectId}
          filePath={dialog.path}
          onClose={operations.closeDialog}
        />
      )}
    </div>
  )
}

/**
 * Names one folder even when uploads go to several: the caller passes the destination of the
 * first, or the selected folder while none is listed. The title tells the whole text when the line
 * is cut off.
 */
const UploadLine = ({ folder }: { folder: string }) => (
  <p
    title={`Uploading to ${folder}`}
    className="flex items-center gap-2 truncate px-4 py-2 text-sm text-muted-foreground"
  >
    <Spinner />
    Uploading to {folder}…
  </p>
)

/** Loads anew when other files come into view, and silently when those in view have changed. */
function useLoads(
  files: ProjectFiles,
  latestView: () => FilesInView,
  inputs: string,
  refreshToken: number,
  reloadSilently: () => void,
): void {
  // `inputs` starts the effect and is also the key under which the store can show a former listing
  // at once. What show returns becomes the effect's cleanup, so it must be a function or nothing.
  useEffect(() => files.show(inputs, latestView()), [files, latestView, inputs])
  useChange(refreshToken, reloadSilently)
  // Whoever comes back may have changed files on this computer with another program.
  useWindowEvent('focus', () => isListedHere(latestView()) && reloadSilently())
  // Unlike the focus event, this also counts for files at the backend: a load that failed for want
  // of a connection gets another try.
  useWindowEvent('online', reloadSilently)
}
