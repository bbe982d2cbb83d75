import { ArrowDown } from 'lucide-react'
import { Component, createContext, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { ByteBoundedLruCache } from '@/core/stores/byte-bounded-lru'
import { useLatest } from '@/core/use-latest'
import { cn } from '@/ui/cn'
import { Spinner } from '@/ui/spinner'
import { Tooltip } from '@/ui/tooltip'
import { type ReadingPlace, type ScrollInputs, ScrollKeeper } from './scroll-keeper'
import { CHAT_SCROLL_ATTRIBUTE } from './use-message-deep-link'

/** Older messages are loaded when the reader comes this near to them. */
const LOAD_AHEAD = 800

/** For a list of messages inside: it says when its rows have moved, and hears when the view has. */
export const ScrollKeeperContext = createContext<ScrollKeeper | null>(null)

/** Of the conversations that were left while somebody was reading in them. */
const readingPlaces = new ByteBoundedLruCache<string, ReadingPlace>({ maxEntries: 100 })

interface ChatScrollContainerProps extends Partial<ScrollInputs> {
  scrollKey: string
  /** Names the conversation: whoever comes back to it finds the place where they were reading. */
  placeKey?: string | undefined
  hasOlder?: boolean
  isLoadingOlder?: boolean
  /** They are loaded again when the reader asks for it. */
  hasOlderFailed?: boolean
  onLoadOlder?: (() => unknown) | undefined
  className?: string
  children: ReactNode
}

const aboveDock = 'var(--chat-composer-dock-height, 0px)'

const TABBABLE =
  ':is(a[href], button:not(:disabled), input:not(:disabled), [tabindex="0"]):not([tabindex="-1"])'

/** From the conversation as a whole, Tab leads to what the reader sees, not to the oldest message. */
function enterView(area: HTMLElement, event: KeyboardEvent): void {
  if (event.key !== 'Tab' || event.shiftKey || event.target !== area) return
  const { top, bottom } = area.getBoundingClientRect()
  const first = [...area.querySelectorAll<HTMLElement>(TABBABLE)].find((element) => {
    const box = element.getBoundingClientRect()
    return box.height > 0 && box.top >= top && box.bottom <= bottom
  })
  if (!first) return
  event.preventDefault()
  first.focus({ preventScroll: true })
}

/** Whoever writes can read on by the page keys, as long as the text that they write needs no scrolling itself. */
function turnPage(area: HTMLElement, event: KeyboardEvent): void {
  const field = event.target as Element
  const isPageKey = event.key === 'PageUp' || event.key === 'PageDown'
  if (!isPageKey || event.defaultPrevented || event.shiftKey || event.ctrlKey || event.altKey) return
  if (area.contains(field) || field.scrollHeight > field.clientHeight + 1) return
  event.preventDefault()
  const { scrollPaddingBottom } = getComputedStyle(area)
  const page = (area.clientHeight - (Number.parseFloat(scrollPaddingBottom) || 0)) * 0.875
  // At once: a glide would be overtaken by an answer that grows.
  area.scrollBy({ top: event.key === 'PageUp' ? -page : page, behavior: 'instant' })
}

/** To the newest message, however high the rows on the way turn out to be. */
function goToEnd(keeper: ScrollKeeper, event: KeyboardEvent): void {
  const { key, target, currentTarget, shiftKey, altKey, metaKey } = event
  if (key !== 'End' || target !== currentTarget || shiftKey || altKey || metaKey) return
  event.preventDefault()
  keeper.glideToEnd()
}

/** A frame shows whoever comes by the Tab key where they are. Whoever has clicked in the text reads on without one. */
function frameForTab(area: HTMLElement, listening: AbortController): void {
  // The key is let go where it has led.
  const arrive = ({ key, target }: KeyboardEvent) => {
    if (key === 'Tab' && target === area) area.setAttribute('data-tabbed', '')
  }
  area.addEventListener('keyup', arrive, listening)
  area.addEventListener('blur', () => area.removeAttribute('data-tabbed'), listening)
}

function listenForKeys(area: HTMLElement, keeper: ScrollKeeper): () => void {
  const listening = new AbortController()
  const page = area.closest<HTMLElement>('[data-chat-composer-root]')
  page?.addEventListener('keydown', (event) => turnPage(area, event), listening)
  area.addEventListener('keydown', (event) => enterView(area, event), listening)
  area.addEventListener('keydown', (event) => goToEnd(keeper, event), listening)
  frameForTab(area, listening)
  return () => listening.abort()
}

/** Tells that its content is about to change on the page, which no hook does. */
class BeforeChange extends Component<{ tell: () => void; children: ReactNode }> {
  override getSnapshotBeforeUpdate(): null {
    this.props.tell()
    return null
  }

  override componentDidUpdate(): void {} // React wants it beside the other

  override render(): ReactNode {
    return this.props.children
  }
}

/** The part of a conversation's page that scrolls. It takes the height that is left. */
export function ChatScrollContainer({
  scrollKey,
  placeKey,
  suppressAutoScroll = false,
  sentMessageKey,
  hasOlder = false,
  isLoadingOlder = false,
  hasOlderFailed = false,
  onLoadOlder,
  className,
  children,
}: ChatScrollContainerProps) {
  const [keeper] = useState(() => new ScrollKeeper())
  const [isAway, setIsAway] = useState(false)
  const area = useRef<HTMLElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const strip = useRef<HTMLDivElement>(null)

  useLayoutEffect(() => {
    const detach = keeper.attach(area.current!, setIsAway)
    // Told after the layout and before the picture, so nothing is seen to jump.
    const observer = new ResizeObserver(keeper.keepPlace)
    observer.observe(area.current!)
    // With its padding: the composer grows with what is written.
    observer.observe(content.current!, { box: 'border-box' })
    return () => {
      observer.disconnect()
      detach()
    }
  }, [keeper])
  useLayoutEffect(() => keeper.update({ scrollKey, suppressAutoScroll, sentMessageKey }))

  useLayoutEffect(() => {
    if (!placeKey) return undefined
    const place = readingPlaces.get(placeKey)
    // After this commit, whose rows may not be all, and before the picture.
    if (place) queueMicrotask(() => keeper.returnTo(place))
    return () => {
      if (keeper.place) readingPlaces.set(placeKey, keeper.place)
      else readingPlaces.delete(placeKey)
    }
  }, [keeper, placeKey])

  useEffect(() => listenForKeys(area.current!, keeper), [keeper])

  const load = useLatest(onLoadOlder)
  useEffect(() => {
    if (!hasOlder || isLoadingOlder || hasOlderFailed || suppressAutoScroll) return undefined
    const view = area.current!
    // It tells where the strip is when it begins, too: after each load, and when the reader leaves the end.
    const observer = new IntersectionObserver(
      (entries) => {
        const isOpenedAtEnd = !isAway && keeper.isFollowing && view.scrollHeight > view.clientHeight
        // Several moves may be told at once, the latest last.
        if (entries.at(-1)?.isIntersecting && !isOpenedAtEnd) load()?.()
      },
      { root: view, rootMargin: `${LOAD_AHEAD}px 0px 0px 0px` },
    )
    observer.observe(strip.current!)
    return () => observer.disconnect()
  }, [keeper, load, hasOlder, isLoadingOlder, hasOlderFailed, suppressAutoScroll, isAway])

  return (
    <div className={cn('relative flex min-h-0 flex-1 flex-col', className)}>
      <section
        ref={area}
        {...{ [CHAT_SCROLL_ATTRIBUTE]: '' }}
        onScroll={keeper.scrolled}
        // What is under the composer can't be read: pages are that much shorter.
        style={{ scrollPaddingBottom: aboveDock }}
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- for the keys that scroll
        tabIndex={0}
        aria-label="Conversation"
        className="min-h-0 flex-1 overflow-x-hidden overflow-y-auto [overflow-anchor:none] not-data-tabbed:outline-none -outline-offset-2"
      >
        <div
          ref={content}
          className="flex min-h-full flex-col"
          style={{ paddingBottom: `calc(${aboveDock} + 1rem)` }}
        >
          {hasOlder && (
            <div ref={strip} className="flex h-8 shrink-0 items-center justify-center">
              {isLoadingOlder && (
                <Spinner label="Loading earlier messages" className="text-muted-foreground" />
              )}
              {hasOlderFailed && (
                <p role="alert" className="text-sm text-muted-foreground">
                  Earlier messages couldn't be loaded.{' '}
                  <button
                    type="button"
                    onClick={() => load()?.()}
                    className="font-medium text-primary hover:underline"
                  >
                    Try again
                  </button>
                </p>
              )}
            </div>
          )}
          <ScrollKeeperContext value={keeper}>
            <BeforeChange tell={keeper.noteTop}>{children}</BeforeChange>
          </ScrollKeeperContext>
        </div>
      </section>
      {isAway && (
        <Tooltip label="Scroll to bottom" side="top">
          <button
            type="button"
            aria-label="Scroll to bottom"
            onClick={() => keeper.glideToEnd()}
            style={{ bottom: `calc(${aboveDock} + 0.75rem)` }}
            className="absolute left-1/2 flex size-8 -translate-x-1/2 items-center justify-center rounded-full border border-border bg-surface-raised text-muted-foreground shadow-raised hover:text-foreground"
          >
            <ArrowDown />
          </button>
        </Tooltip>
      )}
    </div>
  )
}
