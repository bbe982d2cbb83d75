/** The files panel and the editor with nothing around them, for measuring. */
import type { ProjectFileNode } from '@/core/endpoints/project-files'
import { projectsApi } from '@/core/endpoints/projects'
import { projectTextFileCache } from '@/files/file-contents'
import { loadCodeEditor } from '@/ui/editor/code-editor'
import { ProjectTextFileEditor } from '@/projects/editor/project-text-file-editor'
import { UnifiedDiffView } from '@/projects/pull-requests/unified-diff-view'
import { ProjectFilesPanel } from '@/projects/tree/project-files-panel'
import { clear, host, nextTask, painted, show } from './stage'

/**
 * Looks once before it waits, then again in each new task, so a find is noticed without waiting
 * for a frame. It has no limit of its own: what is sought has to come. Anything falsy counts as
 * not found.
 */
async function until<Found>(find: () => Found | null | undefined): Promise<Found> {
  for (;;) {
    const found = find()
    if (found) return found
    await nextTask()
  }
}

/**
 * Gives names out of order but without repeats: 10,007 is a prime, so places below it all get
 * different numbers. Places 0, 1 and 2 become 0, 7919 and 5831.
 */
const file = (place: number): ProjectFileNode => ({
  name: `file-${(place * 7919) % 10_007}.ts`,
  type: 'file',
})
const files = (count: number) => Array.from({ length: count }, (_, place) => file(place))

/** Half of them lie in one folder, the others in 200. */
const makeTree = (): ProjectFileNode[] => [
  { name: 'all', type: 'folder', children: files(10_000) },
  ...Array.from({ length: 200 }, (_, place): ProjectFileNode => ({
    name: `part-${place}`,
    type: 'folder',
    children: files(50),
  })),
]

const LINE = 'export const answer = compute(42, "and some words") // as before\n'
const textOf = (lines: number) => LINE.repeat(lines)

const nothing = () => {}
/**
 * Finds only rows that are in the document at that moment, by their whole title.
 */
const rowNamed = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('[role="treeitem"]')].find((row) => row.title === name)

/**
 * The header's counts have to match the body: 5000 lines removed and 5000 added, in turns.
 */
const PATCH = [
  '@@ -1,5000 +1,5000 @@',
  ...Array.from({ length: 5000 }, (_, place) => [
    `-const old${place} = compute(${place})`,
    `+const new${place} = compute(${place})`,
  ]).flat(),
].join('\n')

let projects = 0

const filesBench = {
  /** Opens a tree, unfolds its largest folder and scrolls through it. */
  async tree(): Promise<void> {
    clear()
    // A tree that is known comes back with its folders open.
    const projectId = `P${++projects}`
    const tree = makeTree()
    // Answers from memory in place of the service, and has to be set before the panel is shown and
    // asks.
    Object.assign(projectsApi, { getFiles: async () => tree })
    show(
      <ProjectFilesPanel
        project={{ id: projectId, name: 'P', is_personal: false, file_system_type: 'regular' }}
      />,
    )
    const folder = await until(() => rowNamed('all'))
    await painted()
    folder.click()
    // Place 0 gives every folder a file of this name, but its row appears only once a folder is
    // open.
    await until(() => rowNamed('file-0.ts'))
    const scroller = document.querySelector('[role="tree"]')!
    for (let step = 0; step < 100; step++) {
      // A frame for each step; without it the hundred steps would merge into one long jump.
      await painted()
      scroller.scrollTop += 900
    }
  },
  /** Opens a diff of 10,000 lines, ready for the keys that scroll it. */
  async diff(): Promise<void> {
    clear()
    show(<UnifiedDiffView patch={PATCH} style={{ height: '100%' }} />)
    await painted()
    // Keys scroll the diff only while it has the focus.
    document.querySelector<HTMLElement>('[aria-label="File diff"]')!.focus()
  },
  /** Milliseconds until a file of so many lines is on the screen. */
  async open(isBare: boolean, lines: number): Promise<number> {
    clear()
    // Loaded before the clock starts, so that neither kind of editor is charged for it.
    const api = await loadCodeEditor()
    const text = textOf(lines)
    // The key is made of the `projectId` and `filePath` that the editor gets below, and has to
    // change with them.
    projectTextFileCache.set('P::large.ts', text)
    await painted()
    const begun = performance.now()
    // Stays empty for the application's editor, which the next `clear` unmounts.
    let end = nothing
    if (isBare) {
      const view = document.createElement('div')
      view.style.height = '100vh'
      // Put into the container by hand, unknown to React; `clear` removes it with the other
      // children.
      host.append(view)
      const editor = api.editor.create(view, {
        value: text,
        language: 'typescript',
        minimap: { enabled: false },
      })
      end = () => {
        // The model comes first, because an editor that is disposed no longer has one to give.
        editor.getModel()?.dispose()
        editor.dispose()
      }
    } else show(<ProjectTextFileEditor file={{ projectId: 'P', filePath: 'large.ts' }} />)
    // Both kinds draw their lines with this class, so both are timed to the same sign.
    await until(() => document.querySelector('.view-line'))
    await painted()
    // Read before `end`, which keeps the tidying out of the result.
    const time = performance.now() - begun
    end()
    return time
  },
}

declare global {
  interface Window {
    filesBench: typeof filesBench
  }
}
window.filesBench = filesBench
