/** An agent's tools in the application's own browser, on the kinds of pages that agents meet. */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { PNG } from 'pngjs'
import { afterAll, describe, expect, it, vi } from 'vitest'

import { sharedDesktop } from './kit/shared-desktop'
import { PATIENCE_MS } from './kit/patience'

const desktop = await sharedDesktop()
const folder = mkdtempSync(join(tmpdir(), 'orvel-tools-'))
const stateFile = () => join(desktop.home, '.orvel', 'browser-mcp.json')

// The running application writes this file, and each call below takes its address and token from
// it. Reading throws as long as the file is missing, which makes `waitFor` try again.
await vi.waitFor(() => readFileSync(stateFile()), { timeout: PATIENCE_MS })
afterAll(() => rmSync(folder, { recursive: true }))

async function callTool(name: string, args: object) {
  // Read anew for each call, so that the address and token are those that the application has
  // written last.
  const { url, token } = JSON.parse(readFileSync(stateFile(), 'utf8'))
  const response = await fetch(url, {
    method: 'POST',
    headers: { Authorization: `Bearer ${token}` },
    body: JSON.stringify({ jsonrpc: '2.0', id: 1, method: 'tools/call', params: { name, arguments: args } }),
  })
  // Hands on just the `result` of the JSON-RPC answer. An answer that holds a protocol error has
  // none, so `use` then throws instead of passing it off as a failure of the tool.
  return (await response.json()).result
}

/** What the tool tells: its record, or the sentence of its failure. */
async function use(name: string, args: object = {}) {
  const { content, isError } = await callTool(name, args)
  // Looks at the first part alone. A screenshot brings its picture as a second part, so that test
  // goes through `callTool` directly.
  const [part] = content
  const text = part?.type === 'text' ? part.text : ''
  // A success is JSON and a failure is plain words. Tests can therefore compare with an object in
  // the one case and a string in the other, and an unexpected failure shows its sentence in the
  // report.
  return isError ? text : JSON.parse(text)
}

const open = (page: string) => use('navigate', { url: `${desktop.practice.url}/site/${page}` })
/**
 * Many of the practice pages write what happened to them into their title, so this reads the
 * effect on the page and not the tool's own account of it.
 */
const title = async () => (await use('evaluate', { expression: 'document.title' })).result
const output = async () =>
  (await use('evaluate', { expression: 'document.querySelector("output").innerText' })).result

/** The ref on the line of `read_page` that holds the words. */
async function refOf(words: string, args: object = { scope: 'document' }): Promise<string> {
  // A line begins with its ref, as in `ref_7 button "Place the order"`, so the part before the
  // first space is what the other tools take. The page is read at each call, which gives the refs
  // out anew.
  const { pageContent } = await use('read_page', args)
  const line = pageContent.split('\n').find((one: string) => one.includes(words))
  if (!line) throw new Error(`The page lists no ${words}:\n${pageContent}`)
  return line.split(' ')[0]
}

it('reads a form, fills it in and places the order', async () => {
  // One letter is enough for the content, because the page reports the name of the file and does
  // not show the picture.
  writeFileSync(join(folder, 'cover.png'), 'x')
  await open('order')
  const { pageContent, ...read } = await use('read_page')
  expect(read).toMatchObject({
    title: 'Order a notebook',
    refMapCount: 8,
    truncated: false,
    scope: 'viewport',
  })
  // The whole listing is compared, so order, numbering and marks count. The disabled button is
  // listed too, with its state, and clicking it is refused further down.
  expect(pageContent).toBe(
    [
      'ref_1 input [required] "customer"',
      'ref_2 textarea "notes"',
      'ref_3 input[date] "day"',
      'ref_4 select "paper" value="plain"',
      'ref_5 input[checkbox] "gift" value="on"',
      'ref_6 input[file] "cover"',
      'ref_7 button "Place the order"',
      'ref_8 button[button] [disabled] "Pay later"',
    ].join('\n'),
  )
  const fill = (ref: string, value: unknown) => use('fill_or_select', { ref, value })
  expect(await fill('ref_1', 'Someone')).toMatchObject({ via: 'ref', tag: 'input', input: 'trusted' })
  // The second filling must replace the first: text that was merely added would make the greeting
  // "Hello SomeoneAda".
  expect(await fill('ref_1', 'Ada')).toMatchObject({ success: true })
  expect(await output()).toBe('Hello Ada')
  await fill('ref_2', 'Two lines,\nplease')
  // `input` tells how the value got in: `trusted` for the text field above, `dom` for the date and
  // the choice, whose values are set on the element.
  expect(await fill('ref_3', '2027-02-03')).toMatchObject({ via: 'input', input: 'dom' })
  expect(await fill('ref_3', 'tomorrow')).toBe('A field of type date does not take this value')
  // Filled again after the refused value, so that the order below does not hang on what the
  // refusal left in the field.
  await fill('ref_3', '2027-02-03')
  expect(await fill('ref_4', 'Lined paper')).toMatchObject({ via: 'select', input: 'dom' })
  // The page itself locks the field here. The refusal must leave "Ada" in place, which the text of
  // the order confirms at the end.
  await use('evaluate', { expression: 'document.querySelector("[name=customer]").readOnly = true' })
  expect(await fill('ref_1', 'Eve')).toBe('Element is read-only; cannot fill')
  await use('click_element', { ref: 'ref_5' })
  expect(await use('file_upload', { ref: 'ref_6', paths: [join(folder, 'cover.png')] })).toMatchObject({
    success: true,
  })
  expect(await use('click_element', { ref: 'ref_8' })).toBe('Element is disabled (ref); cannot click')
  await use('click_element', { ref: 'ref_7' })
  // One text covers all fields: the name from before the lock, the choice, the ticked box, the
  // date, the notes with their line break, and the file.
  expect(await output()).toBe(
    'Thank you, Ada.\nlined paper as a gift on 2027-02-03\nTwo lines,\nplease\ncover.png',
  )
})

it('clicks what it was told to, wherever that scrolls', async () => {
  await open('catalogue')
  // The listing stops at 200 entries although the page has more. The search for a later button
  // therefore passes `maxItems: 400`, without which its line would be missing.
  expect(await use('read_page', { filter: 'all' })).toMatchObject({ refMapCount: 200, truncated: true })
  // The numbers go far down the list and then back up, so that the page has to scroll both ways
  // before a click. The title tells which button was really hit.
  for (const number of [3, 117, 60]) {
    await use('click_element', { selector: `li:nth-child(${number}) button` })
    expect(await title()).toBe(`bought ${number}`)
  }
  await use('click_element', { ref: await refOf('Write a review', { scope: 'document', maxItems: 400 }) })
  expect(await title()).toBe('reviewed')
  // The regex may stand between slashes. A limit of 2.5 comes out as 3 matches, and `truncated`
  // tells that more names would fit.
  const found = await use('find_on_page', { regex: '/^Buy 11\\d$/', scope: 'document', maxMatches: 2.5 })
  expect(found).toMatchObject({
    matchCount: 3,
    truncated: true,
    matches: [{ ref: 'ref_1', name: 'Buy 110' }, {}, {}],
  })
  // The search has given out the refs anew, starting with "Buy 110" as `ref_1`. So `ref_2` is now
  // "Buy 111", and not the second element of the listing that was read before.
  await use('click_element', { ref: 'ref_2' })
  expect(await title()).toBe('bought 111')
})

it('reaches into shadow roots and frames, and keeps passwords to the page', async () => {
  await open('parts')
  const { pageContent } = await use('read_page', { scope: 'document' })
  expect(pageContent).toContain('button [collapsed] "Filter"')
  // The line break right after the name is the point: nothing follows it, whereas the letter below
  // is listed with its `value`. A password field is shown, but what it holds is not.
  expect(pageContent).toContain('input[password] "Secret"\n')
  expect(pageContent).toContain('div "Letter" value="Dear all"')
  await use('click_element', { ref: await refOf('Deep down') })
  expect(await title()).toBe('deep')
  // The small "write a" finds "Write a review", so capitals do not matter. The match names its
  // frame, and its ref alone then leads the click into that frame.
  expect(await use('find_on_page', { text: 'write a', scope: 'document' })).toMatchObject({
    matches: [{ ref: 'ref_1', frame: 'iframe[1]' }],
  })
  await use('click_element', { ref: 'ref_1' })
  expect(await title()).toBe('reviewed')
  expect(await use('find_on_page', { text: 'in a card' })).toMatchObject({ matchCount: 1 })
  expect(await use('find_on_page', { text: 'deep down' })).toMatchObject({ matchCount: 0 })
  // A lone bracket is no valid regex. The tool answers with a sentence that the agent can read,
  // and the call itself does not fail.
  expect(await use('find_on_page', { regex: '(' })).toMatch(/^Invalid regex: /)
  // The element held "Dear all". The exact comparison afterwards shows that filling replaces the
  // text of an editable element as it does for a field.
  await use('fill_or_select', { selector: '[contenteditable]', value: 'Dear Ada' })
  expect((await use('get_web_content', { selector: '[contenteditable]' })).content).toBe('Dear Ada')
})

it('drags to where things are after the page has scrolled', async () => {
  await open('board')
  expect(await use('drag_and_drop', { startSelector: '#draw', endSelector: '#done' })).toMatchObject({
    success: true,
  })
  expect(await title()).toBe('done draw')
  // Coordinates are valid just for the present scroll position, so they are taken from the
  // rectangle that `scroll` returns after moving the canvas into view.
  const { elementRect } = await use('scroll', { selector: 'canvas' })
  const [startX, startY] = [elementRect.x + 20, elementRect.y + 20]
  // The start lies 20 pixels inside the corner; for a canvas at (100, 50) the line runs from (120,
  // 70) to (320, 160). The start is given flat and the end as an object, so both forms are used.
  await use('drag_and_drop', { startX, startY, end: { x: startX + 200, y: startY + 90 } })
  expect(await title()).toBe('drew true')
})

describe('the keyboard', () => {
  it('types lines, and sends a form once', async () => {
    await open('order')
    // The length is 5 + 1 + 5: the line break counts as one key, and in a text area it starts a
    // new line.
    expect(await use('keyboard', { keys: 'Hello\nWorld', selector: 'textarea' })).toMatchObject({
      length: 11,
    })
    expect((await use('evaluate', { expression: 'document.querySelector("textarea").value' })).result).toBe(
      'Hello\nWorld',
    )
    // The pen has no key and takes two units in a JavaScript string, so it must be put in as one
    // character and not split.
    await use('keyboard', { keys: 'Ada 🖋', selector: '[name=customer]' })
    // No selector is given, so Enter goes to the field that the line before left in focus, and
    // there it sends the form.
    await use('keyboard', { keys: 'Enter' })
    expect(await output()).toContain('Thank you, Ada 🖋.')
  })
})

describe('scrolling', () => {
  it('moves the page, a box, or an element into view', async () => {
    await open('catalogue')
    expect(await use('scroll')).toMatchObject({ via: 'page', deltaY: 640, scrolledY: 640 })
    // The direction decides the sign and the amount only the distance: up with -100 still moves up
    // by 100. Multiplying the two would move the page down.
    expect(await use('scroll', { direction: 'up', amount: -100 })).toMatchObject({ scrolledY: -100 })
    expect(await use('scroll', { direction: 'bottom', selector: '#box p' })).toMatchObject({
      via: 'selector',
      position: 'bottom',
    })
    // A box at its top could not go up by 50, so the scroll to the bottom has to come first.
    expect(await use('scroll', { selector: '#box', direction: 'up', amount: 50 })).toMatchObject({
      scrolledY: -50,
    })
    expect(await use('scroll', { selector: '#nothing' })).toBe('selector not found: #nothing')
  })
})

it('evaluates where pages forbid it, and brings plain data out', async () => {
  await open('order')
  const evaluate = async (expression: string) => {
    const answer = await use('evaluate', { expression })
    // A failure comes as a bare string and a success as a record, so the lines below can compare
    // both in the same way.
    return typeof answer === 'string' ? answer : answer.result
  }
  expect(await evaluate('1 + 1')).toBe(2)
  expect(await evaluate('() => location.href')).toBe('[Function]')
  // JSON knows no `undefined`, so it arrives as null. In the list below, a big integer becomes
  // text and an element a small record for the same reason.
  expect(await evaluate('undefined')).toBeNull()
  expect(await evaluate('[1n, document.body, window.x]')).toEqual(['1', { tag: 'body' }, null])
  expect(await evaluate('Promise.resolve(1)')).toBe(
    'evaluate does not support Promises — return a sync value',
  )
  // With the semicolon it is a statement, while the tool takes a single expression.
  expect(await evaluate('1;')).toMatch(/Unexpected token/)
  // An object that contains itself cannot be written as JSON. It comes out as its plain string
  // instead of failing the call.
  expect(await evaluate('(() => { const a = {}; a.a = a; return a })()')).toBe('[object Object]')
  const long = await use('evaluate', { expression: 'Array(30000).fill(1)' })
  // Written as JSON, the list would have 30,000 digits, 29,999 commas and two brackets, which
  // makes 60,001 characters. What returns is the text cut off at 40,000.
  expect([long.truncated, long.result.length]).toEqual([true, 40_000])
})

it('waits for a text to come and to go', async () => {
  const url = `${desktop.practice.url}/site/news`
  expect(await use('navigate', { url, newTab: true })).toMatchObject({ title: 'News', timedOut: false })
  // Both conditions have to hold, and `matched` names both. The millisecond is soon over, so it is
  // the text that decides how long this takes.
  expect(await use('wait', { text: 'The press has stopped', timeMs: 1 })).toMatchObject({
    success: true,
    matched: 'time+text',
  })
  // "The press" is part of the sentence that has just appeared, so it cannot be gone, and the wait
  // ends by its timeout. That is an ordinary answer with `success: false`, not an error.
  expect(await use('wait', { textGone: 'The press', timeoutMs: 1 })).toMatchObject({
    success: false,
    timedOut: true,
  })
  // With loading ruled out and no other condition given, there is nothing to wait for, hence the
  // null.
  expect(await use('wait', { load: false })).toMatchObject({ matched: null })
})

describe('a page that asks something', () => {
  it('holds up only what needs its scripts, until the agent answers', async () => {
    await open('questions')
    // The script of the page stands still inside `confirm` from here on, yet the click must
    // return, or the agent could not go on to answer.
    await use('click_element', { selector: '#confirm' })
    expect(await use('read_page')).toContain('handle_dialog')
    expect(await use('screenshot')).toContain('handle_dialog')
    // Listing the tabs needs nothing from the scripts of the page, so it works while reading and
    // picturing point to `handle_dialog`.
    expect(await use('list_tabs')).toMatchObject({ activeTabId: expect.any(String) })
    expect(await use('handle_dialog', { accept: false })).toMatchObject({ accept: false, promptText: null })
    expect(await title()).toBe('confirmed false')
    await use('click_element', { selector: '#prompt' })
    // `accept` is left out, and the page still receives the name, so a dialog is accepted unless
    // the agent says otherwise.
    await use('handle_dialog', { promptText: 'Ada' })
    expect(await title()).toBe('named Ada')
    expect(await use('handle_dialog')).toMatch(/No dialog/i)
  })

  it('also while it is being read', async () => {
    await open('questions')
    // Here the agent's own expression opens the dialog, and so blocks the very call that runs it.
    // The call has to return with the hint instead of waiting for a value.
    expect(await use('evaluate', { expression: 'alert("Saved")' })).toContain('handle_dialog')
    await use('handle_dialog')
    expect(await title()).toBe('Questions')
  })
})

it('pictures the very element that it was asked for', async () => {
  await open('order')
  // Adds three boxes of 900 pixels in height whose red is 0, 100 and 200, so that the colour of a
  // pixel tells which box it belongs to.
  await use('evaluate', {
    expression:
      '[0, 1, 2].forEach((one) => document.body.insertAdjacentHTML("beforeend", `<div id="c${one}" style="height:900px;background:rgb(${one * 100},0,255)"></div>`))',
  })
  // Brings the middle box into view first, so that a picture of the window as it stands would show
  // the wrong colour.
  await use('scroll', { selector: '#c1' })
  const { content } = await callTool('screenshot', { selector: '#c2' })
  expect(JSON.parse(content[0].text)).toMatchObject({
    success: true,
    mimeType: 'image/png',
    image_attached: true,
  })
  const { width, height, data } = PNG.sync.read(Buffer.from(content[1].data, 'base64'))
  // A pixel has four bytes. The first three are the colour at the top left, and the last four
  // without the final one, which is alpha, are the colour at the bottom right.
  const corners = [data.subarray(0, 3), data.subarray(-4, -1)].map((pixel) => [...pixel])
  // Red of 200 in both corners, at the full height of 900, means the whole third box and nothing
  // of its neighbour, whose red is 100.
  expect([width, height, ...corners]).toEqual([720, 900, [200, 0, 255], [200, 0, 255]])
  expect(await use('screenshot', { selector: '#none' })).toBe('Element not found: #none')
})

it('listens to a page only while it is asked to', async () => {
  await open('news')
  const warnings = async () => (await use('console_messages', { collectMs: 400, level: 'warning' })).messages
  // Between them the page writes details, which are no warnings.
  const tick = { level: 1, message: expect.stringMatching(/^tick/) }
  // One stretch of 400 ms may catch fewer than two ticks, so it is repeated. The cut to two
  // entries is needed because lists must agree in length.
  await expect.poll(async () => (await warnings()).slice(0, 2)).toMatchObject([tick, tick])
  // The page has been writing all along, but with no time to listen the list is empty: what was
  // written before the call is not handed over later.
  expect(await use('console_messages', { collectMs: 0 })).toMatchObject({ messages: [] })

  const requests = () => use('network_requests', { filter: 'NEWS.json', collectMs: 400, maxItems: 2 })
  // `performance` holds what the page had already loaded, cut to two by `maxItems`, and `live`
  // what came during the 400 ms. The filter is in capitals on purpose, as the case of the address
  // should not matter.
  await expect.poll(requests).toMatchObject({
    performance: [{ source: 'performance' }, {}],
    live: expect.arrayContaining([expect.objectContaining({ method: 'GET', type: 'Fetch', source: 'cdp' })]),
    note: 'Live CDP events collected for 400ms.',
  })
})
