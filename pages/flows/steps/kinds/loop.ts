/*
 * Describes the step that goes through a list, with one edge into the repeated part and one for
 * what comes after. The label "body" ties the branch, `repeats` and the check together and must be
 * the same in all three.
 */
import { Repeat } from 'lucide-react'
import { isBlank, outputObject, type StepKind } from '../step-kind'

export const loopStep: StepKind = {
  type: 'LOOP',
  name: 'Loop',
  look: { icon: Repeat, accent: 'bg-hue-cyan/12 text-hue-cyan', label: 'Loop' },
  card: {
    kind: 'loopNode',
    // A template is shown as typed; a stored array such as [1, 2] is shown as "[1,2]".
    subtitle({ items }) {
      if (isBlank(items)) return 'Set items to iterate'
      return typeof items === 'string' ? items : JSON.stringify(items)
    },
  },
  offer: {
    id: 'loop',
    description: 'Iterate over an array (body + done branches)',
    category: 'utility',
    config: () => ({ items: '' }),
  },
  branches: () => [
    { label: 'body', title: 'Body' },
    { label: 'done', title: 'Done' },
  ],
  repeats: 'body',
  // Both problems can be told at once. "done" may stay without an edge.
  check: ({ config, hasBranch }) => [
    ...(isBlank(config.items) ? ['Items is required — set an array or template to iterate'] : []),
    ...(hasBranch('body') ? [] : ['Connect a "Body" edge to the loop body']),
  ],
  outputSchema: outputObject({
    iterations: { type: 'integer', description: 'Number of items iterated.' },
    results: {
      type: 'array',
      description: "Per-iteration map of body node id to that iteration's step output.",
    },
  }),
}
