/**
 * A call in a document of its own, or in one with other things in it, which it covers: the picture-in-picture window of
 * a browser, or the desktop's mini window. It knows no connection, only values and what to call back.
 */
import type { BackgroundSelection } from '@host/bridge-records'
import {
  Captions,
  CaptionsOff,
  EllipsisVertical,
  Maximize2,
  Mic,
  MicOff,
  Monitor,
  MonitorUp,
  PhoneOff,
  SmilePlus,
  Sparkles,
  Video,
  VideoOff,
  X,
} from 'lucide-react'
import { type ComponentProps, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { createRoot, type Root } from 'react-dom/client'
import { cn } from '@/ui/cn'
import { BackgroundChoices } from '../backgrounds/background-choices'
import { speakerLabel } from '../room/caption-lines'
import { callControlClass, type ControlTone } from '../room/control-button'
import { JAM_REACTIONS, type JamReactionEmoji } from '../room/reaction-rules'
import '../room/room.css'
import { type PipParticipant, PipTile } from './pip-tile'

/**
 * What the controls call. The last two are optional, and each corner button is rendered only if
 * its handler is given. The handlers are stored at the build and kept through all updates.
 */
export interface PipDomHandlers {
  onToggleMic: () => void
  onToggleCamera: () => void
  onToggleShare: () => void
  onToggleCaptions: () => void
  onSendReaction: (emoji: JamReactionEmoji) => void
  onSetBgSelection: (selection: BackgroundSelection) => void
  onUploadBgImage: (file: File) => void
  onLeave: () => void
  onRestore?: () => void
  onDismiss?: () => void
}

/**
 * Everything that updatePipDom replaces in one go. updatePipGrid and updatePipReactions each
 * change a single list and leave these other values as they were.
 */
export interface PipValues {
  isMicMuted: boolean
  isCameraMuted: boolean
  isScreenSharing: boolean
  isReconnecting: boolean
  captionsEnabled: boolean
  /** The newest last. */
  captionLines: readonly { speaker: string; text: string }[]
  bgSelection: BackgroundSelection
  participantsForGrid: readonly PipParticipant[]
}

/**
 * The extra fields are given only at the build. They stay in the stored props, so later updates
 * needn't repeat them.
 */
interface PipInitialValues extends PipValues {
  bgEffectsSupported: boolean
  bgCustomImages: readonly { id: string; name: string; blob: Blob }[]
  videoKind: 'video' | 'img'
}

export interface PipReaction {
  id: string
  emoji: string
  name?: string | undefined
}

interface PipCallProps extends PipInitialValues {
  handlers: PipDomHandlers
  reactions: readonly PipReaction[]
}

/**
 * The props last rendered into each document. As the map is weak, it doesn't keep the document of
 * a closed window alive. A document holds one call at a time: take the old one away before
 * building another there.
 */
const calls = new WeakMap<Document, { root: Root; props: PipCallProps }>()

/**
 * The way by which every change reaches the screen. For a document without a call, not yet built
 * or already taken away, it does nothing, so a late update does no harm.
 */
function update(target: Document, changes: Partial<PipCallProps>): void {
  const call = calls.get(target)
  if (!call) return
  // Merged over the last props because each update brings only a part: new tiles alone leave
  // captions, reactions and handlers untouched. The result is stored so that the next update
  // builds on it.
  call.props = { ...call.props, ...changes }
  // At once: the mini window looks up its tiles right after it, to put pictures into them.
  flushSync(() => call.root.render(<PipCall {...call.props} />))
}

/** Answers how to take it away again. */
export function buildPipDocument(
  target: Document,
  handlers: PipDomHandlers,
  values: PipInitialValues,
): () => void {
  // A window of its own starts without any styles. In this page's own document they are present
  // already, and copying them would only double them.
  if (target !== document) takeLook(target)
  // React gets an element of its own, so whatever else is in the body stays out of its reach.
  const place = target.createElement('div')
  target.body.append(place)
  const root = createRoot(place, {
    onUncaughtError: (error) => console.error('[jam-mini] buildPipDocument failed:', error),
  })
  // Has to come before the update below, which looks the call up here and would otherwise render
  // nothing.
  calls.set(target, { root, props: { ...values, handlers, reactions: [] } })
  update(target, {})
  return () => {
    // The entry goes first, so updates that still arrive are ignored instead of rendering into an
    // unmounted root. Unmounting then runs the cleanup of the effect, which takes the listeners
    // off the document.
    calls.delete(target)
    root.unmount()
    place.remove()
  }
}

/** The sheets and the palette of this page. */
function takeLook({ head, documentElement }: Document): void {
  // The attributes of the html element are copied along with the sheets, as styles may depend on
  // them. It is a copy of this moment: later changes in the page don't follow.
  for (const { name, value } of document.documentElement.attributes) documentElement.setAttribute(name, value)
  for (const sheet of document.querySelectorAll('style, link[rel="stylesheet"]'))
    head.append(sheet.cloneNode(true))
}

/** Each brings a call that was built up to date. */
export const updatePipDom = (target: Document, values: PipValues): void => update(target, values)
/**
 * Changes the tiles alone. A tile is recognised by its id, so its elements survive while others
 * come and go.
 */
export const updatePipGrid = (target: Document, participantsForGrid: readonly PipParticipant[]): void =>
  update(target, { participantsForGrid })
export const updatePipReactions = (target: Document, reactions: readonly PipReaction[]): void =>
  update(target, { reactions })

/**
 * Up to 2 tiles give one column, 3 or 4 give two, and from 5 on there are three.
 */
const pipGridColumnsForCount = (count: number): number => (count <= 2 ? 1 : count <= 4 ? 2 : 3)

/** A shared screen stands above small tiles of all others. Else they stand in rows, of which each fills the width. */
function placeOf(participant: PipParticipant, all: readonly PipParticipant[]) {
  // The first shared screen found is the presenter; a second one would be a small tile like the
  // others.
  const presenter = all.find(({ isScreenShare }) => isScreenShare)
  // Five tiles get a basis of 33.33% less 4px, which leaves room for the gap between them. `grow`
  // widens the tiles of a row that isn't full, such as the last two of five.
  if (!presenter)
    return {
      className: 'grow',
      style: { flexBasis: `calc(${100 / pipGridColumnsForCount(all.length)}% - 4px)` },
    }
  // Compared by identity, so `participant` has to be an element of `all` and not a copy.
  if (participant !== presenter) return { className: 'h-[54px] max-w-[72px] flex-1', isThumbnail: true }
  // The screen leaves 58px for the small tiles: their height of 54px and the gap of 4px. Without
  // others it takes the full height. `order-first` puts it on top without moving it in the list.
  return { className: cn('order-first basis-full', all.length > 1 ? 'h-[calc(100%-58px)]' : 'h-full') }
}

const pipIcons = {
  mic: Mic,
  micOff: MicOff,
  video: Video,
  videoOff: VideoOff,
  hangUp: PhoneOff,
  monitor: Monitor,
  monitorUp: MonitorUp,
  more: EllipsisVertical,
  captions: Captions,
  captionsOff: CaptionsOff,
  sparkles: Sparkles,
  smilePlus: SmilePlus,
  close: X,
  enlarge: Maximize2,
}

/**
 * Derived from the table above, so an icon can't be named without being there.
 */
type PipIcon = keyof typeof pipIcons

/**
 * All attributes of a button are accepted as well. `label` is required because the button shows
 * nothing but an icon, and it serves both as tooltip and as accessible name.
 */
interface PipButtonProps extends ComponentProps<'button'> {
  icon: PipIcon
  label: string
  /**
   * False is allowed so that callers can write `isMicMuted && 'off'`; both false and undefined end
   * as the neutral tone.
   */
  tone?: ControlTone | false
}

function PipButton({ icon, label, tone, className, ...props }: PipButtonProps) {
  // Has to start with a capital letter, or JSX would take it for an HTML element.
  const Icon = pipIcons[icon]
  return (
    <button
      type="button"
      title={label}
      aria-label={label}
      {...props}
      className={cn(
        'bg-surface-raised',
        callControlClass(tone || 'neutral'),
        'size-9 min-w-0 rounded-full px-0',
        className,
      )}
    >
      <Icon />
    </button>
  )
}

/** Without anything to run it is disabled. */
function createPipMenuRow(icon: PipIcon, label: string, onClick?: () => void, id?: string) {
  // This is a plain function called while rendering, not a component, so it must not use hooks. As
  // it is called with the same rows in the same places, React keeps their elements.
  const Icon = pipIcons[icon]
  return (
    <button
      type="button"
      role="menuitem"
      id={id}
      disabled={!onClick}
      onClick={onClick}
      className="flex w-full items-center gap-2.5 rounded-md px-2.5 py-2 text-left enabled:hover:bg-hover disabled:opacity-55"
    >
      <Icon />
      {label}
    </button>
  )
}

/**
 * Scrolls to the newest line. PipCall passes it within a new arrow function at each render, so
 * React calls it again every time, first with null for the old function and then with the element.
 * That is why null is expected here.
 */
const showEnd = (strip: HTMLElement | null) => {
  if (strip) strip.scrollTop = strip.scrollHeight
}

/** The window is moved by whatever doesn't say this. */
const ownClass = '[-webkit-app-region:no-drag]'
/**
 * Shared by both corner buttons; the side is added where they are used. Its level of 5 lies above
 * the backgrounds panel at 4, so the buttons can still be reached while that is open.
 */
const cornerClass = 'absolute top-2 z-5 bg-black/65 text-white'

/**
 * Draws the whole call from its props and keeps only what is open as state of its own. Updates
 * render into the same root, so an open menu or panel stays open while captions, tiles or
 * reactions change.
 */
function PipCall({ handlers, reactions, videoKind, ...values }: PipCallProps) {
  const { isMicMuted, isCameraMuted, isScreenSharing, isReconnecting, participantsForGrid } = values
  const { captionsEnabled, captionLines, bgEffectsSupported, bgSelection, bgCustomImages } = values
  const { onRestore, onDismiss } = handlers
  const [isMenuOpen, setMenuOpen] = useState(false)
  // Separate from the menu: the emojis stay unfolded when the menu is closed and opened again.
  const [hasEmojis, setHasEmojis] = useState(false)
  const [isPanelOpen, setPanelOpen] = useState(false)
  // Wraps both the button and the menu, so a single check tells whether a click was outside of the
  // two.
  const more = useRef<HTMLSpanElement>(null)
  useEffect(() => {
    // The document in which the call is drawn, which may belong to another window. Listeners on
    // the global `document` would miss the clicks and keys made there.
    const page = more.current!.ownerDocument
    // The controller itself serves as the options of both listeners, since it has a `signal`
    // property. One abort then removes both.
    const listening = new AbortController()
    // A click on the button counts as inside. If it closed the menu here, it would work against
    // the button's own toggle.
    const onClick = ({ target }: Event) => !more.current?.contains(target as Node) && setMenuOpen(false)
    const onKey = ({ key }: KeyboardEvent) => {
      if (key !== 'Escape') return
      setMenuOpen(false)
      setPanelOpen(false)
    }
    page.addEventListener('click', onClick, listening)
    page.addEventListener('keydown', onKey, listening)
    return () => listening.abort()
  }, [])
  // Runs the action, then closes the menu. The row that unfolds the emojis isn't wrapped, because
  // its strip lies inside the menu.
  const thenClose = (run: () => void) => () => {
    run()
    setMenuOpen(false)
  }
  // The root covers the whole window and can be dragged; buttons and inputs are excepted so that
  // they can be pressed. The menu is always in the tree and merely hidden, whereas the panel
  // exists only while open. Both end 56px above the bottom (`bottom-14`), the height of the
  // control bar (`h-14`), so the controls stay free. Bursts are keyed by id, which keeps one that
  // is already showing from starting again when another arrives.
  return (
    <div
      id="orvel-pip-root"
      className="fixed inset-0 z-[2000] flex flex-col bg-background select-none [--spacing:4px] [-webkit-app-region:drag] [&_:is(button,input)]:[-webkit-app-region:no-drag]"
    >
      <div
        id="orvel-pip-video-area"
        data-kind={videoKind}
        className="relative flex min-h-0 flex-1 flex-wrap justify-center gap-1 overflow-hidden p-1 pb-0"
      >
        {participantsForGrid.map((participant) => (
          <PipTile
            key={participant.id}
            participant={participant}
            videoKind={videoKind}
            {...placeOf(participant, participantsForGrid)}
          />
        ))}
        <div
          id="orvel-pip-reactions"
          className="pointer-events-none absolute inset-x-0 bottom-3 z-1 flex justify-center gap-2.5"
        >
          {reactions.map(({ id, emoji, name }) => (
            <span key={id} className="jam-reaction-burst flex flex-col items-center text-[32px]">
              {emoji}
              {name && <span className="rounded-full bg-black/65 px-2 text-xs text-white">{name}</span>}
            </span>
          ))}
        </div>
      </div>
      <output className="absolute top-3.5 left-1/2 z-2 -translate-x-1/2 rounded-full bg-danger px-2.5 py-0.5 font-medium text-danger-foreground empty:hidden">
        {isReconnecting && 'Reconnecting…'}
      </output>
      <div
        // Anew with each line.
        ref={(strip) => showEnd(strip)}
        id="orvel-pip-captions"
        aria-live="polite"
        hidden={!captionsEnabled}
        className={cn('max-h-32 min-h-14 shrink-0 overflow-y-auto px-3 py-1.5', ownClass)}
      >
        {captionLines.length === 0 && (
          <p className="pt-3 text-center text-muted-foreground">What people say shows here.</p>
        )}
        {captionLines.map(({ speaker, text }, place) => (
          <p key={place} className="not-last:opacity-60">
            {`${speakerLabel(speaker)}: ${text}`}
          </p>
        ))}
      </div>
      <div id="orvel-pip-controls" className="flex h-14 shrink-0 items-center justify-center gap-2">
        <PipButton
          id="orvel-pip-mic"
          icon={isMicMuted ? 'micOff' : 'mic'}
          label={isMicMuted ? 'Unmute' : 'Mute'}
          tone={isMicMuted && 'off'}
          onClick={handlers.onToggleMic}
        />
        <PipButton
          id="orvel-pip-camera"
          icon={isCameraMuted ? 'videoOff' : 'video'}
          label={isCameraMuted ? 'Turn on camera' : 'Turn off camera'}
          tone={isCameraMuted && 'off'}
          onClick={handlers.onToggleCamera}
        />
        <PipButton
          id="orvel-pip-share"
          icon={isScreenSharing ? 'monitorUp' : 'monitor'}
          label={isScreenSharing ? 'Stop sharing' : 'Share screen'}
          tone={isScreenSharing && 'active'}
          onClick={handlers.onToggleShare}
        />
        <span ref={more}>
          <PipButton
            id="orvel-pip-more"
            icon="more"
            label="More options"
            tone={isMenuOpen && 'active'}
            aria-haspopup="menu"
            aria-expanded={isMenuOpen}
            onClick={() => setMenuOpen(!isMenuOpen)}
          />
          <div
            id="orvel-pip-more-menu"
            role="menu"
            hidden={!isMenuOpen}
            className={cn(
              'absolute inset-x-2 bottom-14 z-3 max-h-[70%] overflow-y-auto rounded-lg bg-popover p-1 shadow-overlay',
              ownClass,
            )}
          >
            {createPipMenuRow(
              captionsEnabled ? 'captionsOff' : 'captions',
              captionsEnabled ? 'Turn off captions' : 'Turn on captions',
              thenClose(handlers.onToggleCaptions),
              'orvel-pip-captions-row',
            )}
            {createPipMenuRow('smilePlus', 'Send a reaction', () => setHasEmojis(!hasEmojis))}
            <div hidden={!hasEmojis} className="flex flex-wrap justify-center gap-0.5 p-1">
              {JAM_REACTIONS.map((emoji) => (
                <button
                  key={emoji}
                  type="button"
                  title={emoji}
                  onClick={thenClose(() => handlers.onSendReaction(emoji))}
                  className="size-8 rounded-md text-lg hover:bg-hover"
                >
                  {emoji}
                </button>
              ))}
            </div>
            {bgEffectsSupported
              ? createPipMenuRow(
                  'sparkles',
                  'Backgrounds & effects',
                  thenClose(() => setPanelOpen(true)),
                )
              : createPipMenuRow('sparkles', "Backgrounds and effects aren't supported here")}
          </div>
        </span>
        <PipButton icon="hangUp" label="Leave call" tone="end" onClick={handlers.onLeave} />
      </div>
      {isPanelOpen && (
        <div
          id="orvel-pip-bg-panel"
          className={cn('absolute inset-x-0 top-0 bottom-14 z-4 flex flex-col bg-surface-main', ownClass)}
        >
          <div
            id="orvel-pip-bg-header"
            // The buttons in the corners lie over it.
            className={cn('flex items-center justify-between p-2 pl-3 font-semibold', onRestore && 'px-13')}
          >
            Backgrounds & effects
            <PipButton icon="close" label="Close" onClick={() => setPanelOpen(false)} />
          </div>
          <div id="orvel-pip-bg-body" className="flex flex-col gap-3 overflow-y-auto p-3 pt-1">
            <BackgroundChoices
              selection={bgSelection}
              ownImages={bgCustomImages}
              groupClass="grid grid-cols-[repeat(auto-fill,44px)] gap-2"
              onSelect={handlers.onSetBgSelection}
              onUpload={handlers.onUploadBgImage}
            />
          </div>
        </div>
      )}
      {onRestore && (
        <PipButton
          icon="enlarge"
          label="Restore call window"
          className={cn(cornerClass, 'right-2')}
          onClick={onRestore}
        />
      )}
      {onDismiss && (
        <PipButton
          icon="close"
          label="Hide mini window"
          className={cn(cornerClass, 'left-2')}
          onClick={onDismiss}
        />
      )}
    </div>
  )
}
