/** The tool with which agents build canvases and change them. */
import type { CanvasSelection } from '@/core/markup/canvas-selection'

import type { CanvasFiles } from './canvas-compiler'
import { changeElement } from './canvas-edits'
import { canvases, capabilityOf, unused } from './canvases'
import type { StoredCanvas } from './canvases'
import type { Outcome, Run } from '../agents/turns'
import { isoNow } from '../world'
import type { World } from '../world'

interface NewCanvas {
  id: string
  name: string
  description: string
  icon: string
  files: CanvasFiles
  /** Actions of connected services, as "service.action". */
  actions: string[]
}

export type CanvasToolInput =
  | ({ action: 'create' } & NewCanvas)
  | { action: 'update'; id: string; name: string; change: string; element: CanvasSelection }

type Answer = [result: string, outcome: Outcome]

export function answerCanvasTool(world: World, run: Run, input: CanvasToolInput): Answer {
  const known = canvases(world).get(input.id)
  if (input.action === 'create') {
    // Creating with an id that is already stored gives that canvas back as it stands: its files
    // aren't replaced and no version is added.
    const canvas = known ?? addCanvas(world, run, input)
    return [resultOf(canvas), 'completed']
  }
  const { element, change } = input
  // Edits build on the newest version, so the selection's line and column must fit that source.
  const files = known?.versions.at(-1)?.files
  const file = element.source?.file ?? ''
  // An unknown canvas and a file that it doesn't have both end up as null here, as does an edit
  // that `changeElement` can't make.
  const changed = files?.[file] === undefined ? null : changeElement(files[file], element, change)
  // A canvas of another workspace gets the same answer as a missing one. Nothing has been stored
  // by now, so a refusal leaves no trace.
  if (!known || !files || changed === null || known.company_id !== run.conversation.company_id)
    return ['I found no such element, or no way to change it like this.', 'failed']
  // A new object, not a change in place: older versions keep their files, and `bundleOf` remembers
  // bundles by this very object.
  addVersion(world, known, { ...files, [file]: changed }, change)
  return [resultOf(known), 'completed']
}

const resultOf = ({ id, name, current_version }: StoredCanvas) =>
  `id: ${id}\nname: ${name}\nversion: ${current_version}`

function addVersion(world: World, canvas: StoredCanvas, files: CanvasFiles, summary: string): void {
  // A canvas without a version counts as 0, so its first becomes 1.
  const version = (canvas.current_version ?? 0) + 1
  canvas.versions.push({ version, files, change_summary: summary, created_at: isoNow(world) })
  canvas.current_version = version
  canvas.updated_at = isoNow(world)
}

/** It belongs to whoever asked for it, and everybody may use it. */
export function addCanvas(
  world: World,
  { conversation, question }: Pick<Run, 'conversation' | 'question'>,
  { id, name, description, icon, files, actions }: NewCanvas,
): StoredCanvas {
  const canvas: StoredCanvas = {
    id,
    name,
    description,
    company_id: conversation.company_id,
    project_id: conversation.project_id ?? null,
    owner_user_id: question.sender_user_id ?? conversation.created_by,
    visibility: 'workspace',
    metadata: { icon },
    created_session_id: conversation.session_id,
    archived_at: null,
    updated_at: isoNow(world),
    versions: [],
    capabilities: actions.flatMap(capabilityOf),
    ...unused(),
  }
  // Sets `current_version` too, which the record above lacks, so this comes before the canvas is
  // stored.
  addVersion(world, canvas, files, 'First version')
  canvases(world).set(id, canvas)
  return canvas
}
