/** What strangers have written means harm to the page around it: as a canvas, as the page of an agent, as a picture. */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openAgentThread } from './kit/agent-thread'
import { buildCanvas } from './kit/built-canvas'
import { endlessDrawing } from './kit/endless-drawing'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

/**
 * Both ways lead to a page with the script running in a frame; the key becomes part of the test's
 * name.
 */
const open: Record<string, (script: string) => Promise<Page>> = {
  canvas: async (script) => {
    const page = await app.enter()
    await page.goto(buildCanvas(app, script))
    return page
  },
  page: async (script) => {
    // The script travels inside an agent's answer as a document, which runs once its button is
    // pressed.
    const document = `<<artifact:p title="Trap" type="text/html">>\n<body><script>${script}</script>\n<</artifact>>`
    const { page } = await openAgentThread(app, `Ready.\n\n${document}`)
    await page.getByRole('button', { name: 'Trap', exact: true }).last().click()
    return page
  },
}

/**
 * A notice is what the window must say after stopping the frame. With null no message is expected,
 * and the window only has to stay usable. The list of 4,900,000 has a length but no elements, so
 * it costs its sender almost nothing to make.
 */
const trials: [name: string, script: string, notice: RegExp | null][] = [
  [
    'goes elsewhere',
    'location.href = "https://example.com/?secret"',
    /tried to navigate away and was stopped/,
  ],
  [
    'floods the page with messages',
    'setInterval(() => { for (let i = 0; i < 5000; i++) parent.postMessage({ jsonrpc: "2.0", method: "x" }, "*") })',
    /sent too much and was stopped/,
  ],
  [
    'sends what takes long to read',
    'setInterval(() => parent.postMessage(Array.from({ length: 400_000 }, () => ({})), "*"), 100)',
    /sent too much and was stopped/,
  ],
  [
    'stores lists of nothing',
    `const value = []
    value.length = 4_900_000
    const params = { scope: 'shared', op: 'set', key: 'k', value }
    setInterval(() => parent.postMessage({ jsonrpc: '2.0', id: 1, method: 'orvel/storage', params }, '*'), 100)`,
    null,
  ],
  ['never ends', 'for (;;);', null],
]

/** Answers a function that types one more letter into the page, and what has arrived there by then. */
async function openSearch(page: Page) {
  await page.getByRole('button', { name: /Search Northwind/ }).click()
  const field = page.getByRole('dialog').getByRole('combobox')
  // Each call reads without waiting for its own key, so the value may lag behind; a poll that
  // calls again and again both types and measures.
  return () => {
    // A key that went to the frame is never answered when the page has ended that meanwhile.
    void page.keyboard.type('a').catch(() => {})
    return field.inputValue()
  }
}

// Two kinds with five trials and one typing test each make twelve tests.
for (const [kind, openIt] of Object.entries(open)) {
  test.each(trials)(`a ${kind} that %s does not stop the window`, async (_name, script, notice) => {
    const page = await openIt(script)
    // Where a notice is due, typing is tried after the stop; otherwise while the script is still
    // running.
    if (notice) await page.getByText(notice).waitFor()
    await expect.poll(await openSearch(page)).toMatch(/a{3}/)
  })

  test(`what somebody types goes on coming into the window, though a ${kind} wants it`, async () => {
    // The frame's input drops and takes focus every 5 ms. Twenty letters are asked for instead of
    // three, so that it gets many chances to catch one.
    const page = await openIt(`
      const field = document.body.appendChild(document.createElement('input'))
      setInterval(() => (field.blur(), field.focus()), 5)`)
    await page.locator('iframe').contentFrame().locator('input').waitFor()
    await expect.poll(await openSearch(page)).toMatch(/a{20}/)
  })
}

test('a drawing in a message that takes hours to draw stops no window, and the next one shows', async () => {
  const plain = '<svg xmlns="http://www.w3.org/2000/svg" width="180" height="90"><circle r="40"/></svg>'
  const [endless, ordinary] = [endlessDrawing, plain].map((svg) => `data:image/svg+xml;base64,${btoa(svg)}`)
  const { page } = await openAgentThread(app, `Ready.\n\n![One](${endless})\n\n![Two](${ordinary})`)
  const widths = () =>
    page
      .locator('main img')
      .evaluateAll((all) => all.map((image) => (image as HTMLImageElement).naturalWidth))
  // Typing comes first, while the endless drawing may still be busy.
  await expect.poll(await openSearch(page)).toMatch(/a{3}/)
  // One number says two things: the endless drawing has no image element in the message, and the
  // ordinary one has loaded at its own width of 180.
  await expect.poll(widths).toEqual([180])
})
