/*
 * Plays seeded random runs in a real browser against one practice workspace and one web app. The
 * first test leads a window through address changes, a failing line and passing time while a
 * colleague changes the workspace, and then compares its outline with that of a new window at the
 * same path. The second sends 600 spoiled frames over three channels and expects the page to go on
 * without faults. Both tests share the workspace, so a run first closes the pages and resets it.
 */
import { startPracticeWorkspace } from '@practice/workspace/server'
import { messagesOf } from '@practice/workspace/talks/conversations'
import type { Frame } from '@practice/workspace/world'
import { createTwoFilesPatch } from 'diff'
import { afterAll, expect, it } from 'vitest'
import { PATIENCE_MS } from '../e2e/kit/patience'
import { startWebApp } from '../e2e/kit/web-app'
import { colleague, MINA, NORTHWIND, pageOf } from './pages/colleague'
import { letTimePass, LINES, playedNow, PlayedWindow } from './pages/played-window'
import { framesOf, spoiled } from './pages/spoiled-frames'
import { playRuns, type Run } from './play-runs'

/**
 * The workspace reads the same shifted clock that letTimePass moves, so the ages of things agree
 * between it and the windows after a jump.
 */
const practice = await startPracticeWorkspace({ agentPace: 0, now: playedNow })
const app = await startWebApp(practice)
// The app was started on top of the workspace, so it stops first.
afterAll(async () => {
  await app.stop()
  await practice.close()
})

/** Time for a window to find out that its line is back, and to catch up. */
async function rest(...windows: PlayedWindow[]): Promise<void> {
  // Four looks pass 60 played seconds but take only about 0.8 real seconds, besides the waiting
  // for answers.
  for (let looks = 0; looks < 4; looks += 1) {
    await letTimePass(windows, 15)
    // Moving the played clock fires timers in the page, but answers to what they ask travel in
    // real time.
    await windows[0]!.page.waitForTimeout(200)
  }
}

/** Waits until both windows show the same. Where they never do, it says what differs. */
async function differenceOf(window: PlayedWindow, newWindow: PlayedWindow, run: Run): Promise<string> {
  // Measured by the real clock, so the played minutes inside rest do not use up the patience.
  const end = Date.now() + PATIENCE_MS
  for (;;) {
    await rest(window, newWindow)
    const [old, fresh] = [await window.content(), await newWindow.content()]
    if (old === fresh) return ''
    if (Date.now() < end) continue
    // The new window is the first side: a minus marks what only it shows, a plus what only the old
    // one shows.
    const difference = createTwoFilesPatch('new window', 'old window', fresh, old, '', '', { context: 2 })
    run.log(difference)
    return difference
  }
}

it(
  'shows, whatever it has lived through, what a new window shows at the same address',
  playRuns([2, 11], async (run) => {
    await app.closePages()
    await app.reset()
    const page = await app.enter('mina@northwind.example')
    const window = await PlayedWindow.open(page, app, '/')
    await page.getByTitle('Storefront').waitFor()
    const yara = await colleague(run, practice)
    // Rolled before the steps because it limits Yara's deeds: changes that a page learns of on
    // return may happen only in a run where Mina does return.
    const comesBack = run.happens(0.5)

    for (let steps = 6 + run.below(14); steps > 0; steps -= 1) {
      // The weights add up to 26, so Yara works in 10 of 26 steps on average.
      const step = run.weighted({ work: 10, go: 5, line: 4, lose: 2, time: 2, moment: 3 })
      if (step === 'work') run.log(`Yara: ${await yara.work(!comesBack)}`)
      if (step === 'go') {
        const path = yara.anAddress()
        run.log(`Mina goes to ${path}`)
        await window.goTo(path)
      }
      if (step === 'line') {
        const line = run.oneOf(LINES)
        run.log(`Her line is ${line}`)
        await window.setLine(line)
      }
      if (step === 'lose') {
        const what = run.oneOf([/\/assets\//, /\/api\//])
        run.log(`The next request for ${what} gets lost`)
        window.loseNext(what)
      }
      if (step === 'time') {
        const seconds = run.oneOf([5, 20, 60])
        run.log(`${seconds} seconds pass`)
        await letTimePass([window], seconds)
      }
      if (step === 'moment') await page.waitForTimeout(run.below(500))
    }
    // A loss that no request has met yet would otherwise strike during the comparison.
    window.loseNext(null)
    await window.setLine('good')
    await rest(window)
    if (comesBack) {
      run.log('Mina comes back after ten minutes')
      await window.comeBackAfter(600)
    }

    // With the cookies and local storage of Mina's context the new window needs no sign-in of its
    // own.
    const memory = await page.context().storageState()
    const newWindow = await PlayedWindow.open(await app.newPage(memory), app, window.path())
    // The first look is at the address where the steps ended. For the second, the old window
    // follows a link while the new one loads the page from the start.
    for (let looks = 0; looks < 2; looks += 1) {
      if (looks > 0) {
        const path = yara.anAddress()
        await window.goTo(path)
        await newWindow.page.goto(path)
      }
      run.log(`She looks at ${window.path()}`)
      expect(await differenceOf(window, newWindow, run)).toBe('')
    }
  }),
)

it(
  'goes on, whatever the members of a frame are',
  playRuns([1, 2], async (run) => {
    await app.closePages()
    await app.reset()
    const page = await app.enter('mina@northwind.example')
    const faults: string[] = []
    // Listening begins before the talk is opened, so faults while it loads count too.
    page.on('pageerror', (error) => faults.push(String(error.stack)))
    page.on('console', (message) => {
      if (/subscriber error|TypeError|RangeError/.test(message.text())) faults.push(message.text())
    })
    const { world } = practice
    const kind = run.oneOf(['topic', 'agent'])
    const talks = [...world.conversations.values()].filter(
      (one) => one.company_id === NORTHWIND && one.kind === kind,
    )
    // The frames refer to the first message of the talk, so a talk without messages will not do.
    const talk = run.oneOf(talks.filter((one) => messagesOf(world, one).length > 0))
    await page.goto(pageOf(talk))
    await page.locator('[data-message-id]').last().waitFor()

    const frames = framesOf(talk, messagesOf(world, talk)[0]!.id)
    const tell = {
      company: (frame: Frame) => world.announce.toCompany(NORTHWIND, frame),
      user: (frame: Frame) => world.announce.toUser(NORTHWIND, MINA, frame),
      chat: (frame: Frame) => world.announce.toSession(talk.session_id, frame),
    }
    for (let count = 0; count < 600; count += 1) {
      const channel = run.oneOf(['company', 'user', 'chat'] as const)
      const frame = spoiled(run.oneOf(frames[channel]), run)
      // Cut short because a spoiled text can be 100,000 characters long.
      run.log(`${channel} ${JSON.stringify(frame).slice(0, 300)}`)
      tell[channel](frame)
      if (run.happens(0.1)) await page.waitForTimeout(run.below(50))
    }
    // One sound frame comes last: a page that still listens shows its title.
    tell.user({ type: 'topic_added', thread: { id: 'last', title: 'The last news' } })
    const end = page.getByText(/unexpected error|Something went wrong/)
    // Waiting for either outcome ends the wait early on a broken page, and the count below then
    // fails the run.
    await page.getByText('The last news').or(end).first().waitFor()
    expect(faults.map((fault) => fault.slice(0, 400))).toEqual([])
    expect(await end.count()).toBe(0)
  }),
)
