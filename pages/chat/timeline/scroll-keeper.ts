/**
 * Where a conversation's view stands: at its newest message, which it follows, or at what somebody reads, which stays
 * in place while things above and below it grow.
 */

import { deepEqual } from '@/core/deep-equal'
import { messageElement } from './wanted-messages'
import { prefersReducedMotion } from '@/ui/reduced-motion'

/** Nearer to the end than this counts as being there. */
const NEAR_END = 48
/** Below the top of the view: where the eye begins. */
const READING_LINE = 8
const GLIDE_MS = 400
/** The user has stopped scrolling when nothing has moved for this long. */
const REST_MS = 150

export interface ScrollInputs {
  /** Another one with each change of what the conversation shows. */
  scrollKey: string
  /** Another one with each message that the user sends here. */
  sentMessageKey?: string | undefined
  /** Something else moves the view. */
  suppressAutoScroll: boolean
}

interface Anchor {
  element: Element
  /** Below the top of the view. */
  top: number
}

/**
 * Told when the view has moved, in time to draw what it shows now; `isEvent` when the page does nothing else at the
 * moment, and it can be drawn at once.
 */
type MoveListener = (isEvent: boolean) => void

/** A message at the top of the view. */
export interface ReadingPlace {
  messageId: string
  /** Below the top of the view, in pixels. */
  top: number
}

export class ScrollKeeper {
  area: HTMLElement | null = null

  private readonly moveListeners = new Set<MoveListener>()
  private inputs: ScrollInputs | undefined
  private shouldFollow = true
  /** After a suppression the view stays until the conversation changes. */
  private frozenAtScrollKey: string | undefined
  /** The part of a message under the reading line, then the message, which may outlive its parts. */
  private anchors: Anchor[] = []
  private isAway = false
  private onAwayChange: (isAway: boolean) => void = () => {}
  /** The position that is known. One that differs is the user's doing, whose event may still be on its way. */
  private knownTop = 0
  /** While the page takes a change of what the view holds: what moves the view meanwhile is not the user. */
  private topBeforeChange: number | undefined
  /** Of the content, as the user has seen it: what was added since says nothing about where they want to be. */
  private knownHeight = 0
  /** Runs while the user scrolls. What follows the end waits for it, or nobody could ever leave. */
  private restTimer: ReturnType<typeof setTimeout> | undefined
  /** Runs while the view glides to the end. */
  private glideTimer: ReturnType<typeof setTimeout> | undefined

  /** `onAwayChange` is told when the view is no longer at the end, and when it is again. */
  attach(area: HTMLElement, onAwayChange: (isAway: boolean) => void): () => void {
    this.area = area
    this.onAwayChange = onAwayChange
    return () => {
      clearTimeout(this.restTimer)
      clearTimeout(this.glideTimer)
    }
  }

  listenForMoves(listener: MoveListener): () => void {
    this.moveListeners.add(listener)
    return () => void this.moveListeners.delete(listener)
  }

  get isSuppressed(): boolean {
    return this.inputs?.suppressAutoScroll ?? false
  }

  get isFollowing(): boolean {
    return this.shouldFollow && !this.isSuppressed && this.frozenAtScrollKey === undefined
  }

  /** The user scrolls, or the view glides to the end. */
  get isMoving(): boolean {
    return this.restTimer !== undefined || this.glideTimer !== undefined
  }

  /** Before a change of what the view holds. */
  readonly noteTop = (): void => {
    const { area } = this
    // Only an element with the focus can take the view along, and the page would have to be laid out for the answer.
    this.topBeforeChange = area?.contains(document.activeElement) ? area.scrollTop : undefined
  }

  /** For every change that the conversation's page tells. */
  update(next: ScrollInputs): void {
    const before = this.inputs
    this.inputs = next
    if (!deepEqual(before, next)) this.react(next, before)
    this.keepPlace()
    this.topBeforeChange = undefined
  }

  private react(next: ScrollInputs, before: ScrollInputs | undefined): void {
    if (next.suppressAutoScroll) {
      this.shouldFollow = false
      this.frozenAtScrollKey = undefined
      return
    }
    if (before?.suppressAutoScroll) {
      this.frozenAtScrollKey = next.scrollKey
      this.recordAnchors()
    } else if (this.frozenAtScrollKey !== next.scrollKey) this.frozenAtScrollKey = undefined

    const hasSent = next.sentMessageKey !== undefined && next.sentMessageKey !== before?.sentMessageKey
    // Whoever reads older messages stays there, whatever arrives.
    if (hasSent && before) this.follow()
    else if (this.frozenAtScrollKey === undefined && this.wasAtEnd) this.shouldFollow = true
  }

  /** Before what has just come. */
  private get wasAtEnd(): boolean {
    const { area, knownHeight } = this
    return !area || this.distanceTo(Math.min(knownHeight, area.scrollHeight)) < NEAR_END
  }

  private distanceTo(end: number): number {
    return end - this.area!.scrollTop - this.area!.clientHeight
  }

  private follow(): void {
    clearTimeout(this.restTimer)
    this.restTimer = undefined
    this.frozenAtScrollKey = undefined
    this.shouldFollow = true
    this.setAway(false)
  }

  /** After everything that may have moved what the view shows. */
  readonly keepPlace = (): void => {
    const { area } = this
    if (!area || this.glideTimer !== undefined) return
    this.notice(false)
    if (this.isSuppressed && this.restTimer !== undefined) return
    this.knownHeight = area.scrollHeight
    if (this.isFollowing) {
      if (this.restTimer !== undefined) return
      this.moveTo(area.scrollHeight)
      this.setAway(false)
      return
    }
    const anchor = this.anchors.find(({ element }) => element.isConnected)
    if (!anchor) {
      // Whoever waits for an older message sees the end meanwhile.
      if (this.isSuppressed) this.moveTo(area.scrollHeight)
      this.recordAnchors()
      return
    }
    const moved = this.topOf(anchor.element) - anchor.top
    if (Math.abs(moved) >= 1) this.moveTo(area.scrollTop + moved)
  }

  /** For the scroll events of the area. */
  readonly scrolled = (): void => this.notice(true)

  private notice(isEvent: boolean): void {
    const area = this.area!
    // An element that goes away with the focus makes the browser lay out a view in which the new ones are missing yet.
    if (this.topBeforeChange === this.knownTop) this.knownTop = area.scrollTop
    if (Math.abs(area.scrollTop - this.knownTop) < 1) return
    this.knownTop = area.scrollTop
    if (this.glideTimer !== undefined) {
      this.tellMove(isEvent)
      return
    }
    clearTimeout(this.restTimer)
    this.restTimer = setTimeout(() => {
      this.restTimer = undefined
      this.keepPlace()
    }, REST_MS)
    const isNearEnd = this.wasAtEnd
    this.shouldFollow = isNearEnd && !this.isSuppressed
    this.anchors = []
    // What the view shows now is drawn first: the place to keep is among it.
    this.tellMove(isEvent)
    this.recordAnchors()
    this.setAway(!isNearEnd)
  }

  /** Where somebody reads; null at the end, which whoever comes back wants to see again. */
  get place(): ReadingPlace | null {
    const { element, top } = this.anchors.at(-1) ?? {}
    const messageId = element?.getAttribute('data-message-id')
    return this.isFollowing || !messageId ? null : { messageId, top: top! }
  }

  /** Brings a reader back, until the conversation changes. */
  returnTo({ messageId, top }: ReadingPlace): void {
    if (!this.area || this.isSuppressed) return
    const element = messageElement(messageId)
    if (!element || !this.area.contains(element)) return
    this.shouldFollow = false
    this.frozenAtScrollKey = this.inputs?.scrollKey
    this.moveTo(this.area.scrollTop + this.topOf(element) - top)
    this.anchors = [{ element, top: this.topOf(element) }]
    this.setAway(true)
  }

  /** For a reader who wants the newest message. */
  glideToEnd(): void {
    const { area } = this
    this.follow()
    if (area && !prefersReducedMotion()) {
      area.scrollTo({ top: area.scrollHeight, behavior: 'smooth' })
      clearTimeout(this.glideTimer)
      this.glideTimer = setTimeout(() => {
        this.glideTimer = undefined
        // On a busy machine the view is still on its way then, which is not the user's doing.
        this.knownTop = area.scrollTop
        this.keepPlace()
      }, GLIDE_MS)
    }
    this.keepPlace()
  }

  private moveTo(top: number): void {
    const area = this.area!
    const before = area.scrollTop
    area.scrollTop = top
    this.knownTop = area.scrollTop
    if (this.knownTop !== before) this.tellMove(false)
  }

  private tellMove(isEvent: boolean): void {
    for (const listener of this.moveListeners) listener(isEvent)
  }

  private topOf(element: Element): number {
    return element.getBoundingClientRect().top - this.area!.getBoundingClientRect().top
  }

  private recordAnchors(): void {
    const area = this.area!
    const { top, left, width } = area.getBoundingClientRect()
    const under = document.elementFromPoint(left + width / 2, top + READING_LINE)
    const message =
      (area.contains(under) && under!.closest('[data-message-id]')) ||
      [...area.querySelectorAll('[data-message-id]')].find(
        (element) => element.getBoundingClientRect().bottom > top,
      )
    const isUnderLine = message?.contains(under)
    // One that begins below the line may lose the name above its text to an older one.
    const part = isUnderLine ? under!.closest('.markdown') && under : message?.querySelector('.markdown')
    this.anchors = [part, message]
      .filter((element) => element instanceof Element)
      .map((element) => ({ element, top: this.topOf(element) }))
  }

  private setAway(isAway: boolean): void {
    if (isAway === this.isAway) return
    this.isAway = isAway
    this.onAwayChange(isAway)
  }
}
