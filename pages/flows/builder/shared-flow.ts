/**
 * The way of an edited flow to the backend and back: one save at a time for each flow, and on top of what others have
 * made of it meanwhile.
 */
import { authState } from '@/core/accounts/auth-state'
import { userKeyOf } from '@/core/accounts/user-key'
import { presentPlace, sendFrom } from '@/core/api/request-place'
import { outdateFlow } from '@/core/data/shared-lists'
import { flowApi, type FlowRecord } from '@/core/endpoints/flows'
import { isRecord } from '@/core/json-record'
import { withLock } from '@/core/page-locks'
import { readStoredRecord, writeStored } from '@/core/page-storage'
import { createEditSaver, type EditSaver } from '@/core/saved-edit'
import { conversationDraftKey } from '@/core/stores/drafts'
import { isFlowGraphValid } from './check-graph'
import {
  decideOn,
  type EditedFlow,
  type FlowConflict,
  type FlowOrigin,
  joinFlows,
  originOf,
} from './join-flows'
import { openGraph } from './stored-graph'

const AUTOSAVE_MS = 1000
/** Of a failure that doesn't say why. */
export const UNSAVED = 'Could not save the flow'
/** How long what was read of a flow may be taken for what others have made of it. */
const FRESH_MS = 2000

export const editedFlow = ({ version }: FlowRecord): EditedFlow => ({
  displayName: version?.display_name ?? 'Untitled Flow',
  graph: openGraph(version?.trigger),
})

/** What the builder wants to know of a flow. */
interface FlowWatcher {
  /** Others have changed it. */
  joined: (flow: EditedFlow) => void
  /** There is something to save, a save has begun, or one has ended. */
  changed: () => void
  saved: () => void
  /** With a `FlowConflict` where the user has to decide. */
  failed: (thrown: unknown) => void
}

/** Where a closing page leaves what it couldn't send, for whoever opens the flow again. */
function leftKeyOf(flowId: string): string | null {
  const { dbUser, activeWorkspaceId } = authState.getState()
  return conversationDraftKey(userKeyOf(dbUser), activeWorkspaceId, `flow-edits:${flowId}`)
}

/** More than a browser lets outlast its page. */
const LARGE = 60_000

/** Windows of one browser save one after the other: between its reading and its writing, no other one writes. */
const takeTurn = (flowId: string): Promise<() => void> =>
  new Promise((resolve) => {
    void withLock(`orvel:flow ${flowId}`, () => new Promise<void>((end) => resolve(end)))
  })

export class SharedFlow {
  private readonly saver: EditSaver<EditedFlow>
  /** As the builder shows it, or has left it. */
  private current: EditedFlow | undefined
  private origin: FlowOrigin | undefined
  /** For the save that begins, once it has read: one of a closing page has not, and takes no turn. */
  private endTurn: (() => void) | undefined
  /** When the service has last told what it has. */
  private heardAt = 0
  private isReadingAhead = false
  /** Something of this page lies where a closing page leaves it. */
  private hasLeft = false
  /** Both have changed the same, and the user hasn't said yet what stays. */
  private isUndecided = false

  constructor(
    private readonly id: string,
    private readonly watcher: FlowWatcher,
  ) {
    this.saver = createEditSaver({
      check: () => this.readFirst(),
      save: () => this.save(),
      delay: AUTOSAVE_MS,
      unexplained: UNSAVED,
    })
    this.saver.subscribe(watcher.changed)
  }

  /** Begins anew with what the backend has: nothing that was left unsaved is sent any more. */
  begin(flow: EditedFlow): void {
    this.saver.discard()
    this.current = flow
    this.origin = originOf(flow)
    this.heardAt = Date.now()
  }

  edit(flow: EditedFlow): void {
    this.current = flow
    this.saver.edit(flow)
    void this.readAhead()
  }

  private isFresh = (): boolean => Date.now() - this.heardAt < FRESH_MS

  /** A closing page has no time to read: what it sends goes on top of what was read while somebody edited. */
  private async readAhead(): Promise<void> {
    if (this.isReadingAhead || this.isFresh()) return
    this.isReadingAhead = true
    const isLatest = this.reading()
    try {
      const flow = await flowApi.get(this.id)
      if (flow && isLatest()) this.takeIn(editedFlow(flow))
    } catch {
      // The save reads again, and tells why it can't.
    } finally {
      this.isReadingAhead = false
    }
  }

  flush = (): Promise<boolean> => this.saver.flush()

  isSaving = (): boolean => this.saver.getState().isSaving

  /** What could not be saved when the flow was left. */
  unsaved(): { flow: EditedFlow; failure: string | undefined } | undefined {
    const { draft, failure } = this.saver.getState()
    return draft && { flow: this.current ?? draft, failure }
  }

  /** For whoever opens the flow: in a window that shows it already, it would replace what stands there. */
  takeUpWhatWasLeft(): void {
    const key = leftKeyOf(this.id)
    if (key === null || this.saver.getState().draft) return
    const { current, origin } = readStoredRecord('localStorage', key)
    if (!isRecord(current) || !isRecord(origin)) return
    writeStored('localStorage', key, null)
    this.origin = { before: origin.known, sent: origin.known, ...origin } as unknown as FlowOrigin
    this.edit(current as unknown as EditedFlow)
  }

  /** To be asked before a reading, and answers whether that is still the latest word. */
  reading(): () => boolean {
    const base = this.origin?.base
    return () => base === this.origin?.base && !this.isSaving()
  }

  /** Shows what others have made of the flow, with what was edited here on top. */
  takeIn(latest: EditedFlow): void {
    try {
      this.join(latest)
    } catch (thrown) {
      this.watcher.failed(thrown)
    }
  }

  decide(conflict: FlowConflict, isMineKept: boolean): void {
    if (!this.current || !this.origin) return
    const { joined, origin } = decideOn(conflict, isMineKept, this.origin, this.current)
    this.origin = origin
    this.watcher.joined(joined)
    this.edit(joined)
    void this.flush()
  }

  private join(latest: EditedFlow): void {
    if (!this.current || !this.origin) return
    this.heardAt = Date.now()
    this.isUndecided = true
    const { joined, origin } = joinFlows(this.origin, this.current, latest)
    this.isUndecided = false
    this.origin = origin
    if (joined === this.current) return
    this.current = joined
    this.watcher.joined(joined)
  }

  private async readFirst(): Promise<void> {
    const place = presentPlace()
    const endTurn = await takeTurn(this.id)
    try {
      const flow = await sendFrom(place, () => flowApi.get(this.id))
      if (flow) this.join(editedFlow(flow))
      this.endTurn = endTurn
    } catch (thrown) {
      endTurn()
      this.watcher.failed(thrown)
      throw thrown
    }
  }

  /** The page closes, and what it sends now may not arrive. */
  private leave(key: string | null): void {
    const left = JSON.stringify({ current: this.current, origin: this.origin })
    const { isSaving, failure } = this.saver.getState()
    const mayArrive = this.isFresh() && !isSaving && failure === undefined && left.length <= LARGE
    this.hasLeft = key !== null && (this.isUndecided || !mayArrive)
    if (this.hasLeft) writeStored('localStorage', key!, left)
    // Nobody has decided that this may take the place of what others have written.
    if (this.isUndecided) throw new Error('It waits for a decision.')
  }

  private async save(): Promise<void> {
    const { endTurn, origin } = this
    this.endTurn = undefined
    const key = leftKeyOf(this.id)
    if (!endTurn) this.leave(key)
    const sent = this.current!
    const { displayName: display_name, graph: trigger } = sent
    try {
      await flowApi.update(this.id, { display_name, trigger, valid: isFlowGraphValid(trigger), notes: [] })
    } catch (thrown) {
      if (this.origin) this.origin = { ...this.origin, sent }
      this.watcher.failed(thrown)
      throw thrown
    } finally {
      endTurn?.()
    }
    this.origin = originOf(sent, origin?.before)
    this.heardAt = Date.now()
    if (this.hasLeft && key !== null) writeStored('localStorage', key, null)
    this.hasLeft = false
    this.watcher.saved()
    void outdateFlow(this.id)
  }
}
