/*
 * Takes an outside app's request for access through the consent page, in a real browser and
 * against the practice service. One set of OAuth parameters goes into each consent address, and
 * the tests follow it to its end: back to the app with a code or a refusal, to a notice when the
 * service names no address, or to nothing at all inside a frame. Signed-in accounts matter too,
 * since the page acts for one of them and lets the user change it. The sample accounts and
 * workspaces come from the shared application's practice data.
 */
import { expect, it } from 'vitest'
import { signIn } from './kit/sign-in'
import { sharedWebApp } from './kit/shared-web-app'

const app = await sharedWebApp()

const BACK_AT_THE_APP = 'https://notes.example/callback'
const request = new URLSearchParams({
  client_id: 'practice-app',
  redirect_uri: BACK_AT_THE_APP,
  response_type: 'code',
  scope: 'orvel:agents orvel:approvals',
  state: 'kept',
})

it('lets an outside app into a workspace, or sends it away', async () => {
  const page = await app.newPage()
  // The app's address is answered here, so the browser can arrive there without any such site.
  await page.route(`${BACK_AT_THE_APP}*`, (route) => route.fulfill({ body: 'Back' }))
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  // The extra `injected` parameter must not travel on: the decision below is compared whole and
  // has no such field.
  await page.goto(`/oauth/consent?${request}&injected=1`)
  await signIn(page, app.practice.sampleAccounts[0]!)
  await page.getByRole('heading', { name: 'Connect Note Taker to Orvel' }).waitFor()

  // The request names two scopes, but only one switch is on at first. As nobody touches the
  // switches, the decision carries `orvel:agents` alone.
  await expect.poll(() => page.getByRole('switch', { checked: true }).count()).toBe(1)
  await page.getByRole('combobox', { name: 'Workspace' }).click()
  await page.getByRole('option', { name: 'Lumen Labs' }).click()
  // The wait begins together with the click, as a request sent at once could be missed by a wait
  // that starts after it.
  const [decision] = await Promise.all([
    page.waitForRequest((sent) => sent.url().endsWith('/oauth/consent') && sent.method() === 'POST'),
    button('Allow').dblclick(),
  ])
  // The workspace's id is taken out and checked by its name, so that the rest can be compared as a
  // whole.
  const { company_id, ...rest } = decision.postDataJSON()
  expect(app.practice.world.companies.get(company_id)?.name).toBe('Lumen Labs')
  expect(rest).toEqual({ ...Object.fromEntries(request), scopes: ['orvel:agents'], deny: false })
  await page.waitForURL(`${BACK_AT_THE_APP}?state=kept&code=*`)

  await page.goto(`/oauth/consent?${request}`)
  await button('Cancel').click()
  // The refusal brings back the same `state`, by which the app recognises its own request.
  await page.waitForURL(`${BACK_AT_THE_APP}?state=kept&error=access_denied`)
})

it('stays where the service names no way back', async () => {
  const page = await app.enter()
  // An empty answer stands for a decision that was taken but has no address to go to.
  await page.route('**/api/oauth/consent', (route) => route.fulfill({ json: {} }))
  await page.goto(`/oauth/consent?${request}`)
  const allow = page.getByRole('button', { name: 'Allow', exact: true })
  await allow.click()
  await page.getByText('There is no way back to the app.').waitFor()
  // The button must not stay locked after the failure, so that the user can try again.
  await expect.poll(() => allow.isEnabled()).toBe(true)
})

it('names the account that an app gets, and lets the user choose another one', async () => {
  const [yara, mina] = app.practice.sampleAccounts
  const page = await app.enter()
  await page.goto('/login?mode=add-account')
  // Adds a second account to the one that `enter` signed in. The page then proposes Mina, who came
  // last.
  await signIn(page, mina!)
  await page.getByRole('heading', { name: 'Welcome, Mina Kovacs' }).waitFor()
  const goOnAsYara = () => page.getByRole('button', { name: 'Go on as Yara Olsen' }).click()

  await page.goto(`/oauth/consent?${request}`)
  await page.getByText(`It will act as ${mina!.email}.`).waitFor()
  await page.getByRole('link', { name: 'Not you? Use another account' }).click()
  await goOnAsYara()
  await page.getByText(`It will act as ${yara!.email}.`).waitFor()

  // The desktop application asks for the account that has to sign in there again.
  await page.goto(
    `/auth/desktop?${new URLSearchParams({ state: 's', challenge: 'c'.repeat(43), email: mina!.email })}`,
  )
  // Yara was chosen last, yet the field holds Mina's address: the one in the link goes first.
  expect(await page.getByLabel('Email').inputValue()).toBe(mina!.email)
  await page.getByRole('button', { name: 'Go on as Mina Kovacs' }).click()
  await page.getByText(`Signed in as ${mina!.email}.`).waitFor()
})

it('asks nothing inside another page', async () => {
  const page = await app.newPage()
  await page.goto('/login')
  await signIn(page, app.practice.sampleAccounts[0]!)
  await page.getByRole('heading', { name: 'Welcome' }).waitFor()
  // Listening starts only after signing in, so the list holds just what the framed page and its
  // surroundings ask for.
  const asked: string[] = []
  page.on('request', (sent) => void asked.push(sent.url()))
  await page.evaluate((src) => {
    document.body.innerHTML = `<iframe src="${src}"></iframe>`
  }, `/oauth/consent?${request}`)
  // The notice has to be there before the list is checked, or the list could be empty merely
  // because the frame had not loaded yet.
  await page.frameLocator('iframe').getByText("This page can't be shown inside another site.").waitFor()
  expect(asked.filter((url) => url.includes('/api/oauth/'))).toEqual([])
})
