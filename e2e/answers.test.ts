/** Long answers of agents as the built pages draw them: under their own policy, and without any network. */
import { expect, test } from 'vitest'
import { openAgentThread } from './kit/agent-thread'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

const fence = (language: string, code: string) => `\`\`\`${language}\n${code}\n\`\`\``

// The third block breaks off inside a node on purpose. Its error has to appear while the sound
// diagram beside it is still drawn.
test('code has colours, and diagrams are drawn', async () => {
  const { page } = await openAgentThread(
    app,
    [
      fence('ts', 'const answer = 42'),
      fence('mermaid', 'flowchart LR\n  A[Start] --> B[Goal]'),
      fence('mermaid', 'flowchart LR\n  A[Start --> '),
    ].join('\n\n'),
  )
  await page.locator('code .hljs-keyword', { hasText: 'const' }).waitFor()
  await page.getByText('Invalid mermaid syntax').waitFor()
  await page.locator('.diagram svg', { hasText: 'Goal' }).waitFor()

  await page.getByRole('button', { name: 'View mermaid chart fullscreen' }).first().click()
  await page.getByRole('dialog', { name: 'Diagram' }).locator('svg', { hasText: 'Goal' }).waitFor()
  // The diagram now stands in the page and again in the dialog. Drawings refer to their own parts
  // by id, so an id used twice could make one borrow the arrows or styles of the other. The check
  // for more than 0 keeps an empty list from passing.
  const ids = await page.locator('.diagram [id]').evaluateAll((elements) => elements.map(({ id }) => id))
  expect(ids.length).toBeGreaterThan(0)
  expect(new Set(ids).size).toBe(ids.length)
})

test('nothing in an answer calls another server', async () => {
  const outside = 'https://outside.example'
  const { page } = await openAgentThread(
    app,
    [
      `![Chart](${outside}/a.png)`,
      `:::app-card{thumb="${outside}/b.png"}\nHi\n:::`,
      fence(
        'mermaid',
        `%%{init: {"themeCSS": "* { background: url(${outside}/c.png) }"}}%%\nflowchart LR\n  A@{ img: "${outside}/d.png", label: "Picture" } --> B[Goal]\n  click B href "${outside}"`,
      ),
    ].join('\n\n'),
  )
  const called: string[] = []
  page.on('request', (request) => called.push(request.url()))
  // The thread was already drawn before the listener was added, so the page is loaded again to
  // have every request pass by it. The wait for the diagram keeps the check from running before
  // anything was drawn.
  await page.reload()
  await page.locator('.diagram svg', { hasText: 'Goal' }).waitFor()
  expect(called.filter((url) => url.startsWith(outside))).toEqual([])
  // The wait is set up before the click, as a quick request would otherwise be missed. That the
  // request is made is enough; no server has to answer it. It also shows that the picture was held
  // back and not lost.
  const asked = page.waitForRequest(`${outside}/a.png`)
  await Promise.all([
    asked,
    page
      .getByRole('main')
      .getByRole('button', { name: /^Chart/ })
      .click(),
  ])
})
