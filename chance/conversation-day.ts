/** A day of one conversation: its windows, its service, and the people and the agent in it. */
import type { Run } from './play-runs'
import { PlayedAgent } from './played-agent'
import { PlayedBrowser } from './played-browser'
import { type Delivery, PlayedLine } from './played-line'
import { PlayedScreen } from './played-screen'
import { COLLEAGUE, mannersOf, ME, PlayedService } from './played-service'
import { PlayedTime } from './played-time'

const HOUR = 3_600_000
const MOST_MESSAGES = 12
/** Windows hear of each other a little later than of the service. */
const A_BLINK = 50

/** What no correction changes. */
const beginningOf = (text: string): string => /^[^.]*\./.exec(text)?.[0] ?? text

export class ConversationDay {
  readonly time = new PlayedTime()
  private readonly start = this.time.now
  readonly service: PlayedService
  readonly agent: PlayedAgent
  readonly screens: PlayedScreen[] = []
  /** What people have written, by the beginning that no correction changes. */
  readonly written: string[] = []
  /** What its user has written once, and a window has shown twice, for longer than a blink. */
  readonly shownTwice: string[] = []
  private texts = 0
  /** What waits for its files, and dies with its window. */
  private readonly uploading = new Set<{ text: string; screen: PlayedScreen }>()
  private readonly browser: PlayedBrowser
  /** What becomes of frames that are told, on lines that live. */
  private readonly delivery: Delivery
  private readonly requests: { longest: number; failing: number }

  constructor(private readonly run: Run) {
    const manners = mannersOf(run)
    this.delivery = run.happens(0.5)
      ? { lost: 0, late: 0, twice: 0 }
      : { lost: run.oneOf([0, 0.05]), late: run.oneOf([0, 0.1]), twice: run.oneOf([0, 0.1]) }
    this.requests = { longest: run.oneOf([50, 600, 5000]), failing: run.oneOf([0, 0, 0.1]) }
    this.log(JSON.stringify({ ...manners, ...this.delivery, ...this.requests }))
    this.service = new PlayedService(this.time, run, manners, this.log)
    this.agent = new PlayedAgent(this.service, this.time, run, this.log)
    this.service.refusing = run.oneOf([0, 0, 0.1])
    // Without the service's times, only the user's clock tells when something was.
    const clockError = manners.tellsTimes && run.happens(0.2) ? (run.below(4) - 2) * HOUR : 0
    this.browser = new PlayedBrowser(this.time, run.seed, this.log, clockError)
  }

  private readonly log = (line: string): void =>
    this.run.log(`${((this.time.now - this.start) / 1000).toFixed(1)} ${line}`)

  private async openWindow(browser: PlayedBrowser): Promise<PlayedScreen> {
    const { run, service, time, delivery } = this
    const window = await browser.open()
    const line = new PlayedLine(time, run, service, window, delivery)
    const screen = new PlayedScreen(window, line, service, (work) => this.answer(screen, work))
    screen.onShown = () => window.after(A_BLINK, () => this.lookAt(screen))
    line.connect()
    return screen
  }

  private lookAt({ messages, window }: PlayedScreen): void {
    const own = messages.filter((row) => row.senderUserId === ME.id).map(({ message }) => message)
    for (const text of new Set(own)) {
      const isText = (other: string) => other === text
      // Of equal ones nobody can tell at once which has arrived.
      if (this.written.filter(isText).length !== 1 || own.filter(isText).length === 1) continue
      this.log(`${window.name}: shows "${text}" twice`)
      this.shownTwice.push(text)
    }
  }

  /** A request may fail before the work or after it. */
  private answer<Answer>({ line, window }: PlayedScreen, work: () => Answer): Promise<Answer> {
    const { run, time, requests } = this
    const fate = run.happens(requests.failing) ? run.oneOf(['unheard', 'unanswered']) : 'done'
    const isHeard = line.isUp && fate !== 'unheard'
    const way = () => 1 + run.below(requests.longest)
    return new Promise((resolve, reject) => {
      const lost = new window.page.NetworkError({ path: '', cause: null })
      const fail = (error: unknown = lost) => window.after(1, () => reject(error))
      time.after(way(), () => {
        if (!isHeard) return void fail()
        try {
          const result = work()
          window.after(way(), () => (fate === 'done' ? resolve(result) : fail()))
        } catch (error) {
          fail(error)
        }
        return undefined
      })
    })
  }

  private async openScreen(): Promise<void> {
    const screen = await this.openWindow(this.browser)
    this.screens.push(screen)
    this.log(`${screen.window.name} opens`)
    if (this.run.happens(0.8)) screen.open()
    screen.window.after(1000, () => screen.sendWritten())
  }

  /** People do write the same words twice, from whatever window, and what a colleague has just written. */
  private newText(): string {
    const { run, written } = this
    // Nobody could tell which of them was refused.
    const mayBeAgain = written.length > 0 && this.service.refusing === 0
    const isAgain = mayBeAgain && run.happens(0.2)
    const text = isAgain ? written.at(-1)! : `Message ${(this.texts += 1)}.`
    written.push(text)
    return text
  }

  /** It never went out, and is in the composer again. */
  private takeBack(text: string): void {
    this.log(`"${text}" is back in the composer`)
    this.written.splice(this.written.lastIndexOf(text), 1)
  }

  private readonly actions = {
    type: (screen: PlayedScreen) => {
      if (!screen.canSend || this.written.length >= MOST_MESSAGES) return
      const text = this.newText()
      const hasFile = this.run.happens(0.1)
      this.log(`${screen.window.name}: types "${text}"${hasFile ? ' with a file' : ''}`)
      const upload = { text, screen }
      if (hasFile) this.uploading.add(upload)
      void screen.send(text, hasFile ? [new File(['…'], 'notes.txt')] : []).then((isSent) => {
        this.uploading.delete(upload)
        if (!isSent) this.takeBack(text)
      })
    },
    colleague: () => {
      if (this.written.length < MOST_MESSAGES) this.service.write(this.newText(), COLLEAGUE)
    },
    correct: (screen: PlayedScreen) => {
      const own = screen.messages.filter((row) => row.isUser && row.senderUserId === ME.id)
      const row = own.length > 0 ? this.run.oneOf(own) : undefined
      if (!row?.message || row.id.startsWith('user-local')) return
      const text = `${/^[^.]*\./.exec(row.message)![0]} Corrected ${this.run.below(100)}`
      this.log(`${screen.window.name}: makes "${text}" of ${row.id.slice(0, 4)}`)
      if (row.status === 'queued') void screen.rewriteQueued(row, text)
      else void screen.engine!.operations.editMessage(row.id, text)
    },
    takeBack: (screen: PlayedScreen) => {
      const row = screen.messages.find(({ status, isUser }) => isUser && status === 'queued')
      if (!row || row.id.startsWith('user-local')) return
      this.log(`${screen.window.name}: takes ${row.id.slice(0, 4)} back`)
      void screen.engine!.operations.deleteQueued(row.id)
    },
    react: (screen: PlayedScreen) => {
      const row = screen.messages.findLast(({ id }) => !id.includes('local'))
      if (row) void screen.engine!.operations.toggleReaction(row.id, '👍')
    },
    stop: (screen: PlayedScreen) => {
      if (!screen.engine?.getSnapshot().canStopAgentRun) return
      this.log(`${screen.window.name}: stops the agent`)
      void screen.engine.operations.stopAgentRun()
    },
    allow: (screen: PlayedScreen) => void screen.allow(),
    sendAgain: (screen: PlayedScreen) => screen.sendAgain(),
    lose: (screen: PlayedScreen) => {
      this.log(`${screen.window.name}: line breaks`)
      screen.line.lose()
    },
    fallSilent: (screen: PlayedScreen) => {
      this.log(`${screen.window.name}: line falls silent`)
      screen.line.fallSilent()
    },
    outage: () => {
      if (this.service.isFull) return
      this.log('service: stores nothing')
      this.service.isFull = true
      this.time.after(this.run.below(90_000), () => {
        this.log('service: stores again')
        this.service.isFull = false
      })
    },
    open: () => (this.screens.length < 2 ? this.openScreen() : undefined),
    kill: (screen: PlayedScreen) => {
      this.log(`${screen.window.name}: is killed`)
      screen.kill()
      for (const upload of this.uploading) if (upload.screen === screen) this.takeBack(upload.text)
      this.screens.splice(this.screens.indexOf(screen), 1)
    },
    turn: (screen: PlayedScreen) => {
      const isFar = this.run.below(3) === 2
      const place = isFar ? 'at another workspace' : 'elsewhere'
      this.log(`${screen.window.name}: ${screen.engine ? `looks ${place}` : 'comes back'}`)
      if (screen.engine) screen.leave(isFar)
      else screen.open()
    },
  }

  async pass(): Promise<void> {
    const { run, service, time } = this
    if (run.happens(0.3)) service.write(this.newText(), COLLEAGUE)
    await this.openScreen()
    for (let moment = 0; moment < 60; moment++) {
      const screen = this.screens.length > 0 ? run.oneOf(this.screens) : null
      const action = run.weighted({
        type: 10,
        colleague: 2,
        correct: 2,
        takeBack: 0.5,
        react: 1,
        stop: 0.5,
        allow: 3,
        sendAgain: 0.5,
        lose: 2,
        fallSilent: 1,
        outage: 0.5,
        open: 2,
        kill: 1,
        turn: 1.5,
      })
      if (screen || action === 'open') await this.actions[action](screen!)
      await time.pass(run.below(run.happens(0.1) ? 60_000 : 3000))
    }
  }

  /** Lines, service and people do what they should until nothing is left to do. */
  async end(): Promise<void> {
    const { screens, time } = this
    this.log('all is well from now on')
    Object.assign(this.delivery, { lost: 0, late: 0, twice: 0 })
    this.requests.failing = 0
    this.service.refusing = 0
    if (screens.length === 0) await this.openScreen()
    await time.pass(120_000)
    for (const { line } of screens) line.lose(1)
    // What was written goes out from there, though other windows show something else.
    if (!screens[0]!.engine) screens[0]!.open()
    await time.pass(60_000)
    // Some minutes longer than the agent needs, who may wait for a person.
    for (let minute = 0, quiet = 0; minute < 60 && quiet < 5; minute++) {
      screens[0]!.sendAgain()
      void screens[0]!.allow()
      await time.pass(60_000)
      quiet = this.agent.isIdle ? quiet + 1 : 0
    }
  }

  async comeBackEverywhere(): Promise<void> {
    for (const screen of this.screens) if (!screen.engine) screen.open()
    await this.time.pass(60_000)
  }

  /** Somebody else's, who has never been here. */
  async openNewScreen(): Promise<PlayedScreen> {
    const screen = await this.openWindow(new PlayedBrowser(this.time, this.run.seed + 1000, this.log))
    screen.open()
    await this.time.pass(30_000)
    return screen
  }

  /** The same of what the service holds, or was asked to delete. */
  get stored(): string[] {
    const { rows, deleted } = this.service
    return [...rows, ...deleted]
      .filter(({ role }) => role === 'user')
      .map(({ content }) => beginningOf(content))
  }

  close(): void {
    for (const screen of this.screens) screen.kill()
  }
}
