/*
 * Checks which scripted moves a message leads to, without running an agent. Other phrasings must
 * reach the very moves of their showcase, and work on the user's own machine depends on whether an
 * address for the sites is given. The last case follows messages that end in the fallback
 * sentence, in a written file or in the menu.
 */
import { expect, it } from 'vitest'
import { movesFor } from './agent-script'
import { showcases } from './agent-showcases'
import { machineShowcases } from './machine-showcases'

it.each([
  [
    'Speed up the checkout page',
    'Can you make the checkout faster?',
    'The cart is so slow, please look into it',
  ],
  ["Build a canvas of the week's numbers", 'a chart of the week’s numbers', 'Draw me a graph of this week'],
  ['Run the tests', 'Do our tests still pass?', 'Start the test suite please'],
  ['Publish the preview', 'Deploy this to staging', 'Can we put it online?'],
  ['Close the old issues', 'Clean up the stale tickets', 'Please close every issue nobody needs: old issues'],
  ['Fill in the stock list', 'Update the inventory', 'Put the numbers into the spreadsheet'],
  ['Ask me what matters', 'What do you need to know?', 'Do you have questions for me?'],
  ['Suggest a skill', 'Make a skill of this', 'Could that become a new skill?'],
  ['Prepare the summer sale', 'Get the winter sale ready', 'Plan the spring campaign'],
  ['Look after the flows', 'Check my automations', 'Which workflows do we have?'],
  ['Set up the payment key', 'Store the API key of the bank', 'We need a secret for the shop'],
  ['Connect the issue tracker', 'Hook up our bug tracker', 'Connect GitHub'],
  ['Send out helpers', 'Let two subagents look into it', 'Have several agents compare the prices'],
  ['Write the weekly report', 'I need a report for Monday', 'Sum up this week'],
  ['Change the opening hours', 'We open at 10 on Saturdays now', 'New business hours, please'],
  ['Try it until it works', 'Keep trying', 'Don’t give up on the numbers'],
  ['Look it up in Chrome', 'Use my own browser for that', 'Check the delivery in Chrome'],
])('shows what “%s” promises for other words too', (ask, ...others) => {
  // The first entry of a row must equal an `ask` letter for letter, or nothing is found and
  // `.moves` throws.
  const shown = showcases.find((one) => one.ask === ask)!.moves
  // Compares by identity, as `movesFor` hands out the showcase's own array. What the filter leaves
  // are the messages that went elsewhere, so a failure names them.
  expect(others.filter((message) => movesFor(message) !== shown)).toEqual([])
})

it.each(['Buy two notebooks', 'Type a note on my desktop'])(
  'needs the user’s own machine for “%s”',
  (message) => {
    expect(movesFor(message)).toMatchObject([{ text: expect.stringContaining('your own machine') }])
    expect(movesFor(message, 'http://sites').length).toBeGreaterThan(2)
  },
)

it('does nothing that a message doesn’t ask for, and tells what it can do', () => {
  const text = (message: string) => movesFor(message).map((move) => ('text' in move ? move.text : move.kind))
  expect(text('Where shall we go for the summer party with all twelve of us and the dogs?')).toEqual([
    expect.stringContaining('isn’t in it'),
  ])
  // The wish for a file is tested before `meantBy`; otherwise “tests” would start the showcase of
  // the test runner. Without a file name in the message, the path is `notes.md`.
  expect(text('Write a note about the tests')).toEqual(['tool', expect.stringContaining('notes.md')])
  const all = text('What tools do you have access to?').join()
  for (const { ask } of [...showcases, ...machineShowcases]) expect(all).toContain(ask)
})
