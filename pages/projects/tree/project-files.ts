/** The files of one project as its panel shows them: listed anew, opened folder by folder, and kept while they load. */
import { messageOf } from '@/core/message-of'
import { Subscribable } from '@/core/stores/subscribable'
import {
  applyGitStatusesToTree,
  isFolderLoadedAt,
  type ProjectTreeNode,
  setFolderChildren,
} from '../file-tree'
import { ancestorFolderPaths } from '@/files/project-paths'
import {
  type FilesInView,
  isListedByFolder,
  listFolder,
  listProjectFiles,
  type ShownFiles,
} from './list-files'

interface ProjectFilesState extends ShownFiles {
  /** A load that has emptied the tree is running. */
  isLoading: boolean
  loadError?: string | undefined
}

const EMPTY: ShownFiles = { tree: [], statuses: {} }

/** Of one project, or of one of its worktrees. */
export const placeOfFiles = ({ workspaceId, projectId, sessionId = '' }: FilesInView): string =>
  [workspaceId, projectId, sessionId].join('|')

/** What showed last: an open file takes the tree's place on the screen, and gives it back as it was. */
let leftFiles: { place: string; files: ShownFiles } | undefined

export class ProjectFiles extends Subscribable {
  private state: ProjectFilesState = { ...EMPTY, isLoading: true }
  /** Only the latest listing may show what it found. */
  private generation = 0
  /** Rises when other files come into view: what was asked about the earlier ones is of no use then. */
  private epoch = 0
  private latestReveal = 0
  private shownKey: string | undefined
  private place: string | undefined
  /** What shows is from an earlier visit, and perhaps gone. */
  private isRemembered = false

  constructor(private readonly onLocalReady: () => void) {
    super()
  }

  getState = (): ProjectFilesState => this.state

  change(change: Partial<ProjectFilesState>): void {
    this.state = { ...this.state, ...change }
    this.tell()
  }

  /** A silent load keeps what is shown, and its open folders, until there is something newer. */
  async load(view: FilesInView, { silent = false } = {}): Promise<void> {
    const generation = ++this.generation
    const isCurrent = () => generation === this.generation
    // While nothing shows yet, nothing is kept: a failure has to be told.
    const isSilent = silent && !this.state.isLoading
    if (!isSilent) {
      this.epoch++
      this.change({ ...EMPTY, isLoading: true, loadError: undefined })
    }
    const listing = await listProjectFiles(view, { shown: this.state, isSilent, isCurrent })
    if (!isCurrent()) return
    const isKept = isSilent && !this.isRemembered
    this.isRemembered = false
    if (listing === 'none') this.change({ ...(!isKept && EMPTY), isLoading: false, loadError: undefined })
    else if ('tree' in listing) {
      const { tree, statuses, isLocalReady } = listing
      this.change({ tree, statuses, isLoading: false, loadError: undefined })
      if (isLocalReady) this.onLocalReady()
    } else if (!isKept) this.change({ ...EMPTY, isLoading: false, loadError: listing.error })
  }

  /** Loads anew when the key tells that files come from elsewhere. Those that show already stay meanwhile. */
  show(key: string, view: FilesInView): void {
    if (key === this.shownKey) return
    this.shownKey = key
    const place = placeOfFiles(view)
    if (place !== this.place) {
      this.isRemembered = place === leftFiles?.place
      this.change({ ...(this.isRemembered ? leftFiles!.files : EMPTY), isLoading: false })
    }
    this.place = place
    void this.load(view, { silent: this.state.tree.length > 0 })
  }

  /** Ends whatever is still under way. */
  stop(): void {
    const { tree, statuses } = this.state
    if (this.place !== undefined && tree.length > 0)
      leftFiles = { place: this.place, files: { tree, statuses } }
    this.place = undefined
    this.shownKey = undefined
    this.generation++
    this.epoch++
    this.latestReveal++
  }

  private putFolder(path: string, children: ProjectTreeNode[]): void {
    const { tree, statuses } = this.state
    this.change({ tree: applyGitStatusesToTree(setFolderChildren(tree, path, children), statuses) })
  }

  /** Answers false when the folder can't be shown. */
  async openFolder(view: FilesInView, path: string): Promise<boolean> {
    if (!path || !isListedByFolder(view)) return true
    const { epoch } = this
    try {
      const children = await listFolder(view, path)
      if (epoch === this.epoch) this.putFolder(path, children)
      return true
    } catch (failure) {
      console.error('Failed to load folder:', failure)
      if (epoch === this.epoch) this.change({ loadError: messageOf(failure, 'Failed to load folder') })
      return false
    }
  }

  /** Loads the folders above the file, from the root down. */
  async reveal(view: FilesInView, filePath: string): Promise<void> {
    const reveal = ++this.latestReveal
    if (!isListedByFolder(view)) return
    try {
      for (const path of ancestorFolderPaths(filePath)) {
        if (isFolderLoadedAt(this.state.tree, path)) continue
        const { epoch } = this
        const children = await listFolder(view, path)
        if (reveal !== this.latestReveal || epoch !== this.epoch) return
        if (!isFolderLoadedAt(this.state.tree, path)) this.putFolder(path, children)
      }
    } catch (failure) {
      console.error('Failed to reveal path in tree:', failure)
    }
  }
}
