import { setTimeout as wait } from 'node:timers/promises'
import { addProject } from '@practice/workspace/people/companies'
import { addConversation } from '@practice/workspace/talks/conversations'
import { stableId, type World } from '@practice/workspace/world'
import { signIn } from '../e2e/kit/sign-in'
import { startWebApp } from '../e2e/kit/web-app'
import { longestTask, mainThreadMeter } from './main-thread'
import { medianRatioOf } from './ratio'

const ROUNDS = 9
const EVENTS = 40
const THREADS_OF_PROJECT = 25

const NORTHWIND = stableId('workspace northwind')
const YARA = stableId('user yara')

/** Answers the ids of the new channels and threads. */
function fill(world: World, projects: number, channels: number): string[] {
  const given = { company_id: NORTHWIND, created_by: YARA }
  const ids: string[] = []
  for (let n = 0; n < channels; n++)
    ids.push(addConversation(world, { ...given, kind: 'topic', title: `c${n}`, user_ids: [YARA] }).id)
  for (let n = 0; n < projects; n++) {
    const { id: project_id } = addProject(world, { ...given, name: `Project ${n}` })
    for (let m = 0; m < THREADS_OF_PROJECT; m++)
      ids.push(addConversation(world, { ...given, kind: 'agent', title: `Thread ${m}`, project_id }).id)
  }
  return ids
}

/** The application in a workspace of that size, with all projects and channels on show. */
async function openWorkspace(projects: number, channels: number) {
  const app = await startWebApp()
  const { world, sampleAccounts } = app.practice
  const threadKeys = fill(world, projects, channels)

  const page = await app.newPage()
  await page.goto('/login')
  await signIn(page, sampleAccounts[0]!)
  await page.getByRole('button', { name: 'Northwind' }).click()
  for (const section of ['Projects', 'Channels'])
    await page.getByRole('region', { name: section }).getByRole('button', { name: 'Show more' }).click()
  const workOf = await mainThreadMeter(page)
  let told = 0
  const tell = () => {
    // Steps through all parts of the lists.
    const thread_key = threadKeys[(told * 37) % threadKeys.length]
    const message = { message_id: `message ${told++}`, last_message_at: new Date().toISOString() }
    world.announce.toCompany(NORTHWIND, { type: 'thread_activity', thread_key, ...message })
  }
  return {
    stop: app.stop,
    page,
    tell,
    workOf,
    /** The work that a number of messages makes, each in another thread or channel. */
    measure: () =>
      workOf(async () => {
        for (let n = 0; n < EVENTS; n++) {
          tell()
          await wait(10)
        }
        await wait(100)
      }),
  }
}

/** What a message somewhere costs a page that lists a large workspace, by one with a tenth of the lists. */
export async function shellFrameRatio(): Promise<number> {
  const [large, small] = [await openWorkspace(200, 500), await openWorkspace(20, 50)]
  try {
    return await medianRatioOf(large.measure, small.measure, ROUNDS)
  } finally {
    await Promise.all([large.stop(), small.stop()])
  }
}

const BURST = 1000
const BURSTS = 3

/** Tells of very many messages at once, and waits until the page has drawn them. */
async function burst({ tell, workOf }: Awaited<ReturnType<typeof openWorkspace>>): Promise<void> {
  for (let n = 0; n < BURST; n++) tell()
  while ((await workOf(() => wait(400))) > 30);
}

/** The page's longest task in any of several bursts; the first one finds it as it has just been opened. */
export async function longestBurstTask(): Promise<number> {
  const workspace = await openWorkspace(40, 100)
  try {
    const longest: number[] = []
    for (let n = 0; n < BURSTS; n++) longest.push(await longestTask(workspace.page, () => burst(workspace)))
    return Math.max(...longest)
  } finally {
    await workspace.stop()
  }
}
