// @vitest-environment happy-dom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { queryClient } from '@/core/query/query-cache'
import * as firstMessage from '../engine/first-message'
import { AskCard } from './ask-card'
import { activeThreads } from '@/workspace/lists/project-threads'
import { playBackend, refuse } from '@/workspace/testing'
import { PlaceOfConversation } from '../place/conversation-place'
import { askWith, policyWith, showCard } from './testing'

// What is cleared here outlives a single test: the rendered page, the half-written answers in
// localStorage, the shared list of active threads, the address and the spies. Without it a draft
// typed in one test would fill the field of the next, since the tests show cards for the same tool
// call.
afterEach(() => {
  cleanup()
  localStorage.clear()
  activeThreads.keepOnly([])
  history.replaceState(null, '', '/')
  vi.restoreAllMocks()
})

const RESPOND = 'POST /tool-calls/call/respond'
/**
 * Revision 3 lies above the 1 and 1.5 that the card's own provisional records carry below, so this
 * record counts as the newer one when it arrives.
 */
const DONE = policyWith({ kind: 'ask', status: 'completed', revision: 3 })
const text = () => document.body.textContent
/**
 * getByRole throws unless exactly one button has the name, so a press also asserts that the button
 * is there.
 */
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
const show = (...asked: Parameters<typeof askWith>) =>
  showCard(askWith(...asked), (policy) => <AskCard policy={policy} />)
/**
 * A single answer travels in both forms, so answerWith('Skip') ends in
 * {"answer":"Skip","answers":["Skip"]}. The requests are compared as text, which makes the order
 * of the two keys count.
 */
const answerWith = (answer: string) => `${RESPOND} ${JSON.stringify({ answer, answers: [answer] })}`

describe('questions', () => {
  const question = (text: string, kind: string, options: string[] = []) => ({ question: text, kind, options })
  // One question of each kind. Tests that need a lone question take it from this list by its
  // index.
  const THREE = {
    questions: [
      question('Which?', 'single_select', ['Quick', 'Good']),
      question('Who?', 'multi_select', ['Team', 'Press']),
      question('Why?', 'text'),
    ],
  }

  it('are answered step by step and sent together', async () => {
    const { written } = playBackend({ [RESPOND]: { ...DONE, result_summary: 'Thank you' } })
    const card = show(THREE)
    // A function, so that the button is looked up afresh at each step and its current disabled
    // state is read.
    const goOn = () => screen.getByRole<HTMLButtonElement>('button', { name: 'Continue' })
    expect(goOn().disabled).toBe(true)
    fireEvent.click(screen.getByRole('radio', { name: 'Good' }))
    fireEvent.click(goOn())
    // Press is ticked before Team, against the order of the options. The request below holds
    // ["Press","Team"], so the order of ticking is what gets sent.
    fireEvent.click(screen.getByRole('checkbox', { name: 'Press' }))
    fireEvent.click(screen.getByRole('checkbox', { name: 'Team' }))
    fireEvent.click(goOn())
    expect(text()).toContain('3 of 3')
    fireEvent.change(screen.getByRole('textbox'), { target: { value: ' Because ' } })
    // Going back and forth before sending shows that the typed text outlives a change of step.
    press('Back')
    press('Continue')
    press('Submit')
    await screen.findByText('Thank you')
    // Several questions are sent as `answers` alone, without the single `answer`. The spaces
    // around " Because " are trimmed on the way.
    expect(written()).toEqual([`${RESPOND} {"answers":["Good",["Press","Team"],"Because"]}`])
    // The card first records its own provisional state at revision 1, then the reply of the
    // backend at revision 3 replaces it.
    expect(card.records()).toEqual(['executing 1', 'completed 3'])
  })

  it('keep what was typed, and where one stands, while their card is out of the page', async () => {
    playBackend({ [RESPOND]: DONE })
    show(THREE)
    fireEvent.click(screen.getByRole('radio', { name: 'Good' }))
    press('Continue')
    fireEvent.click(screen.getByRole('checkbox', { name: 'Team' }))
    press('Continue')
    fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Because of the' } })
    // This unmounts the card but leaves localStorage as it is, so the second card has to pick up
    // both the step and the unfinished text from what was kept.
    cleanup()
    show(THREE)
    expect(text()).toContain('3 of 3')
    expect(screen.getByRole<HTMLTextAreaElement>('textbox').value).toBe('Because of the')
    press('Submit')
    await screen.findByText('Answered.')
    // Once the answer is accepted the draft has to go, or it would come back with the next card
    // for this call.
    expect(Object.keys(localStorage).filter((key) => key.includes('answers'))).toEqual([])
  })

  it('go on in the other windows of whoever answers', () => {
    show(THREE.questions[2]!)
    fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Because' } })
    // The key is found by a part of its name, so the test doesn't depend on how the rest of it is
    // built.
    const [key] = Object.keys(localStorage).filter((key) => key.includes('answers'))
    const newValue = localStorage.getItem(key!)!.replace('Because', 'Because of the')
    localStorage.setItem(key!, newValue)
    // A browser sends the storage event to the other windows, not to the one that wrote. The test
    // plays the other window by writing the value first and then dispatching the event itself; act
    // lets React draw the result before the field is read.
    act(() => void window.dispatchEvent(new StorageEvent('storage', { key, newValue })))
    expect(screen.getByRole<HTMLTextAreaElement>('textbox').value).toBe('Because of the')
  })

  // The same unfinished text has two fates, decided by who settled the question. With 'ann' it
  // moves to the draft of the conversation, so that it isn't lost; with 'me' it is dropped,
  // because the user has already answered elsewhere.
  it.each([
    ['goes on as a message when somebody else was first', 'ann', 'Because of the'],
    ['goes when it was answered in another window', 'me', null],
  ])('whose answer is half written: it %s', (_what, decision_by_user_id, message) => {
    // The card needs a conversation around it here, since draftKey names the localStorage entry
    // that receives the unfinished text.
    const card = showCard(askWith(THREE.questions[2]!), (policy) => (
      <PlaceOfConversation draftKey="draft">
        <AskCard policy={policy} />
      </PlaceOfConversation>
    ))
    fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Because of the' } })
    // The record arrives from outside while nothing has been submitted here. In both cases the
    // stored answer draft must be gone afterwards, wherever its text went.
    card.hear({ ...DONE, decision_by_user_id, result_summary: 'It rains' })
    expect(localStorage.getItem('draft')).toBe(message)
    expect(Object.keys(localStorage).filter((key) => key.includes('answers'))).toEqual([])
  })

  it('are the user’s own also where the record names nobody, and tells them in other words', () => {
    // This request never settles, so the card can learn of the outcome through the record heard
    // below and in no other way.
    playBackend({ [RESPOND]: () => new Promise<never>(() => {}) })
    const card = showCard(askWith(THREE.questions[2]!), (policy) => (
      <PlaceOfConversation draftKey="draft">
        <AskCard policy={policy} />
      </PlaceOfConversation>
    ))
    fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Because of the rain' } })
    press('Submit')
    // The summary "It rains" differs from the typed "Because of the rain", so comparing texts
    // can't show whose answer it is. That it was submitted from this card has to be enough to keep
    // it out of the draft.
    card.hear({ ...DONE, result_summary: 'It rains' })
    expect(localStorage.getItem('draft')).toBeNull()
  })

  it('that stand alone are answered in both forms', async () => {
    const { written } = playBackend({ [RESPOND]: DONE })
    show(THREE.questions[1]!)
    fireEvent.click(screen.getByRole('checkbox', { name: 'Team' }))
    press('Submit')
    await screen.findByText('Answered.')
    // The answer to a multi_select is itself a list, so `answers` holds a list within a list: one
    // entry for the question, with the chosen options inside.
    expect(written()).toEqual([`${RESPOND} {"answer":["Team"],"answers":[["Team"]]}`])
  })

  it('show what is asked to those who may not answer', () => {
    playBackend()
    // With no actions allowed to the viewer, the questions stay readable while the buttons and
    // radios disappear.
    show(THREE, { viewer_actions: [] })
    expect(text()).toContain('Which?')
    expect(screen.queryAllByRole('button')).toEqual([])
    expect(screen.queryAllByRole('radio')).toEqual([])
  })

  it('keep what is written in another window, though the answer of this one does not arrive', async () => {
    // Holding back the resolver keeps the request open until the test has changed the draft from
    // the other window.
    let answer: ((response: Response) => void) | undefined
    playBackend({ [RESPOND]: () => new Promise<Response>((resolve) => (answer = resolve)) })
    show(THREE.questions[2]!)
    const field = () => screen.getByRole<HTMLInputElement>('textbox')
    fireEvent.change(field(), { target: { value: 'Because' } })
    press('Submit')
    const [key] = Object.keys(localStorage).filter((key) => key.includes('answers'))
    const newValue = localStorage.getItem(key!)!.replace('Because', 'Because of the price')
    localStorage.setItem(key!, newValue)
    act(() => void window.dispatchEvent(new StorageEvent('storage', { key, newValue })))
    // The request may leave a moment after the press, and the resolver exists only from then on.
    await waitFor(() => expect(answer).toBeDefined())
    // refuse gives a function that makes the response, hence the second call. The async act waits
    // until the refusal has worked its way through the card.
    await act(async () => answer!(refuse(400, { error: 'Away' })()))
    await waitFor(() => expect(field().disabled).toBe(false))
    // The submitted text was "Because", but a refusal must not put it back over the longer text
    // that came in meanwhile, neither in the field nor in storage.
    expect([field().value, localStorage.getItem(key!)]).toEqual([
      'Because of the price',
      expect.stringContaining('of the price'),
    ])
  })

  it('whose answer did not arrive can be answered again', async () => {
    let isOnline = false
    playBackend({ [RESPOND]: () => (isOnline ? DONE : refuse(503, { message: 'Try again.' })()) })
    show(THREE.questions[2]!)
    fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Because' } })
    // The loop assigns the outer variable, which the route reads at each request. So the first two
    // submissions are refused with 503 and the third succeeds.
    for (isOnline of [false, false, true]) {
      // A click on a disabled button does nothing, so each round waits until the card has
      // recovered from the one before.
      await waitFor(() =>
        expect(screen.getByRole('button', { name: 'Submit' })).toHaveProperty('disabled', false),
      )
      press('Submit')
      if (!isOnline) await screen.findByText('Try again.')
    }
    await screen.findByText('Answered.')
  })

  it('that somebody else has answered meanwhile show that answer', async () => {
    playBackend({ [RESPOND]: refuse(409, { message: 'This has already been decided.' }) })
    const card = show(THREE.questions[2]!)
    fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Mine' } })
    press('Submit')
    await screen.findByText('This has already been decided.')
    // The refusal carries no answer, so what the other person said comes with this later record,
    // which must also take the message of the refusal away.
    card.hear({ ...DONE, result_summary: 'Theirs' })
    expect(text()).toContain('Theirs')
    expect(text()).not.toContain('already')
  })
})

// One request for each special card, all with an answer under way. The title comes from the
// question in the payload, or from the summary for the proposal, which has no question.
it.each([
  { secret_name: 'PAYMENT_KEY', questions: [{ question: 'Save it?', kind: 'text' }] },
  {
    connector_ids: ['mcp:a'],
    questions: [{ question: 'Save it?', kind: 'single_select', options: ['Done'] }],
  },
  { proposal: { kind: 'skill', name: 'notes', content: '# Notes' } },
])('shows no form in place of a card whose answer is on the way: %j', (payload) => {
  playBackend()
  show(payload, { status: 'executing', summary: 'Save it?' })
  // textContent joins neighbouring elements without a space, so the title and the note of the
  // shell read as one word here and in the outcomes further down.
  expect(text()).toContain('Save it?Submitting')
  expect(document.querySelector('input, textarea')).toBeNull()
})

describe('a secret', () => {
  const REQUEST = { secret_name: 'PAYMENT_KEY' }
  // The value is distinctive enough that finding it in a log, a record or the page can only mean
  // that it was passed on from the field.
  const VALUE = 'typed-by-hand-9f2c'

  it('goes to the secrets of the workspace and nowhere else', async () => {
    // The spies are set before the card is drawn, so they also catch what is logged during the
    // first render.
    const logs = (['log', 'info', 'warn', 'error', 'debug'] as const).map((level) => vi.spyOn(console, level))
    const { sent } = playBackend({ [RESPOND]: DONE, 'POST /keys': { id: 'k', name: 'PAYMENT_KEY' } })
    const card = show(REQUEST)
    const field = await screen.findByLabelText('Value for PAYMENT_KEY')
    // Spaces alone don't count as a value, so Save stays disabled.
    fireEvent.change(field, { target: { value: '  ' } })
    expect(screen.getByRole('button', { name: 'Save' })).toHaveProperty('disabled', true)
    fireEvent.change(field, { target: { value: VALUE } })
    press('Save')
    await screen.findByText('Answered.')
    const stored = JSON.stringify([localStorage, sessionStorage].map((storage) => Object.entries(storage)))
    // The filter runs over all calls that were sent and expects a single match, so the value may
    // appear in the request to /keys but not in the answer to the agent, which is told just
    // "Saved".
    expect(sent.filter((call) => call.includes(VALUE))).toEqual([
      `POST /keys {"name":"PAYMENT_KEY","value":"${VALUE}"}`,
    ])
    expect(sent).toContain(answerWith('Saved'))
    // The value is also looked for in the console calls, the records of the tool call and both
    // storages, as each of these outlives the field.
    expect(JSON.stringify([logs.map(({ mock }) => mock.calls), card.records(), stored])).not.toContain(VALUE)
    expect(document.documentElement.outerHTML).not.toContain(VALUE)
  })

  it('that is there already is only confirmed', async () => {
    // The workspace already lists a key of this name, so the card offers Continue in place of a
    // field. written() leaves out the GET, and the missing POST /keys shows that nothing is stored
    // again.
    const { written } = playBackend({ [RESPOND]: DONE, 'GET /keys': [{ id: 'k', name: 'PAYMENT_KEY' }] })
    show(REQUEST)
    fireEvent.click(await screen.findByRole('button', { name: 'Continue' }))
    await screen.findByText('Answered.')
    expect(written()).toEqual([answerWith('Saved')])
  })

  it('that could not be stored can be sent again', async () => {
    const { written } = playBackend({ 'POST /keys': refuse(500, { message: 'The vault is closed.' }) })
    show(REQUEST)
    const field = await screen.findByLabelText<HTMLInputElement>('Value for PAYMENT_KEY')
    fireEvent.change(field, { target: { value: VALUE } })
    press('Save')
    await screen.findByText('The vault is closed.')
    // The typed value has to stay for another try. The single write is the failed POST /keys: the
    // agent isn't told "Saved" before the key is really stored.
    expect(field.value).toBe(VALUE)
    expect(written()).toHaveLength(1)
  })
})

/**
 * An undefined project_id drops out when the payload becomes JSON. The quotes in the description
 * are there to test the escaping in the file of a skill.
 */
const propose = (kind: string, name: string, content: string, project_id?: string) => ({
  project_id,
  proposal: { kind, name, content, description: 'How we "write"' },
})
const SECRET = { secret_name: 'PAYMENT_KEY', questions: [{ question: 'The shop needs it.', kind: 'text' }] }

// The summary decides between the outcomes: "Skip" and "Not now" count as dismissed, while the id
// of a new channel counts as approved just as "Saved" does. The answer may also come wrapped in a
// list of question and answer pairs. Setting secret_name to undefined turns the same payload into
// a request for connectors.
it.each([
  [propose('channel_create', 'sale', ''), 'ce4f-77', 'Create the channel #saleApproved by Ann'],
  [propose('skill', 'notes', '# Notes'), 'Saved', 'Save "notes" as a skillApproved by Ann'],
  [propose('skill', 'notes', '# Notes'), 'Skip', 'Save "notes" as a skillDismissed by Ann'],
  [SECRET, '[{"question":"The shop needs it.","answer":"Saved"}]', 'The shop needs it.Saved by Ann'],
  [
    { ...SECRET, secret_name: undefined, connector_ids: ['mcp:a'] },
    'Not now',
    'The shop needs it.Dismissed by Ann',
  ],
])('tells of %j, answered with %s, what came of it and by whom', async (payload, result_summary, told) => {
  playBackend({ 'GET /users': [{ id: 'ann', name: 'Ann' }] })
  show(payload, { ...DONE, result_summary, decision_by_user_id: 'ann' })
  // The name belonging to 'ann' comes from the directory, which is read after the first render, so
  // the full sentence may take a moment.
  await waitFor(() => expect(text()).toContain(told))
})

describe('a proposal', () => {
  it('that is dismissed changes nothing', async () => {
    const { written } = playBackend({ [RESPOND]: DONE })
    show(propose('skill', 'notes', '# Notes'))
    fireEvent.click(await screen.findByRole('button', { name: 'Dismiss' }))
    await screen.findByText('Answered.')
    // The agent hears "Skip", and no request to create a skill goes out.
    expect(written()).toEqual([answerWith('Skip')])
  })

  it('calls nobody a stranger before the directory could be read', async () => {
    let isAway = true
    playBackend({ 'GET /users': () => (isAway ? refuse(403, {})() : [{ id: 'ann', name: 'Ann' }]) })
    // The query cache is shared between tests, so a directory read earlier would hide the refusal.
    queryClient.removeQueries()
    show(propose('channel_create', 'sale', 'ann guest'))
    const again = await screen.findByRole('button', { name: 'Try again' })
    // While the directory is unread, neither 'ann' nor 'guest' can be looked up. Calling them
    // outsiders would be a claim without ground, so the card offers to try again.
    expect(text()).not.toContain('outside your directory')
    isAway = false
    fireEvent.click(again)
    // Now 'ann' is found and 'guest' isn't, and just the latter is called someone outside the
    // directory.
    await waitFor(() => expect(text()).toContain('Ann\nSomeone outside your directory'))
  })

  it('is carried out once, also where the agent could not be told at first', async () => {
    let isOnline = false
    const { written } = playBackend({
      [RESPOND]: () => (isOnline ? DONE : refuse(503, {})()),
      'POST /topics': { id: 't' },
    })
    const card = show(propose('channel_create', 'sale', ''))
    fireEvent.click(await screen.findByRole('button', { name: 'Create channel' }))
    // After the refusal the card returns to a state that can be answered, at revision 1.5: above
    // its own 1, so that it takes effect, and below the 3 of the backend, which can still replace
    // it.
    await waitFor(() => expect(card.records()).toEqual(['executing 1', 'paused 1.5']))
    isOnline = true
    fireEvent.click(await screen.findByRole('button', { name: 'Create channel' }))
    await screen.findByText('Answered.')
    // The first write created the channel and is cut off. What remains is exactly two answers with
    // the id 't', so the second press repeated the answer but did not create a second channel.
    expect(written().slice(1)).toEqual([answerWith('t'), answerWith('t')])
  })

  // The file as it must be sent: the description stands in double quotes within the front matter,
  // so its own quotes are escaped with a backslash. The doubled backslashes belong to the string
  // literal here.
  const file = '---\nname: notes\ndescription: "How we \\"write\\""\n---\n\n# Notes\n'
  const skill = { description: 'How we "write"', content: file }
  it.each([
    {
      of: 'a skill',
      payload: propose('skill', 'notes', '# Notes'),
      button: 'Save skill',
      writes: [
        `POST /workspace-skills ${JSON.stringify({ name: 'notes', category: 'learned', ...skill })}`,
        `PUT /workspace-skills/learned%2Fnotes ${JSON.stringify(skill)}`,
      ],
    },
    {
      of: 'instructions',
      payload: propose('project_instructions', '', '# Notes', 'p'),
      button: 'Update instructions',
      writes: ['PUT /projects/p/instructions {"instructions":"# Notes"}'],
    },
  ])('of $of replaces what others have written once the user has seen it', async (kind) => {
    const { payload, button, writes } = kind
    // The routes read this variable at each request, so changing it plays somebody else saving a
    // new text between two presses.
    let theirs = 'Of Ann'
    const { written } = playBackend({
      [RESPOND]: DONE,
      'POST /workspace-skills': refuse(409, {}),
      'GET /workspace-skills/learned%2Fnotes/files': () => ({
        files: [{ path: 'SKILL.md', content: theirs }],
      }),
      'GET /projects/p/instructions': () => ({ instructions: theirs }),
    })
    show(payload)
    // The first press shows "Of Ann" instead of saving. By the second press the text has become
    // "Of Ben", so what the user has seen is out of date and the new text is shown in turn.
    for (const text of ['Of Ann', 'Of Ben']) {
      theirs = text
      fireEvent.click(await screen.findByRole('button', { name: button }))
      await screen.findByText(text)
    }
    expect(written().filter((call) => call.startsWith('PUT'))).toEqual([])
    // Nothing has changed since "Of Ben" was shown, so this third press may replace it.
    fireEvent.click(await screen.findByRole('button', { name: button }))
    await screen.findByText('Answered.')
    // The slice covers the expected writes and the answer after them: the last three calls for a
    // skill, the last two for instructions. Earlier attempts are left out of the comparison.
    expect(written().slice(-1 - writes.length)).toEqual([...writes, answerWith('Saved')])
  })

  it('adds people and keeps everybody else, with their roles and groups', async () => {
    const { written } = playBackend({
      [RESPOND]: DONE,
      'GET /projects/p/members': {
        users: [{ user_id: 'u1', role_id: 'lead', name: 'Ann' }],
        groups: [{ group_id: 'g1', role_id: null }],
      },
    })
    show(propose('project_members', '', 'u1 u2', 'p'))
    fireEvent.click(await screen.findByRole('button', { name: 'Add to project' }))
    await screen.findByText('Answered.')
    // The PUT carries the whole list, so whoever is missing from it would be lost. u1 is proposed
    // again but stays a single entry with the role 'lead', u2 is added without a role, and the
    // group keeps its null role. The name is not sent back.
    expect(written()[0]).toBe(
      'PUT /projects/p/members {"users":[{"user_id":"u1","role_id":"lead"},{"user_id":"u2"}],"groups":[{"group_id":"g1","role_id":null}]}',
    )
  })

  it('adds the first people to a project that has none', async () => {
    const { written } = playBackend({
      [RESPOND]: DONE,
      'GET /projects/p/members': { users: null },
    })
    show(propose('project_members', '', 'u1', 'p'))
    fireEvent.click(await screen.findByRole('button', { name: 'Add to project' }))
    await screen.findByText('Answered.')
    expect(written()[0]).toBe('PUT /projects/p/members {"users":[{"user_id":"u1"}],"groups":[]}')
  })

  it('of a skill whose name leads to another one changes neither', async () => {
    const { written } = playBackend({ [RESPOND]: DONE, 'POST /workspace-skills': refuse(409, {}) })
    show(propose('skill', '../billing/refunds', '# Notes'))
    fireEvent.click(await screen.findByRole('button', { name: 'Save skill' }))
    await screen.findByRole('alert')
    // The name is refused before the first request, so not even the POST that would answer 409 is
    // sent.
    expect(written()).toEqual([])
  })

  it('that leads elsewhere sends nothing there, and can still be dismissed', async () => {
    const { sent, written } = playBackend({ [RESPOND]: DONE })
    show(propose('channel_members', '../projects/p1', 'u1'))
    fireEvent.click(await screen.findByRole('button', { name: 'Add to channel' }))
    await screen.findByRole('alert')
    // The id of the channel would lead out of its path and into a project. The check covers reads
    // as well as writes, since `sent` is wider than written().
    expect(sent.filter((call) => call.includes('p1'))).toEqual([])
    press('Dismiss')
    await screen.findByText('Answered.')
    expect(written()).toEqual([answerWith('Skip')])
  })

  // The second value is the address the user moves to while the answer is under way, the third is
  // where the router must end up. In the second case it stays at '/', because replaceState changes
  // the address without telling the router.
  it.each([
    ['and opens for whoever waits', '/', '/p/p/t9'],
    ['also while the user has gone on, who stays there', '/elsewhere', '/'],
  ])('of a thread gives it its task %s', async (_case, there, path) => {
    // The first message is replaced by a function that does nothing, so its arguments can be
    // checked without starting a conversation.
    const send = vi.spyOn(firstMessage, 'sendFirstMessage').mockReturnValue()
    playBackend({
      [RESPOND]: () => {
        history.replaceState(null, '', there)
        return DONE
      },
      'GET /projects': [
        { id: 'old', name: 'Old', status: 'archived' },
        { id: 'p', name: 'Shop', file_system_type: 'regular' },
      ],
      'POST /projects/p/threads': { id: 't9', session_id: 's9' },
    })
    const card = show(propose('project_thread', 'Sizes', 'Rename them'))
    const start = await screen.findByRole<HTMLButtonElement>('button', { name: 'Start thread' })
    // The proposal names no project, so the button stays disabled until the projects are read. The
    // thread then goes to 'p', not to the archived 'old'.
    await waitFor(() => expect(start.disabled).toBe(false))
    fireEvent.click(start)
    await screen.findByText('Answered.')
    await waitFor(() => expect(card.path()).toBe(path))
    // The new thread must appear in the list of its project, and its task must go out as the first
    // message of session 's9', even if the user has moved on and the thread isn't opened.
    expect(activeThreads.of('p')).toMatchObject([{ id: 't9', title: 'Sizes' }])
    expect(send.mock.lastCall).toMatchObject([{ session_id: 's9' }, { content: 'Rename them' }])
  })
})

describe('suggested apps', () => {
  const github = { unique_key: 'github', provider: 'github', display_name: 'GitHub', logo: '' }
  const profile = (enabled: boolean) => ({
    integrations: [{ id: 'i', provider: 'github', enabled, relationship: 'owner' }],
    mcp_servers: [],
  })

  it('answer by themselves once, after the user has turned on the last one', async () => {
    let isOn = false
    const { written } = playBackend({
      [RESPOND]: DONE,
      'GET /nango/integrations': { data: [github] },
      'GET /projects/p/tools-profile': () => profile(isOn),
      'PUT /projects/p/integrations/i/enabled': () => {
        // The next reading of the profile reports the app as enabled, as a real backend would
        // after the switch.
        isOn = true
        return {}
      },
    })
    show({ connector_ids: ['integration:github'], project_id: 'p' })
    fireEvent.click(await screen.findByRole('button', { name: 'Activate GitHub' }))
    await screen.findByText('Answered.')
    // No button is pressed after Activate, so the card sent "Done" by itself, and the exact list
    // shows that it did so once.
    expect(written()).toEqual(['PUT /projects/p/integrations/i/enabled {"enabled":true}', answerWith('Done')])
  })

  it('can be connected in a project whose profile lists nothing', async () => {
    playBackend({
      'GET /nango/integrations': { data: [github] },
      'GET /projects/p/tools-profile': { mode: 'safe', integrations: null },
    })
    show({ connector_ids: ['integration:github', 'mcp:github'], project_id: 'p' })
    expect(await screen.findAllByText('GitHub')).toHaveLength(2)
  })

  it('are offered also while the tool servers cannot be read', async () => {
    // The refusal of /mcp-servers concerns a different source, so it must not hold back the
    // integration that could be read.
    playBackend({ 'GET /nango/integrations': { data: [github] }, 'GET /mcp-servers': refuse(403, {}) })
    show({ connector_ids: ['integration:github'] })
    expect(await screen.findByRole('button', { name: 'Connect GitHub' })).toBeTruthy()
  })

  it('that were ready before wait for the user', async () => {
    const { written } = playBackend({
      'GET /nango/integrations': { data: [github] },
      'GET /projects/p/tools-profile': profile(true),
    })
    show({ connector_ids: ['integration:github', 'fax:7'], project_id: 'p' })
    await screen.findByText('Ready')
    // An empty async act lets pending effects and promises finish. Without it the check for no
    // writes could pass simply because an automatic answer had not been sent yet.
    await act(async () => {})
    expect(text()).toContain("Some apps mentioned here aren't available")
    expect(screen.getByRole('button', { name: 'Continue' })).toBeTruthy()
    expect(written()).toEqual([])
  })
})
