/*
 * Plays an agent that takes a service's open questions one at a time and answers them in small
 * steps of played time. A generator holds the course of a turn, and goOn advances it: after most
 * steps it sets a timer for the next, but after a step that waits for approval it sets none, and
 * the service's decision calls it instead. A finished or stopped turn clears the state and soon
 * looks for the next question. Words, pauses and tool use come from the dice.
 */
import type { Dice } from './dice'
import type { Frame } from './played-line'
import type { PlayedService, Row } from './played-service'
import type { PlayedTime } from './played-time'

const WORDS = [
  'Sure',
  ', I',
  ' look',
  ' into',
  ' it',
  '.\n\n',
  'The',
  ' page',
  ' is',
  ' slow',
  ' `a`',
  '.',
  ' ',
]

/** Answers one message after the other, and asks before it does what it may not. */
export class PlayedAgent {
  /**
   * Null while idle. Its stop calls off the timer that is pending at that moment.
   */
  private turn: { question: Row; answer: Row; stop: () => void } | null = null

  constructor(
    private readonly service: PlayedService,
    private readonly time: PlayedTime,
    private readonly dice: Dice,
    private readonly log: (line: string) => void,
  ) {
    // The arrows look the methods up when called. This matters for goOn, which each turn replaces:
    // handed over directly, the service would keep the empty first one.
    service.onQuestion = () => this.begin()
    service.onDecision = () => this.goOn()
    service.onStop = (questionId) => this.stop(questionId)
  }

  get isIdle(): boolean {
    return this.turn === null
  }

  private goOn = () => {}
  /** Before a tool or behind it. */
  private lastWords = ''

  private begin(): void {
    const { dice, service, time } = this
    // A question that arrives during a turn is left alone here; end calls begin again and finds it
    // then.
    if (this.turn) return
    const question = service.rows.find(({ role, status }) => role === 'user' && status !== 'done')
    if (!question) return
    this.log(`agent: begins with "${question.content}"`)
    service.moveBehind(question)
    service.setStatus(question, 'processing')
    const answer = service.store({
      role: 'assistant',
      content: '[pending]',
      status: 'processing',
      in_reply_to: question.id,
    })
    const steps = this.turnFor(question, answer)
    // Reassigned with each timer, and stop reads the variable rather than a copy, so it reaches
    // the latest one.
    let cancel = () => {}
    this.goOn = () => {
      const { value: isWaiting, done } = steps.next()
      // One pause in twenty may last up to 30 seconds, the others stay under 800 ms.
      if (done) this.end()
      else if (!isWaiting) cancel = time.after(dice.below(dice.happens(0.05) ? 30_000 : 800), this.goOn)
    }
    this.turn = { question, answer, stop: () => cancel() }
    cancel = time.after(dice.below(500), this.goOn)
  }

  private end(): void {
    this.log(`agent: has done with "${this.turn?.question.content}"`)
    this.turn = null
    this.goOn = () => {}
    // If a new question starts a turn within these 20 ms, the later call finds it and returns.
    this.time.after(20, () => this.begin())
  }

  private stop(questionId: string): string | undefined {
    const { service, turn } = this
    if (turn?.question.id !== questionId) return undefined
    const { question, answer } = turn
    // Comes first because a pending timer holds this turn's goOn itself; clearing the field in end
    // would not keep it from running.
    turn.stop()
    const calls = service.toolCalls.filter(({ status }) => status === 'waiting_approval')
    for (const call of calls) service.changeCall(call, { status: 'denied', viewer_actions: [] })
    answer.content = this.lastWords.trim()
    service.tell({ type: 'agent_end', data: { message_id: answer.id, success: false, status: 'stopped' } })
    service.setStatus(question, 'done')
    service.setStatus(answer, 'stopped')
    this.end()
    return answer.id
  }

  /** Each step ends with whether the agent waits for somebody. */
  private *turnFor(question: Row, answer: Row): Generator<boolean> {
    const { service, dice, time } = this
    const { manners } = service
    let text = ''
    this.lastWords = ''
    // Reads text and status when asked, so a page that joins midway gets the words so far, and
    // null once the answer is no longer in process.
    service.streamSnapshot = () =>
      answer.status === 'processing' ? { message_id: answer.id, content: text } : null
    const tell = (type: string, data: Frame = {}) => {
      const reply = manners.namesQuestions ? { in_reply_to: question.id } : {}
      service.tell({ type, data: { message_id: answer.id, ...reply, ...data } })
    }
    tell('agent_start')
    yield false
    const words = 2 + dice.below(8)
    // In half of the turns a tool comes before one of the words; -1 matches no place.
    const toolAt = dice.happens(0.5) ? dice.below(words) : -1
    for (let place = 0; place < words; place++) {
      if (place === toolAt) {
        const isAsked = dice.happens(0.4)
        const input = isAsked ? { provider: 'mail', name: 'send' } : { path: 'a.ts' }
        const call = {
          tool_call_id: `call-${question.id}`,
          tool_name: isAsked ? 'run_tool' : 'read',
          tool_arguments: JSON.stringify(input),
        }
        const step = { name: call.tool_name, arguments: call.tool_arguments }
        answer.tool_calls = [{ id: call.tool_call_id, function: step }]
        tell('agent_tool_call', { ...call, tool_status: isAsked ? 'waiting_approval' : 'running' })
        if (isAsked) {
          // Stores the words so far, since the turn may rest here for as long as nobody decides.
          answer.content = text.trim() || '[pending]'
          service.ask(answer, call.tool_call_id)
          yield true
          service.setStatus(answer, 'processing')
        }
        yield false
        const record = service.toolCalls.find(({ tool_call_id: id }) => id === call.tool_call_id)
        if (record) service.changeCall(record, { status: 'succeeded', result_summary: '12 lines' })
        tell('agent_tool_call', { ...call, tool_status: 'completed', content: '12 lines' })
        // Words after a tool start afresh. lastWords keeps the earlier ones until the next word,
        // so a stop in between still stores them.
        text = ''
        yield false
      }
      const content = dice.oneOf(WORDS)
      text += content
      this.lastWords = text
      tell('agent_message', { content, delta: true })
      yield false
    }
    // The words drawn can be nothing but spaces, and trimming would leave an empty answer.
    if (!text.trim()) {
      text = 'Done.'
      tell('agent_message', { content: text, delta: true })
    }
    Object.assign(answer, { content: text.trim(), timestamp: time.now })
    // Set on the rows without telling, so that in half of the turns the end is known a step before
    // the statuses are announced.
    question.status = 'done'
    answer.status = 'done'
    tell('agent_end', manners.endsWithText ? { content: answer.content } : {})
    if (dice.happens(0.5)) yield false
    service.setStatus(question, 'done')
    service.setStatus(answer, 'done')
    if (manners.repeatsAnswers) service.announce(answer)
  }
}
