/** Long answers of agents as the built pages draw them: under their own policy, and without any network. */
import { addConversation, addMessage } from '@practice/workspace/talks/conversations'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

/** A thread in which an agent has given the answer. */
async function openAnswer(content: string): Promise<Page> {
  const { world } = app.practice
  const project = [...world.projects.values()].find(({ name }) => name === 'Storefront')!
  const thread = addConversation(world, {
    kind: 'agent',
    title: 'Long answers',
    company_id: project.company_id,
    project_id: project.id,
    created_by: project.created_by,
  })
  addMessage(world, thread, { role: 'assistant', content })
  const page = await app.enter()
  await page.goto(`/p/${project.id}/${thread.id}`)
  return page
}

const fence = (language: string, code: string) => `\`\`\`${language}\n${code}\n\`\`\``

test('code has colours, and diagrams are drawn', async () => {
  const page = await openAnswer(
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
  const ids = await page.locator('.diagram [id]').evaluateAll((elements) => elements.map(({ id }) => id))
  expect(ids.length).toBeGreaterThan(0)
  expect(new Set(ids).size).toBe(ids.length)
})

test('nothing in an answer calls another server', async () => {
  const outside = 'https://outside.example'
  const page = await openAnswer(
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
  await page.reload()
  await page.locator('.diagram svg', { hasText: 'Goal' }).waitFor()
  expect(called.filter((url) => url.startsWith(outside))).toEqual([])
  const asked = page.waitForRequest(`${outside}/a.png`)
  await Promise.all([asked, page.getByRole('button', { name: /^Chart/ }).click()])
})
