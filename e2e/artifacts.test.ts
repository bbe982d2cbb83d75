/** What an agent hands over beside the conversation, in the built pages. */
import { talkTo } from '@practice/workspace/testing'
import { expect, onTestFinished, test } from 'vitest'
import { openAgentThread } from './kit/agent-thread'
import { sharedWebApp } from './kit/shared-web-app'
import { startSite } from './kit/site'

const app = await sharedWebApp()

// The page of the agent tries three ways out: it reads the storage of the application, loads a
// picture by script, and offers a link.
test('a page of an agent runs apart from the application, and calls nobody unasked', async () => {
  const site = await startSite()
  onTestFinished(() => site.close())
  const { page, panel } = await openAgentThread(
    app,
    `Ready.\n\n<<artifact:p title="Numbers" type="text/html">>
<p id="out"></p><a href="${site.url}/clicked">More</a><script>
try { out.textContent = "read " + localStorage.length } catch { out.textContent = "kept out" }
new Image().src = "${site.url}/read"</script>\n<</artifact>>`,
  )
  await page.getByRole('button', { name: 'Numbers', exact: true }).last().click()
  const document = panel.getByTitle('Numbers', { exact: true }).contentFrame()
  // Reading `localStorage` throws in a frame that has no origin of its own to share, so the
  // `catch` branch writes these words. "read 0" or the like would mean that the frame reached a
  // storage.
  await expect.poll(() => document.locator('#out').textContent()).toBe('kept out')
  const allow = panel.getByRole('button', { name: 'Load them' })
  await allow.waitFor()
  // In Chromium a click with Alt saves the target of a link instead of following it, which is a
  // request that a ban on navigation alone would not cover.
  await document.getByRole('link').click({ modifiers: ['Alt'] })
  await allow.click()
  // After the permission the picture is fetched, and it is the sole visit. `/clicked` is missing
  // although the link was clicked first, so neither that click nor the later permission let it
  // through.
  await expect.poll(() => site.visits).toEqual(['/read'])
})

test('a drawing of an agent calls nobody', async () => {
  const site = await startSite()
  onTestFinished(() => site.close())
  // The drawing asks for a style sheet and a picture, lies wholly within a link, and has an image
  // beside it in the markup. Each has its own path, so a visit would tell which of them got out.
  const { page, panel } = await openAgentThread(
    app,
    `Ready.\n\n<<artifact:d title="Plan" type="image/svg+xml">>\n<svg width="900" height="900"><a href="${site.url}/clicked"><rect width="900" height="900"/></a>
<style>@import "${site.url}/style"</style><image href="${site.url}/image"/><text y="20">Drawn</text></svg>
<img src="${site.url}/beside">\n<</artifact>>`,
  )
  await page.getByRole('button', { name: 'Plan', exact: true }).last().click()
  const frame = panel.getByTitle('Plan', { exact: true })
  await frame.contentFrame().getByText('Drawn').waitFor()
  // Comes when all has arrived that the drawing asks for.
  await (await (await frame.elementHandle()).contentFrame())!.waitForLoadState('load')
  // The click lands in the middle of the frame, where the rectangle inside the link lies. `force`
  // skips Playwright's checks of whether the element can take a click.
  await frame.click({ modifiers: ['Alt'], force: true })
  // This last request is meant to arrive. It shows that the site can be reached from the page and
  // does record visits, without which an empty list would prove nothing. `no-cors` lets it go out
  // without the site's consent.
  await page.evaluate((url) => fetch(url, { mode: 'no-cors' }), `${site.url}/after`)
  expect(site.visits).toEqual(['/after'])
})

test('two versions of a file become one, each time that it is contested', async () => {
  const { page, panel, thread } = await openAgentThread(app, 'Ready.')
  // Each round asks the agent for the same change and opens the comparison by the `Review` button
  // that follows.
  const contest = async () => {
    await page.getByRole('textbox', { name: 'Type your message' }).click()
    await page.keyboard.insertText('Change the opening hours')
    await page.keyboard.press('Enter')
    await page.getByRole('button', { name: 'Review', exact: true }).click()
  }
  await contest()
  await panel.getByRole('button', { name: 'Save result' }).waitFor()
  // The click puts the cursor into the editable side, and Control+Home takes it to the very start
  // of the file, so that the inserted words end up before the heading.
  await panel.locator('.editor.modified .view-line').first().click()
  await page.keyboard.press('Control+Home')
  await page.keyboard.insertText('Merged by hand. ')
  await panel.getByRole('button', { name: 'Complete merge' }).click()
  await panel.waitFor({ state: 'detached' })
  // The next round waits for a `Review` button again. If the old one were still there, that round
  // could press it before the new contest exists.
  await page.getByRole('button', { name: 'Review', exact: true }).waitFor({ state: 'detached' })

  // The file is fetched from the service with a sign-in of its own, not read off the editor, so
  // the merge must really have been stored.
  const { token, companyId } = await talkTo(app.practice).signIn(app.practice.sampleAccounts[0]!.email)
  const path = `/api/projects/${thread.project_id}/files/notes/opening-hours.md`
  const headers = { Authorization: `Bearer ${token}`, 'X-Orvel-Company-Id': companyId }
  const file = await fetch(app.practice.url + path, { headers })
  expect(await file.text()).toMatch(/^Merged by hand. # Opening hours\n/)

  await contest()
  await panel.getByRole('button', { name: 'Accept original' }).click()
  await panel.waitFor({ state: 'detached' })
})

test('whoever writes in a file goes on there while an agent hands something over, which waits as a tab', async () => {
  const { page, panel } = await openAgentThread(app, 'Ready.')
  const colleague = await app.enter()
  // The path of the thread brings the second person into the same conversation, so what the agent
  // makes for one also arrives for the other.
  await colleague.goto(new URL(page.url()).pathname)
  await page.getByRole('tab', { name: 'Files' }).click()
  await page.getByRole('treeitem').filter({ hasText: 'how-to-read.md' }).click()
  await page.getByRole('button', { name: 'Switch to Code view' }).click()
  await page.getByText('# How to read the numbers').click()
  await page.keyboard.type('One ')

  await colleague.getByRole('textbox', { name: 'Type your message' }).click()
  await colleague.keyboard.insertText('Write the weekly report')
  await colleague.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Orders of this week', exact: true }).waitFor()
  // Nothing was clicked since "One ". The words join to "One two" just if focus and cursor stayed
  // in the editor while the agent's work arrived.
  await page.keyboard.type('two')
  await page.getByText('One two').waitFor()
  // `selected: false` is part of the check: had the new tab come to the front by itself, this
  // locator would not find it.
  await page.getByRole('tab', { name: 'Orders of this week', selected: false }).click()
  const chart = panel.getByTitle('Orders of this week', { exact: true }).contentFrame()
  await expect.poll(() => chart.locator('text').first().textContent()).toBe('Monday')
})
