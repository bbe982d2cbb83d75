/** What only an agent on the user's own machine can show, with the browser and the computer that it is lent. */
import type { Move } from './agent-script'
import { type Offer, say, tool } from './agent-showcases'

/**
 * The moves are a function because the address goes into the tool input and is only known when the
 * showcase is asked for.
 */
interface MachineShowcase extends Offer {
  /** The address of the practice sites. */
  moves: (sites: string) => readonly Move[]
}

/** The tool answers for itself. */
const hand = (name: 'browser' | 'computer', action: string, args: Record<string, unknown> = {}): Move =>
  tool(name, { action, args }, '', { milliseconds: 600 })

/**
 * The patterns have no `i` flag and match lower-case text only. In the first one a verb has to
 * come before the goods: "buy two pens" matches, "pens to buy" does not, while "notebook" is
 * enough by itself.
 */
export const machineShowcases: readonly MachineShowcase[] = [
  {
    ask: 'Order a notebook',
    like: /\bnotebooks?\b|\b(order|buy)\b.*\b(notepads?|paper|pens?)\b/,
    shows: 'the browser at work, if the thread has the local agent',
    // The order matters: the page is opened before its fields are filled, and `output` is read
    // only after the click on the form's button.
    moves: (sites) => [
      say('I open the shop in our browser. You can watch me there.'),
      hand('browser', 'navigate', { url: `${sites}/order` }),
      hand('browser', 'read_page'),
      hand('browser', 'fill_or_select', { selector: '[name=customer]', value: 'Northwind' }),
      hand('browser', 'fill_or_select', { selector: '[name=notes]', value: 'Please ring twice.' }),
      hand('browser', 'fill_or_select', { selector: '[name=paper]', value: 'Lined paper' }),
      hand('browser', 'click_element', { selector: 'form button' }),
      hand('browser', 'get_web_content', { selector: 'output' }),
      { kind: 'say', text: 'The shop has answered.', quotes: true },
    ],
  },
  {
    ask: 'Leave a note on my computer',
    like: /\b(on|at|use|operate) (my|this) (computer|desktop|machine|screen)\b/,
    shows: 'your computer in use, once its driver is installed in the project’s tools',
    // Takes no address, since no site is visited. The process id is written into the moves and not
    // taken from the window list, so typing and reading back must name the same one.
    moves: () => [
      hand('computer', 'list_windows'),
      hand('computer', 'type_text', { pid: 4102, text: 'Back at two.' }),
      hand('computer', 'get_window_state', { pid: 4102 }),
      { kind: 'say', text: 'I looked at the window of your notes.', quotes: true },
    ],
  },
]
