/** The application menu: where nothing draws it, its keys still work in the window. */
import {
  GETTING_STARTED_PATH,
  GO_MENU_ITEMS,
  NEW_TOPIC_PATH,
  SETTINGS_PATH,
} from '@host/menus/app-menu-template'
import { expect, it } from 'vitest'

import { ROUTES } from '@/core/paths'

import { sharedDesktop } from './kit/shared-desktop'
import { PATIENCE_MS } from './kit/patience'

/**
 * Presses keys in the desktop window and checks who acts on them, the host's menu or the page.
 * `press` gathers both kinds in `window.heard`: paths and commands that the host sends over
 * `desktopBridge`, and keys that reach the page itself. Other scenarios compare the menu's paths
 * with the application's routes and choose menu items through `desktop.act`. All share one
 * application, and the last scenario ends it, so it has to stay last.
 */
declare global {
  interface Window {
    heard: string[]
  }
}

const desktop = await sharedDesktop()
const { page } = desktop
await page.getByRole('heading').first().waitFor()

/** The page may go before it has answered for the key, and then never does. */
const pressLast = (key: string) => void page.keyboard.press(key).catch(() => {})

/** What the page hears of the host and of the keyboard while the keys are pressed. */
async function press(...keys: string[]): Promise<string[]> {
  await page.evaluate(() => {
    window.heard = []
    const hear = (text: string) => void window.heard.push(text)
    desktopBridge?.onAppNavigate(hear)
    desktopBridge?.onAppCommand(hear)
    document.body.addEventListener('keydown', ({ key, ctrlKey }) => {
      // Pressing Control is a keydown of its own with `ctrlKey` set, so it is left out; Control+k
      // then gives just `key k`.
      if (ctrlKey && key !== 'Control') hear(`key ${key}`)
    })
  })
  for (const key of keys) await page.keyboard.press(key)
  const heard = () => page.evaluate(() => window.heard)
  // One entry is expected for each key, from the host or from the page. What the host sends may
  // come later than the key press ends, hence the poll.
  await expect.poll(async () => (await heard()).length).toBe(keys.length)
  const found = await heard()
  // Drops the listeners with the page; otherwise the next call would hear everything twice.
  await page.reload()
  return found
}

it('leads to screens that exist', () => {
  const paths = [GETTING_STARTED_PATH, NEW_TOPIC_PATH, ...GO_MENU_ITEMS.map(({ path }) => path)]
  // The routes may hold more than the menu offers, but no path of the menu may be missing from
  // them.
  expect(Object.values(ROUTES)).toEqual(expect.arrayContaining(paths))
  expect(SETTINGS_PATH).toMatch(new RegExp(`^${ROUTES.SETTINGS}/`))
})

it('takes its own keys and leaves the pages theirs', async () => {
  expect(await press('Control+3', 'Control+n', 'Control+,', 'Control+[')).toEqual([
    '/flows',
    '/topics/new',
    '/settings/account',
    'go-back',
  ])
  expect(await press('Control+k', 'Control+\\')).toEqual(['key k', 'key \\'])
})

it('tells what the application is', async () => {
  await desktop.act({ do: 'choose menu item', item: 'about' })
  const panel = page.getByRole('alertdialog', { name: 'Orvel' })
  await panel.waitFor()
  expect(await panel.textContent()).toMatch(/Version \d+\.\d+\.\d+/)
  await panel.getByRole('button', { name: 'OK' }).click()
  await panel.waitFor({ state: 'detached' })
})

it('reloads the window on its screen, closes it and ends the application', async () => {
  const url = page.url()
  // A mark that only a fresh load of the page replaces.
  await page.evaluate(() => (document.title = 'old'))
  pressLast('Control+r')
  await page.waitForFunction(() => document.title !== 'old')
  await page.getByRole('heading').first().waitFor()
  expect(page.url()).toBe(url)

  pressLast('Control+w')
  // Closing only hides the window: it is still listed and the application runs on, so a menu item
  // can bring it back.
  await expect.poll(async () => (await desktop.look()).windows[0]?.isVisible).toBe(false)
  await desktop.act({ do: 'choose menu item', item: 'Toggle Browser' })
  expect((await desktop.look()).windows[0]).toMatchObject({ isVisible: true, isFocused: true })
  // Stays undefined while the application runs, so the 0 below means that it has ended, and
  // without an error.
  let exitCode: number | null | undefined
  void desktop.ended.then((code) => (exitCode = code))
  // A window that has only just come back may still miss a key.
  const quit = () => {
    pressLast('Control+q')
    return exitCode
  }
  // Each poll presses the key again and returns the exit code known so far, with two seconds
  // between tries for the application to end.
  await expect.poll(quit, { interval: 2000, timeout: PATIENCE_MS }).toBe(0)
})
