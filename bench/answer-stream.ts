import { setTimeout as wait } from 'node:timers/promises'
import { newId } from '@practice/workspace/world'
import { addTalk } from '../e2e/kit/agent-thread'
import { startWebApp } from '../e2e/kit/web-app'
import { longestTask, mainThreadMeter } from './main-thread'
import { medianRatioOf } from './ratio'
import { longAnswer } from './pages/long-answer'

const ROUNDS = 7
/** An answer of 50 kB in two seconds. */
const PIECES = 100
const PACE = 20

const SCROLL_AREA = '[data-chat-scroll]'

/** Searching the page as tests do would take the page longer than all that is measured here. */
const isLastText = (text: string) =>
  [...document.querySelectorAll('[data-message-id]')].at(-1)?.textContent.includes(text)

/** A thread of that length, all of it loaded, with its end on show. */
async function openConversation(length: number) {
  const app = await startWebApp()
  const { world } = app.practice
  const { thread, path } = addTalk(
    world,
    'A long one',
    length,
    (n) => `Message ${n}: some words about **what** was done, and \`why\`.`,
  )
  const page = await app.enter()
  await page.goto(path)
  const area = page.locator(SCROLL_AREA)
  await page.getByText(`Message ${length - 1}:`).waitFor()
  while (!(await page.getByText('Message 0:').isVisible())) {
    await area.evaluate((element) => element.scrollTo(0, 0))
    await wait(20)
  }
  await page
    .getByRole('button', { name: 'Scroll to bottom' })
    .click({ timeout: 1000 })
    .catch(() => {
      // A short conversation is at its end already.
    })
  await page.getByText(`Message ${length - 1}:`).waitFor()

  const timeOf = await mainThreadMeter(page)
  const tell = (type: string, data: object) => world.announce.toSession(thread.session_id, { type, data })
  let written = 0
  /** Writes an answer until all of it is in the picture; answers how to end it. */
  const write = async () => {
    const message_id = newId()
    const end = `This is the end of answer ${++written}.`
    const content = longAnswer(written) + end
    const length = Math.ceil(content.length / PIECES)
    tell('agent_start', { message_id })
    for (let place = 0; place < content.length; place += length) {
      tell('agent_message', { message_id, content: content.slice(place, place + length), delta: true })
      await wait(PACE)
    }
    await page.waitForFunction(isLastText, end, { polling: 100 })
    return async () => {
      tell('agent_end', { message_id, content })
      await page.getByTestId('agent-stream-status').waitFor({ state: 'detached' })
      await wait(300)
    }
  }
  return {
    stop: app.stop,
    write,
    longestTask: (work: () => Promise<unknown>) => longestTask(page, work),
    /** What the page works while an answer streams in and ends. */
    measure: () => timeOf(async () => (await write())()),
  }
}

/** What a streaming answer costs the page in a conversation of 5,000 messages, by what it costs in one of 20. */
export async function answerStreamRatio(): Promise<number> {
  const [long, short] = [await openConversation(5000), await openConversation(20)]
  try {
    await Promise.all([long.measure(), short.measure()])
    return await medianRatioOf(long.measure, short.measure, ROUNDS)
  } finally {
    await Promise.all([long.stop(), short.stop()])
  }
}

export async function longestAnswerTask(): Promise<number> {
  const long = await openConversation(5000)
  try {
    return await long.longestTask(async () => {
      for (let round = 0; round < 3; round++) await long.measure()
    })
  } finally {
    await long.stop()
  }
}

/** In milliseconds, as an answer ends that the reader has before them. */
export async function longestAnswerEndTask(): Promise<number> {
  const conversation = await openConversation(20)
  try {
    const longest: number[] = []
    for (let round = 0; round < ROUNDS; round++)
      longest.push(await conversation.longestTask(await conversation.write()))
    return Math.min(...longest)
  } finally {
    await conversation.stop()
  }
}
