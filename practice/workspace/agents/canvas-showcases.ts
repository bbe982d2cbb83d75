/** What the agent does when somebody wants a canvas, or has pointed at a part of one. */
import { extractCanvasSelection } from '@/core/markup/canvas-selection'

import type { Move } from './agent-script'
import type { CanvasToolInput } from '../canvases/canvas-tool'
import { weekChart } from '../seed/canvas-sources'
import { stableId } from '../world'

const name = "This week's orders"
/**
 * Computed once when the module loads, so the create call and the mention in the closing words
 * point to the same canvas.
 */
const id = stableId(`canvas ${name}`)
/**
 * For the id "abc" this gives `<<canvas:abc>>`.
 */
const mention = (canvasId: string) => `<<canvas:${canvasId}>>`

/**
 * The move brings no result text of its own: carryOutMove begins the step, waits the 1200 ms and
 * then leaves the ending to finishTool.
 */
const useTool = (input: CanvasToolInput): Move => ({
  kind: 'tool',
  name: 'canvas',
  input: { ...input },
  result: '',
  milliseconds: 1200,
})

/**
 * The tool comes before the words, so the canvas step has ended by the time the reply mentions it.
 */
export const buildingCanvas: readonly Move[] = [
  { kind: 'think', text: 'The order desk has the numbers. A bar for each day shows the week at a glance.' },
  useTool({
    action: 'create',
    id,
    name,
    description: 'The orders of the week, day by day. Numbers can be corrected.',
    icon: 'chart-column',
    files: weekChart,
    actions: ['order-desk.list_week', 'order-desk.set_orders'],
  }),
  {
    kind: 'say',
    text:
      `Here is your canvas: ${mention(id)}\n\nClick a day to correct its number: the canvas asks you before anything ` +
      'changes. To have me change the canvas itself, switch on its edit mode and point at what you mean.',
  },
]

/** None for a message that points at nothing. */
export function changingCanvas(message: string): readonly Move[] | null {
  // The message is split into the part pointed at and the remaining words; those words, trimmed,
  // become the change. The reply is fixed before the tool has run, so its wording has to fit both
  // a change that worked and one that was not understood.
  const { text, selection } = extractCanvasSelection(message)
  if (!selection) return null
  return [
    useTool({
      action: 'update',
      id: selection.canvasId,
      name: selection.tag,
      change: text.trim(),
      element: selection,
    }),
    {
      kind: 'say',
      text:
        `Look at the ${selection.tag} that you pointed at: ${mention(selection.canvasId)}\n\nIf it is as before, I didn’t ` +
        'understand you. I can colour an element, make it bigger, smaller or bold, hide it, or give it another text ' +
        'that you write in quotes.',
    },
  ]
}
