import type { Emitter } from '../../emitter'
import type { PermissionRequest } from '../../guests'
import type { Session } from '../connection'
import type { GuestEvents } from './guest-events'
import type { GuestLoad } from './guest-load'
import type { GuestPermissions } from './guest-permissions'
import { GUEST_TOOLS, type GuestNews } from './guest-script'

/** The script world of one document that tells its news. */
interface World {
  id: string
  /** Calls one of the layer's tools there. */
  use: (call: string) => void
}

interface NewsContext {
  /** The global through which the page's own world tells its news. */
  binding: string
  permissions: GuestPermissions
}

/** Passes on what the layer's script tells of a page. */
export class GuestNewsReader {
  readonly #audibleWorlds = new Set<string>()
  /** By what was asked for. A site that is refused is refused again until its user does something there. */
  readonly #questions = new Map<string, Promise<boolean>>()

  constructor(
    private readonly page: Emitter<GuestEvents>,
    private readonly load: GuestLoad,
    private readonly context: NewsContext,
    private readonly pressEscape: () => void,
  ) {}

  isAudible = (): boolean => this.#audibleWorlds.size > 0

  /** Its documents have gone. */
  silence(): void {
    this.#audibleWorlds.clear()
  }

  forgetAnswers(): void {
    this.#questions.clear()
  }

  listen(session: Session): void {
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId: contextId }) => {
      if (name !== this.context.binding) return
      const [kind, value] = JSON.parse(payload) as [keyof GuestNews, never]
      const use = (call: string) =>
        session.tell('Runtime.evaluate', { expression: `${GUEST_TOOLS}.${call}`, contextId })
      this.#readers[kind](value, { id: `${session.id} ${contextId}`, use })
    })
  }

  readonly #readers: { [Kind in keyof GuestNews]: (news: GuestNews[Kind], world: World) => void } = {
    title: (title) => {
      this.load.title = title
      this.page.emit('page-title-updated', title)
    },
    icons: (icons) => this.page.emit('page-favicon-updated', icons),
    context: (context) => this.page.emit('context-menu', context),
    audible: (isAudible, { id }) => {
      const was = this.isAudible()
      if (isAudible) this.#audibleWorlds.add(id)
      else this.#audibleWorlds.delete(id)
      if (this.isAudible() !== was) this.page.emit('audio-state-changed')
    },
    screen: () => this.page.emit('refit'),
    beside: (url) => this.page.emit('link-beside', url),
    external: (url) => this.page.emit('external-link', url),
    cursor: (cursor) => this.page.emit('cursor', cursor),
    copied: (text) => this.page.emit('copied', text),
    select: (choice, { use }) => this.page.emit('select', choice, (index) => use(`choose(${index})`)),
    suggestions: (texts, { use }) =>
      this.page.emit('suggestions', texts, (index) => use(`takeSuggestion(${index})`)),
    picker: (picker, { use }) => {
      // The picker, which opened where nobody sees it, keeps the key for itself.
      this.pressEscape()
      this.page.emit('picker', picker, (event, value) =>
        use(`pick(${JSON.stringify(event)}, ${JSON.stringify(value)})`),
      )
    },
    ask: ({ id, ...request }, { use }) =>
      void this.#decide(request).then((isGranted) => use(`answer(${id}, ${isGranted})`)),
  }

  #decide(request: PermissionRequest): Promise<boolean> {
    const question = JSON.stringify(request)
    const asked = this.#questions.get(question)
    if (asked) return asked
    const decided = this.context.permissions.decide(request)
    this.#questions.set(question, decided)
    void decided.then((isGranted) => isGranted && this.#questions.delete(question))
    return decided
  }
}
