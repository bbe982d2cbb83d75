/** What an agent's tools do to the files of its project. */
import { answerCanvasTool } from '../canvases/canvas-tool'
import type { CanvasToolInput } from '../canvases/canvas-tool'
import type { Conversation } from '../talks/conversation-records'
import { cleanPath } from '../projects/file-tree'
import { answerFlowTool } from '../flows/flow-tool'
import type { FlowToolInput } from '../flows/flow-tool'
import { announceWorktree, requireWorktree } from '../projects/git-sessions'
import type { Worktree } from '../projects/git-sessions'
import { fileStore, writeFile } from '../projects/project-files'
import { endTool, tell } from './turns'
import type { Outcome, Run, RunStep } from './turns'
import { storeUpload } from '../talks/uploads'
import type { World } from '../world'

interface Files {
  /** Somebody else may write into them too. */
  areShared: boolean
  read: (path: string) => string
  write: (path: string, content: string) => void
}

/** None in a project without a repository, or for a run that nobody goes on with. A thread may use the worktree of another. */
export function worktreeOfThread(world: World, thread: Conversation): Worktree | null {
  const project = world.projects.get(thread.project_id ?? '')
  if (project?.file_system_type !== 'git' || thread.kind === 'run') return null
  return requireWorktree(world, project, thread.reuse_git_session_id ?? thread.session_id)
}

/** A local agent has written into a worktree on its own computer already. */
function filesOf(world: World, { conversation, isLocal }: Run): Files | null {
  const project = world.projects.get(conversation.project_id ?? '')
  const worktree = worktreeOfThread(world, conversation)
  if (worktree)
    return {
      areShared: false,
      read: (path) => String(worktree.files.get(path) ?? ''),
      write(path, content) {
        if (!isLocal) worktree.files.set(path, Buffer.from(content))
        announceWorktree(world, worktree, 'git_session_status_invalidate')
      },
    }
  return project
    ? {
        areShared: true,
        read: (path) => String(fileStore(world, project).tree.get(path) ?? ''),
        write: (path, content) => writeFile(world, project, path, Buffer.from(content)),
      }
    : null
}

/** Where the agent's version of a file stands beside the one that somebody else has written meanwhile. */
const conflictPath = (path: string): string => path.replace(/(\.\w+)?$/, '.conflict$1')

const SEARCH_AND_REPLACE = /<<<<<<< SEARCH\n([^]*?)\n=======\n([^]*?)\n>>>>>>> REPLACE/g

/** Ends a tool, which has done its work by then. */
export function finishTool(
  world: World,
  run: Run,
  step: RunStep,
  { result, outcome = 'completed', meanwhile }: { result: string; outcome?: Outcome; meanwhile?: string },
): void {
  if (step.name === 'canvas' && outcome === 'completed') {
    const input = JSON.parse(step.arguments ?? '{}') as CanvasToolInput
    endTool(world, run, step, ...answerCanvasTool(world, run, input))
    return
  }
  const flowInput = step.name === 'flows' && (JSON.parse(step.arguments ?? '{}') as FlowToolInput)
  if (flowInput && flowInput.change && outcome === 'completed') {
    endTool(world, run, step, ...answerFlowTool(world, run, flowInput))
    return
  }
  const answer = outcome === 'completed' ? changeFiles(world, run, step, result, meanwhile) : result
  endTool(world, run, step, answer, outcome)
}

/**
 * Does what the step says, and gives its result. What somebody else has written `meanwhile` stays, and the agent's
 * text goes beside it until a person has decided.
 */
function changeFiles(
  world: World,
  run: Run,
  { name, arguments: input = '{}' }: RunStep,
  result: string,
  meanwhile?: string,
): string {
  const { path: given, content, block } = JSON.parse(input) as Record<string, string | undefined>
  const files = filesOf(world, run)
  if (!files || !given) return result
  const path = cleanPath(given)
  if (name === 'upload_file') {
    const bytes = Buffer.from(content ?? '')
    const key = storeUpload(world, 'agents', { field: 'files', name: path, type: 'text/plain', bytes })
    tell(world, run, 'agent_media', { media: [key] })
    return JSON.stringify({ key })
  }
  if (name === 'edit' && block) {
    const edits = [...block.matchAll(SEARCH_AND_REPLACE)]
    files.write(
      path,
      edits.reduce((text, [, old = '', now = '']) => text.replace(old, () => now), files.read(path)),
    )
  }
  if (name !== 'write' || content === undefined) return result
  const isContested = meanwhile !== undefined && files.areShared
  files.write(isContested ? conflictPath(path) : path, content)
  if (isContested) {
    files.write(path, meanwhile)
    const conflicts = [{ path, conflict_path: conflictPath(path), reason: 'changed' }]
    run.reply.metadata = { ...run.reply.metadata, file_conflicts: conflicts }
    tell(world, run, 'project_file_conflicts', { conflicts })
  }
  return result
}
