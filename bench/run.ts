/**
 * Compares speeds side by side in one run, on a quiet machine. Ends with an error when a figure is over its limit.
 * A word names the measures to take, as in `npm run bench -- flow`.
 */
import { ensureChromium } from '../scripts/chromium.mjs'
import { agentClickRatio } from './agent-click'
import { agentEventRatio } from './agent-events'
import { answerStreamRatio, longestAnswerEndTask, longestAnswerTask } from './answer-stream'
import { queryCacheRatio } from './cache'
import { canvasOpeningRatio } from './canvas'
import { longConversationOpeningRatio, longestScrollingFrame } from './conversation'
import { longDraftRatio, longFieldRatio, mentionMenuRatio } from './composer'
import { largeFileRatio, lineDiffRatio, longestDiffTask, longestTreeTask, longFileRatio } from './files'
import { flowLayoutRatio, flowTypingRatio, longestFlowTask } from './flows'
import { frameRoutingRatio } from './frames'
import { guestKeyRatio, guestScrollingRatio } from './guest-view'
import { bridgeRequestRatio, coldStartRatio, storedAccountRatio } from './host'
import { callTileRatio } from './call-tiles'
import { readPageRatio } from './read-page'
import { longestBurstTask, shellFrameRatio } from './shell-frames'
import { sidebarDragRatio } from './sidebar-drag'
import { type PageName, scriptsOfPages } from './size'
import { signedInStartRatio, startRatio } from './start'
import { streamingReferenceRatio, streamingRatio } from './streaming'
import { switchMemoryRatio, threadSwitchRatio } from './thread-switch'
import { changeListRatio, fileListRatio, longestDeafness, worktreeStatusRatio } from './worktree'

/** A little more than what the pages need. */
const scriptLimits: Record<PageName, number> = {
  'the sign-in': 230,
  'the lists': 405,
  integrations: 460,
  skills: 410,
  flows: 390,
  schedules: 540,
  canvases: 450,
  notifications: 415,
  settings: 410,
  'a thread': 650,
  'a channel': 600,
}

/**
 * Takes the highest count over the pages, so that a single page with too many files is enough to
 * miss the limit. It opens nothing of its own when the kilobyte measures have run before it, as
 * `scriptsOfPages` keeps its one promise and hands it out again.
 */
const mostScriptFiles = async () =>
  Math.max(...Object.values(await scriptsOfPages()).map(({ files }) => files))

/**
 * The words serve twice: they are printed beside the figure, and the word from the command line is
 * looked up in them. The figure comes in whatever unit they tell, or as a ratio without one. Lower
 * is better throughout, and a figure equal to its limit still passes.
 */
type Measure = [what: string, limit: number, measure: () => Promise<number>]

/**
 * They run in this order. Some names lean on the line above them, such as "The same in the field
 * alone" or "such a flow", so neighbours have to stay together. The names also decide what a word
 * selects: `flow` finds four measures, which are the layout, the longest task, the key press in a
 * field and the scripts of the flows page.
 */
const measures: Measure[] = [
  ['Start to first paint, by Chromium opening the page itself', 1.5, coldStartRatio],
  ['Start with a stored account to its lists, by such a Chromium', 3.5, storedAccountRatio],
  ['npm start until its window is at rest, by that of a bare Chromium', 2, startRatio],
  ['npm start with a stored account, by that of a bare Chromium', 3, signedInStartRatio],
  ['Bridge request, by a bare debugging evaluation', 3, bridgeRequestRatio],
  ['Query cache, by a well-known one', 1, queryCacheRatio],
  ['Frame to its listeners, by parsing its text', 2, frameRoutingRatio],
  ['Thread event among 5,000 threads, by one among 500', 2, shellFrameRatio],
  ['Longest task while 1,000 messages come at once, in ms', 30, longestBurstTask],
  ['10,000 agent events into a list, by parsing their JSON', 3, agentEventRatio],
  ['Streaming answer among 5,000 messages, by one among 20', 1.5, answerStreamRatio],
  ['Longest task while an answer of 50 kB streams in, in ms', 50, longestAnswerTask],
  ['Longest task as such an answer ends, in ms', 16, longestAnswerEndTask],
  ['Opening 5,000 messages, by opening 50', 2, longConversationOpeningRatio],
  ['Longest frame of scrolling through 5,000 messages, in ms', 50, longestScrollingFrame],
  ['Frames of a sidebar drag, by those of a bare page', 1.1, sidebarDragRatio],
  ['Answer in 1,000 pieces, by the same drawn whole once', 5, streamingRatio],
  ['Answer in 1,000 pieces, by a renderer made for that', 1, streamingReferenceRatio],
  ['Known thread opened from another, by swapping two documents', 3, threadSwitchRatio],
  ['Memory after 200 such switches, by that after 20', 1.1, switchMemoryRatio],
  ['Page of 5,000 elements read for an agent, by a bare walk', 3, readPageRatio],
  ['Key press shown in the in-app browser, by a bare picture', 2, guestKeyRatio],
  ['Time between pictures of a scrolling site, by bare ones', 1.2, guestScrollingRatio],
  ['Click of an agent beyond its input, by a bare round trip', 3, agentClickRatio],
  ['Status of a worktree with 20,000 files, by git status', 1.5, worktreeStatusRatio],
  ['Listing of a worktree with 20,000 files, by git status', 1.5, fileListRatio],
  // Git alone takes 1.2, as it looks for new files at the same time, whose patch comes after that.
  ['Changes in a worktree with 20,000 files, by git diff', 2, changeListRatio],
  ['Longest wait for the host meanwhile, in ms', 50, longestDeafness],
  ['Key press in 20,000 letters, by one in an empty field', 2, longDraftRatio],
  ['The same in the field alone, by one in bare paragraphs', 1.3, longFieldRatio],
  ['Menu over 5,000 people and files, by a frame for each key', 1, mentionMenuRatio],
  ['Line diff of 10,000 lines, by a well-known one', 1, lineDiffRatio],
  ['Opening a file of 5 MB, by the bare editor', 1.5, largeFileRatio],
  ['Opening a file of 10,000 lines, by the bare editor', 1.3, longFileRatio],
  ['Longest task in a tree of 20,000 files, in ms', 50, longestTreeTask],
  ['Longest task from a long diff to its last line, in ms', 30, longestDiffTask],
  ['Layout of a flow of 500 steps, by a well-known one', 1.5, flowLayoutRatio],
  ['Longest task while such a flow is moved, in ms', 50, longestFlowTask],
  ['Key press in a field of such a flow, by one of 5 steps', 1.5, flowTypingRatio],
  ['First picture of a canvas, by a bare frame with the same', 1.5, canvasOpeningRatio],
  ['Nine tiles of a call, by nine bare videos of the same streams', 1.3, callTileRatio],
  ...Object.entries(scriptLimits).map(([page, limit]): Measure => {
    // The first of these calls opens all pages, and the others wait for the same result, so that
    // only one of them takes long. The cast is needed as `Object.entries` gives its keys as plain
    // strings. They do come from `scriptLimits`, whose type demands a limit for each page name: a
    // page added in size.ts without one doesn't compile.
    const measure = async () => (await scriptsOfPages())[page as PageName].kilobytes
    return [`Scripts that open ${page}, in kB`, limit, measure]
  }),
  ['Most script files that one of these pages opens with', 50, mostScriptFiles],
]

// Has to come before the loop, as `npm start` gets a copy of this environment when a measure
// spawns it. The imported modules have been evaluated by then, so whatever reads the variable has
// to do so when it is called, not as it loads.
process.env.ORVEL_CHROMIUM = ensureChromium()
/**
 * Node puts its own path and that of the script first, so this is the first word after them.
 * Further words are not read: a phrase needs quotes. Lower case here and in the loop lets `Flow`
 * find the same as `flow`.
 */
const wanted = process.argv[2]?.toLowerCase() ?? ''
// One at a time, as measures that ran together would take processor time from each other and spoil
// the figures. One that is passed over isn't called at all, so it starts no server and no browser.
for (const [what, limit, measure] of measures) {
  if (!what.toLowerCase().includes(wanted)) continue
  // A measure that fails must not keep the later ones from running. Its error is printed, and NaN
  // stands in for the figure: it compares as false with any limit, so the line gets its cross.
  // Only a rejected promise is caught here, not an error thrown before there is a promise.
  const measured = await measure().catch((error: unknown) => {
    console.error(error)
    return NaN
  })
  // Not a number is no good figure either.
  const isGood = measured <= limit
  // Only notes the failure, so that the remaining measures still run. The `process.exit()` at the
  // end is called without a code and therefore ends with this one.
  if (!isGood) process.exitCode = 1
  // The verdict comes from the exact figure, the text from a rounded one: 1.504 against a limit of
  // 1.5 gets a cross, though it reads 1.50. A failed measure shows as NaN in the same column.
  console.log(
    `${isGood ? ' ' : '✗'} ${what.padEnd(65)} ${measured.toFixed(2).padStart(7)}  (at most ${limit})`,
  )
}
// What a measure that has failed left running would keep this up for ever.
process.exit()
