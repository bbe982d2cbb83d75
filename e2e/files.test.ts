/** Files of a project: seen, changed and kept, in a browser without a desktop. */
import { stableId } from '@practice/workspace/world'
import type { Dialog, Page } from 'playwright-core'
import { expect, it } from 'vitest'

import { sharedWebApp } from './kit/shared-web-app'
import { PAGES_URL } from './kit/web-app'

const app = await sharedWebApp()

/**
 * Goes to the project's page and opens its Files tab. The thread is looked up by its title in the
 * practice world; when no conversation bears the title, as when none is given, the address ends in
 * `new`.
 */
async function openFiles(page: Page, project: 'hiring' | 'storefront', thread?: string): Promise<void> {
  const found = [...app.practice.world.conversations.values()].find(({ title }) => title === thread)
  await page.goto(`/p/${stableId(`project ${project}`)}/${found?.id ?? 'new'}`)
  // The field of the page takes the keyboard when it comes.
  await page.locator('main [role=textbox]:focus').waitFor()
  await page.getByRole('tab', { name: 'Files' }).click()
}

/**
 * A string in `hasText` matches a part of the row's text, whatever its case. A name that is part
 * of another row's name would therefore match both, and a click on it would fail.
 */
const row = (page: Page, name: string) => page.getByRole('treeitem').filter({ hasText: name })

/**
 * Puts a file into the root of the hiring project through the menu, as a person would, and opens
 * it. The content comes from memory, so no file has to lie on disk.
 */
async function openUploaded(page: Page, name: string, mimeType: string, text: string): Promise<void> {
  await openFiles(page, 'hiring')
  // The wait for the file chooser has to begin before the click that brings it up: the event isn't
  // repeated for whoever listens later.
  const [picker] = await Promise.all([
    page.waitForEvent('filechooser'),
    (async () => {
      await row(page, 'Project root').click({ button: 'right' })
      await page.getByRole('menuitem', { name: 'Upload' }).click()
    })(),
  ])
  await picker.setFiles({ name, mimeType, buffer: Buffer.from(text) })
  // While it is on its way it doesn't open.
  await row(page, name)
    .filter({ hasNot: page.getByTitle('Uploading…') })
    .click()
}

it('leaves whoever makes a folder by keyboard on that folder', async () => {
  const page = await app.enter()
  await openFiles(page, 'hiring')
  await row(page, 'Project root').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'New folder' }).click()
  await page.getByLabel('New folder name').fill('notes')
  await page.keyboard.press('Enter')
  // Both conditions must hold for the same element: a row with the new name that also has the
  // focus. A folder that was made while the focus fell back to the page would leave the count at
  // 0.
  await expect.poll(() => row(page, 'notes').and(page.locator(':focus')).count()).toBe(1)
})

it('says once, in the dialog, why a file keeps its name', async () => {
  const page = await app.enter()
  await openUploaded(page, 'first.txt', 'text/plain', '1')
  await page.getByRole('button', { name: 'Back to files' }).click()
  await row(page, 'first.txt').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Rename' }).click()
  const dialog = page.getByRole('dialog')
  // This name is taken already: `support-lead` is a folder in the root of the same project, which
  // other tests here open.
  await dialog.getByLabel('New name').fill('support-lead')
  await dialog.getByRole('button', { name: 'Rename' }).click()
  const reason = 'A file or folder with this name already exists'
  await dialog.getByText(reason).waitFor()
  // The wait before has shown that the reason is there. Counting over the whole page, not just the
  // dialog, then finds any second copy, such as one in a passing notice.
  expect(await page.getByText(reason).count()).toBe(1)
})

it('runs the scripts of a page that is previewed, out of reach of the application and of others', async () => {
  const page = await app.enter()
  const called: string[] = []
  // Requests to the outside address are written down and then aborted, so the test needs no
  // network and can tell exactly what the preview tried to load.
  await page.route('https://outside.example/*', (route) => {
    called.push(route.request().url())
    return route.abort()
  })
  // Reading `localStorage` throws a SecurityError in a frame that is cut off from its origin. The
  // text “ran into SecurityError” therefore proves two things at once: the script ran, and the
  // storage was out of its reach. Had the storage answered, nothing would be added and the wait
  // would run out.
  const script = `const start = 'ran into '
    try { localStorage.length } catch (error) { document.body.append(start + error.name) }`
  const text = `<h1>Hello</h1><img src="https://outside.example/?read"><script>${script}</script>`
  await openUploaded(page, 'page & co.html', 'text/html', text)
  const preview = page.frameLocator('iframe[title="page & co.html"]').locator('body')
  await expect.poll(() => preview.textContent()).toContain('ran into SecurityError')
  const allow = page.getByRole('button', { name: 'Load them' })
  await allow.waitFor()
  // Looked at only now, when the script behind the image has run and the button is offered. Right
  // after opening, an empty list would prove nothing.
  expect(called).toEqual([])
  await allow.click()
  await expect.poll(() => called).toEqual(['https://outside.example/?read'])
  // Allowing the outside images must not loosen the rest: the preview still has to be kept from
  // the storage afterwards.
  await expect.poll(() => preview.textContent()).toContain('ran into SecurityError')
})

it('asks before a link of a PDF file takes the window elsewhere', async () => {
  const page = await app.enter()
  // The smallest PDF that serves here: a catalogue, a list of pages, one page and one link. The
  // link's rectangle is as large as the page, 600 by 600, so a click in the middle of the viewer
  // meets it wherever the page is drawn.
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 600]/Annots[4 0 R]>>',
    `<</Type/Annot/Subtype/Link/Rect[0 0 600 600]/A<</S/URI/URI(${PAGES_URL}/terms.html)>>>>`,
  ]
  // Objects are numbered from 1 in the order of the list, which is what references such as `2 0 R`
  // and `/Root 1 0 R` rely on. Whoever adds or moves an entry has to change these too.
  const body = objects.map((object, place) => `${place + 1} 0 obj${object}endobj`).join('\n')
  await openUploaded(page, 'link.pdf', 'application/pdf', `%PDF-1.4\n${body}\ntrailer<</Root 1 0 R>>\n%%EOF`)
  let question: Dialog | undefined
  // With a listener in place, Playwright leaves the answer to it, and the page stands still until
  // one is given. Dismissing a `beforeunload` question means staying, which the checks on the
  // address and the viewer confirm.
  page.on('dialog', (dialog) => {
    question = dialog
    void dialog.dismiss()
  })
  const viewer = page.locator('iframe[title="link.pdf"]')
  // Whoever clicks before the viewer has drawn the page follows no link.
  await expect.poll(() => viewer.click().then(() => question?.type())).toBe('beforeunload')
  expect(new URL(page.url()).pathname).toMatch(/^\/p\//)
  await viewer.waitFor()
})

it('marks what is edited in a worktree until it is committed, and saves it there', async () => {
  const page = await app.enter()
  await openFiles(page, 'storefront', 'Faster checkout page')
  await row(page, 'package.json').click()
  const editor = page.getByRole('textbox', { name: 'package.json' })
  // A double click selects the word without its quotation marks, so what is inserted next turns
  // `"storefront"` into `"shop"` and the file remains valid JSON.
  await page.getByText('"storefront"').dblclick()
  await page.keyboard.insertText('shop')
  await page.getByLabel('Unsaved').waitFor()
  // Opens the removed lines at the mark beside the text: the old name must still be shown there
  // although the editor now holds the new one.
  await page.locator('.code-glyph-deleted').click()
  await expect.poll(() => page.locator('.code-deleted-lines').textContent()).toContain('"name": "storefront"')

  await editor.focus()
  // Starts to wait before the key is pressed, since the request could otherwise be gone before
  // anybody looks. It is known by `write_file` in its body; requests without a body count as no
  // match.
  const [saved] = await Promise.all([
    page.waitForRequest((request) => request.postData()?.includes('write_file') ?? false),
    page.keyboard.press('Control+s'),
  ])
  const { payload } = saved.postDataJSON()
  expect(payload).toMatchObject({ path: 'package.json', encoding: 'text' })
  // The line after the changed one is compared too, which shows that the content sent holds more
  // than the edited line.
  expect(payload.content).toContain('"name": "shop",\n  "private": true')
  await page.getByLabel('Unsaved').waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Back to files' }).click()
  await row(page, 'src').click()
  await row(page, 'checkout').click()
  // The accessible name says “Modified” in full, while the text of the row has to end in the
  // letter M. Both are checked with one locator.
  await page.getByRole('treeitem', { name: 'totals.ts · Modified' }).filter({ hasText: /M$/ }).click()

  // A mark has to be seen before the commit. Otherwise the count of 0 at the end could come from
  // an editor that had not drawn any marks yet.
  await page.locator('.code-glyph-deleted').first().waitFor()
  await page.getByRole('button', { name: 'Commit', exact: true }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Commit', exact: true }).click()
  await expect.poll(() => page.locator('.code-glyph-deleted').count()).toBe(0)
})

it('asks before it closes a file that is not saved', async () => {
  const page = await app.enter()
  await openFiles(page, 'hiring')
  await row(page, 'support-lead').click()
  await row(page, 'profile.md').click()
  await page.getByRole('button', { name: 'Switch to Code view' }).click()
  await page.getByText('# Support lead').click()
  await page.keyboard.insertText('My own words ')
  await page.getByRole('button', { name: 'Close profile.md' }).click()
  const question = page.getByRole('alertdialog')
  await expect.poll(() => question.textContent()).toContain('Close and discard them?')
  // Cancelling has to leave both the file and the unsaved words alone. The steps that follow look
  // for these words after going back to the list and after a reload of the whole page.
  await page.getByRole('button', { name: 'Cancel' }).click()

  // Gone from the screen and back, they are still there, and so is the open folder.
  await page.getByRole('button', { name: 'Back to files' }).click()
  await row(page, 'profile.md').click()
  await page.getByText('My own words').waitFor()
  await page.reload()
  await page.getByText('My own words').waitFor()
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await page.getByLabel('Unsaved').waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Close profile.md' }).click()
  // Once it is saved, the same button closes the file with no question: nothing is answered here,
  // and yet the list of files comes back.
  await row(page, 'support-lead').waitFor()
})

it('shows both where two people have changed the same file, and saves what the second decides', async () => {
  // Each `enter` gives a page of its own; the second is signed in as another of the sample
  // accounts, so that the two edits come from different people.
  const [page, colleague] = [await app.enter(), await app.enter(app.practice.sampleAccounts[1]!.email)]
  // Opens the same file for either person and writes at the start of its first line. It stops at
  // “Unsaved”: when and in which order the two save is left to the test.
  const write = async (writer: Page, text: string) => {
    await openFiles(writer, 'hiring')
    await row(writer, 'support-lead').click()
    await row(writer, 'questions.md').click()
    await writer.getByRole('button', { name: 'Switch to Code view' }).click()
    await writer.getByText('# First talk').click()
    await writer.keyboard.press('Home')
    await writer.keyboard.insertText(text)
    await writer.getByLabel('Unsaved').waitFor()
  }
  // The order makes the conflict. The first person edits the old text, the second edits and saves,
  // and only then does the first save over something that has changed meanwhile.
  await write(page, 'Mine. ')
  // A third view of the file in which nobody types. It is opened before anything is saved, so what
  // it shows at the end must have reached it while it was open.
  const otherWindow = await page.context().newPage()
  await otherWindow.goto(page.url())
  await otherWindow.getByText('# First talk').waitFor()
  await write(colleague, 'Theirs. ')
  await colleague.keyboard.press('Control+s')
  await colleague.getByLabel('Unsaved').waitFor({ state: 'detached' })

  await page.keyboard.press('Control+s')
  const question = page.getByRole('alert').filter({ hasText: 'Somebody else has changed this file' })
  await question.getByText('Theirs. # First talk').waitFor()
  // Typed with the question still showing and without a click in the editor: the caret is where it
  // was after “Mine. ”. “Keep mine” must save this late addition as well.
  await page.keyboard.insertText('And theirs. ')
  await question.getByRole('button', { name: 'Keep mine' }).click()
  await page.getByLabel('Unsaved').waitFor({ state: 'detached' })
  const text = () => otherWindow.locator('.view-lines').textContent()
  // `\s` also matches the non-breaking spaces with which the editor may draw blanks; a plain space
  // in the pattern would not.
  await expect.poll(text).toMatch(/^Mine.\sAnd\stheirs.\s#/)
})
