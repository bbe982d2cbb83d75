/** What the scripted agent does with a message: a few moves, chosen by what the message asks for. */

export type Move =
  | { kind: 'say'; text: string }
  | { kind: 'plan'; todos: { content: string; status: string }[] }
  | { kind: 'tool'; name: string; input: Record<string, unknown>; result: string; milliseconds: number }
  /** An action of a connected service that a person must allow. */
  | {
      kind: 'approval'
      /**
       * Joined with the action as "vercel.create_deployment", this is what a project's settings
       * are searched for to skip the question.
       */
      provider: string
      action: string
      input: Record<string, unknown>
      summary: string
      /**
       * Told once the action has been allowed. After a refusal the turn ends, and the moves behind
       * this one are dropped.
       */
      result: string
    }
  | { kind: 'question'; question: string; options: string[] }

/** A move that a person has to decide about. */
export type Request = Extract<Move, { kind: 'approval' | 'question' }>

const say = (text: string): Move => ({ kind: 'say', text })

/**
 * The milliseconds are the pause between the tool's start and its result, in which the turn can be
 * stopped.
 */
const tool = (name: string, input: Record<string, unknown>, result: string, milliseconds = 900): Move => ({
  kind: 'tool',
  name,
  input,
  result,
  milliseconds,
})

export function movesFor(message: string): readonly Move[] {
  if (/\b(deploy|publish|preview|release|send|post)\b/i.test(message))
    return [say('The branch is ready. Publishing it needs your approval.'), ...publishing]
  // The question mark has to follow the word on the same line, so an "or" in a plain statement
  // doesn't count.
  if (/\b(which|choose|decide|or)\b.*\?/i.test(message)) return asking
  if (/\b(write|add|create|save)\b.*\b(file|notes?|readme|[\w-]+\.\w+)\b/is.test(message))
    return writing(message)
  if (message.length < 40) return [say(`Sure. Tell me a little more about “${message}”, and I start on it.`)]
  return working
}

/** Leaves a file that can be looked at, committed and pushed. */
function writing(message: string): Move[] {
  // Takes the first piece that has a dot between word characters, folders included: "Add
  // docs/plan.md please" gives "docs/plan.md", while "Write some notes" falls back to "notes.md".
  const path = /[\w./-]*\w\.\w+/.exec(message)?.[0] ?? 'notes.md'
  const content = `${message.trim()}\n`
  return [
    tool('write', { path, content }, `Wrote ${path}`),
    say(`Done: \`${path}\` is written. Look at it, and commit it when you like it.`),
  ]
}

const working: Move[] = [
  {
    kind: 'plan',
    todos: [
      { content: 'Read what is there', status: 'in_progress' },
      { content: 'Measure it', status: 'pending' },
      { content: 'Sum up', status: 'pending' },
    ],
  },
  tool('read', { path: 'src/checkout/page.tsx' }, '120 lines'),
  say('The page asks for the totals of the cart each time one item changes. Let me measure that.'),
  tool('bash', { command: 'npm run profile' }, 'recalculateTotals: 2.7 s of 4.0 s', 1800),
  {
    kind: 'plan',
    todos: [
      { content: 'Read what is there', status: 'completed' },
      { content: 'Measure it', status: 'completed' },
      { content: 'Sum up', status: 'completed' },
    ],
  },
  say(
    'Two thirds of the time go into `recalculateTotals()`: it runs **once for each item**, each time for the ' +
      'whole cart.\n\n- Calling it once a change brings the page from 4.0 s to about 1.1 s.\n- Nothing else on ' +
      'the page depends on the calls in between.\n\nShall I make the change?',
  ),
]

/** Asks for an approval, then does what it was for. */
export const publishing: readonly Move[] = [
  {
    kind: 'approval',
    provider: 'vercel',
    action: 'create_deployment',
    input: { branch: 'checkout-speed', target: 'preview' },
    summary: 'Publish the branch checkout-speed to the preview server',
    result: 'Published in 21 s',
  },
  say('Done: the preview of `checkout-speed` is up. It opens in 1.1 s on a phone.'),
]

/**
 * The moves are fixed before the person answers, so the closing words have to fit whichever option
 * is taken.
 */
const asking: Move[] = [
  {
    kind: 'question',
    question: 'What matters most to you here?',
    options: ['That it is quick to do', 'That it lasts', 'That it looks good'],
  },
  say('Thank you. I keep that in mind and come back with a proposal that puts it first.'),
]
