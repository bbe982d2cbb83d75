/*
 * Runs one conversation in one window against the played service, without a network. The
 * constructor puts functions of its own in place of the page's request functions, and these reach
 * the service through `answer`. `open` then builds the page's real chat engine on top of them, and
 * `leave` ends it and sets it to null. The getters and `sendAgain` cope without an engine, while
 * `rewriteQueued` and `allow` need `open` first. `shown` reduces the engine's snapshot to plain
 * rows that can be compared.
 */
import type { PlayedWindow } from './played-browser'
import type { PlayedLine } from './played-line'
import { ME, type PlayedService, SESSION, THREAD } from './played-service'

/**
 * Derived from the page that the window has loaded, so the types follow the engine's own class and
 * snapshot.
 */
type Engine = InstanceType<PlayedWindow['page']['ChatEngine']>
type Message = ReturnType<Engine['getSnapshot']>['messages'][number]

/** A window of the application, with the conversation in it or another page. */
export class PlayedScreen {
  engine: Engine | null = null
  /** Whenever the conversation shows something else. */
  onShown: () => void = () => {}

  constructor(
    readonly window: PlayedWindow,
    readonly line: PlayedLine,
    private readonly service: PlayedService,
    answer: <Answer>(work: () => Answer) => Promise<Answer>,
  ) {
    const { authState, chatFilesApi, messagesApi } = window.page
    const user = { ...ME, zitadel_user_id: ME.id, email: 'yara@studio.example' }
    // The workspace must be the `W` under which the line attaches its socket and which the cache
    // key below contains.
    authState.setState({ dbUser: user, activeWorkspaceId: 'W' })
    let files = 0
    const requests: Record<string, (...given: never[]) => unknown> = {
      listByThread: (_thread: string, page: object) => service.read(page),
      listTopic: (_topic: string, page: object) => service.read(page),
      // A copy, because the service changes its calls in place and the page would otherwise see
      // later changes without having asked.
      listThreadToolCalls: () => structuredClone(service.toolCalls),
      edit: (id: string, content: string) => service.edit(id, content),
      updateQueued: (id: string, content: string, media: string[]) =>
        service.updateQueued(id, content, media),
      deleteQueued: (id: string) => service.deleteQueued(id),
      stopRun: (id: string) => service.stopRun(id),
      approveToolCall: (id: string) => service.approve(id),
      getThreadMessageAgentRun: () => ({ steps: [] }),
    }
    // The work runs inside `answer`, which thus has a say in when a request takes effect and how
    // it ends. A refusal that the service throws arises there too.
    for (const [name, work] of Object.entries(requests))
      Object.assign(messagesApi, { [name]: (...given: never[]) => answer(() => work(...given)) })
    // The counter lives as long as the screen: two files get `file-1` and `file-2`, and the next
    // upload starts at `file-3`.
    chatFilesApi.uploadChatFiles = (given) => answer(() => ({ keys: given.map(() => `file-${++files}`) }))
  }

  open(): void {
    const { ChatEngine, loadThreadHistory } = this.window.page
    const isTopic = !this.service.manners.hasAgent
    this.engine = new ChatEngine({
      sessionId: SESSION,
      workerId: isTopic ? 'thread' : 'main',
      workerName: 'Orvel',
      currentUserId: ME.id,
      currentUserName: ME.name,
      requireSessionReadyToSend: isTopic,
      history: {
        enabled: true,
        loadKey: THREAD,
        cacheKey: `me:W:${THREAD}`,
        fetch: (page) => loadThreadHistory({ threadId: THREAD, isTopic, page }),
        resolveUserId: (id) => id,
      },
      resolveThreadId: () => THREAD,
      resolveRunThreadId: () => THREAD,
    })
    // Subscribed before the start, so that nothing shown while starting is missed. `onShown` is
    // looked up at each call and may be replaced later.
    this.engine.subscribe(() => this.onShown())
    this.engine.start()
  }

  /**
   * Without an engine, `messages` and the rows of `shown` are empty until `open` builds a new one.
   * A far departure also raises `dataEpoch` by one.
   */
  leave(isFar: boolean): void {
    this.engine?.end()
    this.engine = null
    if (isFar) this.window.page.authState.setState(({ dataEpoch }) => ({ dataEpoch: dataEpoch + 1 }))
  }

  /** What the application does for unsent messages as it starts. */
  sendWritten(): void {
    const isTopic = !this.service.manners.hasAgent
    this.window.page.sendWritten({ id: THREAD, project_id: null, session_id: SESSION, isTopic })
  }

  /**
   * The line ends first, so the service forgets the connection. Unlike `leave`, this gives the
   * engine no chance to end in an orderly way.
   */
  kill(): void {
    this.line.end()
    this.window.kill()
  }

  /** Elsewhere than with an agent, the composer waits for the connection. */
  get canSend(): boolean {
    // No engine means no sending. With an agent an engine is enough, even while the line is down;
    // otherwise connection and session must both be ready.
    const state = this.engine?.getSnapshot()
    return Boolean(state && (this.service.manners.hasAgent || (state.isConnected && state.isSessionReady)))
  }

  send(text: string, files: File[] = []): Promise<boolean> {
    const { hasAgent } = this.service.manners
    return this.window.page.sendConversationMessage(this.conversation, {
      text,
      files,
      invokesAgent: hasAgent,
      runThreadId: THREAD,
    })
  }

  private get conversation() {
    // The cast lets this partial object stand for whatever conversation type the page's functions
    // ask for.
    return { engine: this.engine, projectId: null, hiddenPrefix: '', workerId: 'main' } as never
  }

  /** Gives a message that waits for the agent other words, and one more file. */
  rewriteQueued(row: Message, text: string): Promise<boolean> {
    // The engine has to know which row is being edited before the update is handed over.
    this.engine!.operations.startEditingQueued(row)
    return this.window.page.updateQueuedMessage(this.conversation, {
      text,
      files: [new File(['…'], 'more.txt')],
      mayReplace: () => Promise.resolve(true),
      onUpdate: () => {},
      onRefusal: () => {},
    })
  }

  sendAgain(): void {
    // Without an engine the list is empty, so the assertion inside the loop is not reached.
    for (const row of this.messages) if (row.isUnsent) this.engine!.operations.sendAgain(row.id)
  }

  async allow(): Promise<void> {
    const engine = this.engine!
    const details = this.messages.flatMap(({ toolDetails = [] }) => toolDetails)
    // Takes the first call that still waits, in the order of the messages; if none waits, nothing
    // is sent.
    const policy = details.find((detail) => detail.policy?.status === 'waiting_approval')?.policy
    if (!policy) return
    const { messagesApi, reopenToolCall, submitDecision } = this.window.page
    const callbacks = {
      onToolCallUpdated: engine.operations.applyToolCallSnapshot,
      onDecisionSubmitted: () => engine.operations.startProcessing(),
    }
    const send = () => messagesApi.approveToolCall(policy.tool_call_id)
    // A truthy result from `submitDecision` means that the call is opened again for another
    // decision, through the same callbacks.
    if (await submitDecision(policy, send, 70_000, callbacks)) reopenToolCall(policy, callbacks)
  }

  get messages(): readonly Message[] {
    return this.engine?.getSnapshot().messages ?? []
  }

  /** What a person sees. */
  get shown() {
    const { isListedMessage, orderTimelineMessages } = this.window.page
    // The defaults make a window without the conversation read as idle, with no rows. Reactions
    // become text such as `👍2`, and an empty list becomes undefined, so that it equals having
    // none.
    const { messages = [], isProcessing = false, isStreaming = false } = this.engine?.getSnapshot() ?? {}
    return {
      isAtWork: isProcessing || isStreaming,
      rows: orderTimelineMessages(messages.filter((row) => !row.isError && isListedMessage(row))).map(
        (row) => ({
          id: row.id,
          text: row.message.trim(),
          by: row.isUser ? row.senderUserId : 'agent',
          status: row.status,
          isStreaming: Boolean(row.isStreaming),
          answers: row.in_reply_to,
          media: row.media?.join(),
          reactions: row.reactions?.map(({ emoji, count }) => `${emoji}${count}`).join() || undefined,
        }),
      ),
    }
  }
}
