/*
 * Runs a canvas in a sandboxed frame and answers what it asks for. useCanvasProgram makes one
 * script of the bundle, the runtime and a boot record; as soon as there is one, an effect opens an
 * RPC host on the frame's window, and the canvas's ready notice makes the frame visible and lets
 * edit settings through. Requests go to the owner's handlers, the banners or the link prompt,
 * while notifications set state here or, in edit mode, go to reportEdit first. A stop reason takes
 * the frame off the page and closes the host.
 */
import { CircleAlert, TriangleAlert, X } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { preloadCanvasRuntime } from '@/core/canvas-scripts'
import { useTimeout } from '@/core/clock'
import { openInSystemBrowser } from '@/core/desktop/system-browser'
import type { CanvasBundle } from '@/core/endpoints/canvases'
import { isRecord } from '@/core/json-record'
import {
  type CanvasSelection,
  validateCanvasSelection,
  validSelectionImage,
} from '@/core/markup/canvas-selection'
import { useAsyncValue } from '@/core/use-async-value'
import { useLatest } from '@/core/use-latest'
import { ForeignFrame } from '@/ui/foreign-frame'
import { IconButton } from '@/ui/icon-button'
import { cn } from '@/ui/cn'
import { Spinner } from '@/ui/spinner'
import {
  CANVAS_NAVIGATION_NOTIFICATION,
  CANVAS_PROTOCOL,
  type CanvasBootRecord,
  CanvasNotification,
} from '../protocol/canvas-protocol'
import { readCanvasTheme, watchCanvasTheme } from '../protocol/canvas-theme'
import { linkOf, textOf } from '../protocol/foreign-values'
import { type CanvasRpcHost, createCanvasRpcHost } from '../protocol/rpc-host'
import {
  buildCanvasDocument,
  CANVAS_FRAME_SANDBOX,
  loadCanvasRuntime,
  renderCanvasDocument,
} from './canvas-program'
import { CanvasBanners, type PushBanner, useCanvasBanners } from './canvas-banners'
import { CanvasStatusMessage } from './canvas-status-message'
import { OpenLinkDialog } from './prompt-dialog'
import { markCanvasPhase } from './phase-marks'
import { type AskPrompt, createPromptQueue, limitRefusals, usePrompt } from './prompt-queue'

const CANVAS_START_TIMEOUT_MS = 15_000

interface CanvasRequestContext {
  pushBanner: PushBanner
  /** Has the user answer a question as soon as no other one is open. */
  ask: AskPrompt
}

/** What the canvas's requests do is the owner's to say. */
export interface CanvasHandlerSet {
  /**
   * The runner hands params over as it got them, so their shape is for the handler to check. What
   * the promise gives is the answer to the request.
   */
  action: (params: unknown, context: CanvasRequestContext) => Promise<unknown>
  storage: (params: unknown, context: CanvasRequestContext) => Promise<unknown>
}

export interface EditCommand {
  command: string
  /** A command is passed on once for each new one. */
  sequence: number
}

/** Picking elements of the running canvas. */
export interface CanvasEditing {
  editMode?: boolean
  editCommand?: EditCommand
  /**
   * Counts as true when left out.
   */
  canAsk?: boolean
  askTitle?: string
  editOverlay?: ReactNode
  /**
   * Null tells that nothing is selected any more: the canvas said so, edit mode ended or the
   * runner was unmounted.
   */
  onSelection?: (selection: CanvasSelection | null) => void
  onSelectionImage?: (path: string, image: string) => void
  onAsk?: () => void
  onExitEdit?: () => void
}

interface CanvasRunnerProps
  extends CanvasEditing, Pick<CanvasBootRecord, 'user' | 'capabilities' | 'storage' | 'stamp'> {
  canvasId: string
  name: string
  version: number
  /** None until it has been read; null for one that the service has nothing of. */
  bundle: CanvasBundle | null | undefined
  /**
   * Matters only while there is no program: a canvas that already has one goes on.
   */
  bundleError: boolean
  handlers: CanvasHandlerSet
  header?: ReactNode
  children?: ReactNode
}

/** Runs one version of one canvas and answers what it asks for. For another version, mount another. */
export function CanvasRunner(props: CanvasRunnerProps) {
  const {
    canvasId,
    name,
    version,
    bundle,
    bundleError,
    editMode = false,
    editOverlay,
    header,
    children,
  } = props
  // Handlers and callbacks are read through this at the time of the call, so an owner may pass new
  // ones on each render without the RPC host being closed and opened again.
  const latest = useLatest(props)
  const frame = useRef<HTMLIFrameElement>(null)
  const { program, hasFailed } = useCanvasProgram(props)
  const [isStarted, setStarted] = useState(false)
  const [isLate, setLate] = useState(false)
  const [errorText, setErrorText] = useState<string | null>(null)
  const [stopReason, setStopReason] = useState<string | null>(null)
  const [link, offerLink] = usePrompt<string, true>()
  const { banners, pushBanner } = useCanvasBanners()
  // Made once by the initializer, so the queue and its count of refusals last as long as the
  // runner; made on each render, they would forget both. The sixth refusal within half a minute
  // sets the stop reason.
  const [ask] = useState(() =>
    limitRefusals(createPromptQueue(), () =>
      setStopReason('The canvas kept asking and was stopped. Reload to restart it.'),
    ),
  )
  const isRunning = program !== null && stopReason === null

  // The last value is null until there is a program and false once the canvas has started, so the
  // time for loading the bundle and runtime isn't counted. Being late only changes the message: a
  // ready notice that comes afterwards still shows the canvas.
  useTimeout(() => setLate(true), CANVAS_START_TIMEOUT_MS, !isStarted && program)

  // Lets the edit effect reach the host that the next effect owns; null while none is open.
  const rpc = useRef<CanvasRpcHost | null>(null)
  useEffect(() => {
    if (!isRunning) return undefined
    const context = { pushBanner, ask }
    const host = createCanvasRpcHost({
      // Looks the window up at the time of the call, as the frame's window may not be there yet
      // when the host is made.
      getSource: () => frame.current?.contentWindow,
      handlers: {
        'ui/initialize': async () => null,
        'orvel/action': (params) => latest().handlers.action(params, context),
        'orvel/storage': (params) => latest().handlers.storage(params, context),
        'orvel/notify': async (params) => {
          // Params that aren't a record count as an empty one, so a malformed notice can't throw
          // here.
          const { kind, message } = isRecord(params) ? params : {}
          pushBanner(textOf(kind, 'info'), textOf(message))
          return null
        },
        'ui/open-link': async (params) => {
          const url = linkOf(isRecord(params) ? params.url : undefined)
          // Only a true answer opens the browser; closing the dialog gives null. The canvas gets
          // null in both cases and can't tell them apart, but its request fails if five prompts
          // are already waiting.
          if (await ask(() => offerLink(url))) await openInSystemBrowser(url)
          return null
        },
      },
      onNotification: (method, params) => {
        const { editMode, canvasId } = latest()
        // In edit mode reportEdit looks first, and a notice it knows ends here. Ready and the
        // errors come back as false and go on below.
        if (editMode && reportEdit(latest(), method, isRecord(params) ? params : {})) return
        if (method === CanvasNotification.Ready) {
          markCanvasPhase(canvasId, 'ready')
          setStarted(true)
        } else if (method === CanvasNotification.Error) {
          // Before the start this text shows only once the canvas is late, in place of the general
          // one; until then the spinner stays. After the start it shows in a box over the canvas.
          setErrorText(textOf(isRecord(params) ? params.message : undefined, 'Unknown error'))
        } else if (method === CANVAS_NAVIGATION_NOTIFICATION) setErrorText(NAVIGATION_TEXT)
      },
    })
    rpc.current = host
    const endWatch = watchCanvasTheme((theme) => host.notify(CanvasNotification.Theme, theme))
    return () => {
      // The watch ends first, so no change of theme is sent through a host that has been disposed
      // of.
      endWatch()
      host.dispose()
      rpc.current = null
    }
  }, [isRunning, pushBanner, ask, offerLink, latest])

  const { editCommand, canAsk = true, askTitle } = props
  // Stands for no command, just as a missing editCommand does below, so the first run without one
  // finds nothing new.
  const lastSequence = useRef(-1)
  useEffect(() => {
    // Settings that change before the start aren't lost: the effect runs again when isStarted
    // turns true and sends the current ones.
    if (!isStarted) return
    const sequence = editCommand?.sequence ?? -1
    // Compares for difference, not for order: after 3, another 3 sends the settings without the
    // command, while 4 or 2 sends it. This keeps a change of editMode or askTitle from running the
    // last command again. A render without a command sets the number back to -1, and 3 would then
    // be new once more.
    const isNew = sequence !== lastSequence.current
    lastSequence.current = sequence
    rpc.current?.notify(CanvasNotification.Edit, {
      enabled: editMode,
      ...(isNew && editCommand && { command: editCommand.command }),
      canAsk,
      askTitle,
    })
  }, [isStarted, editMode, editCommand, canAsk, askTitle])

  // A selection belongs to the canvas that goes away, so the owner is told to drop it.
  useEffect(() => () => latest().onSelection?.(null), [latest])

  // Without a list of what it runs on, the canvas never starts.
  const hasNoBundle = bundleError || (bundle !== undefined && !bundle?.runtime_modules)
  // The order matters: a failed runtime is named before a missing bundle. The bundle counts only
  // while there is no program, so a later error in reading it doesn't take down a canvas that
  // runs. Null at the end means that nothing failed.
  const failure = hasFailed
    ? "Couldn't load the canvas runtime."
    : hasNoBundle && program === null
      ? "Couldn't load this canvas version."
      : stopReason
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      {header}
      <div className="relative min-h-0 flex-1 overflow-clip" data-canvas={canvasId} data-version={version}>
        {failure ? (
          <CanvasStatusMessage icon={<TriangleAlert />}>{failure}</CanvasStatusMessage>
        ) : (
          <>
            <ForeignFrame
              kind="canvas"
              frame={frame}
              title={name}
              content={program}
              sandbox={CANVAS_FRAME_SANDBOX}
              onStopped={setStopReason}
              className={cn('transition-opacity duration-150', !isStarted && 'opacity-0')}
            />
            {!isStarted && (
              <div className="absolute inset-0">
                {isLate ? (
                  <CanvasStatusMessage icon={<TriangleAlert />}>
                    {errorText ?? "The canvas didn't start."}
                  </CanvasStatusMessage>
                ) : (
                  <CanvasStatusMessage icon={<Spinner />}>Starting canvas…</CanvasStatusMessage>
                )}
              </div>
            )}
            {isStarted && editMode && editOverlay}
            {isStarted && errorText !== null && (
              <CanvasErrorBox text={errorText} onDismiss={() => setErrorText(null)} />
            )}
            <CanvasBanners banners={banners} />
          </>
        )}
      </div>
      {children}
      {link && <OpenLinkDialog key={link.id} canvasName={name} prompt={link} />}
    </div>
  )
}

const NAVIGATION_TEXT = 'The canvas tried to navigate away and was stopped. Reload to restart it.'

const LONGEST_PATH = 2048

/** Passes on what somebody did in edit mode; tells whether it was that. */
function reportEdit(props: CanvasRunnerProps, method: string, params: Record<string, unknown>): boolean {
  const { canvasId, version, onSelection, onSelectionImage, onAsk, onExitEdit } = props
  switch (method) {
    case CanvasNotification.Selection: {
      // True although nothing is done: the notice was one of edit mode, just malformed, and must
      // not go on to the other branches.
      if (typeof params.enabled !== 'boolean') return true
      if (!params.enabled) onExitEdit?.()
      // Null clears the owner's selection and a valid one replaces it. When the validator gives
      // undefined, the owner keeps what it has.
      const selection =
        params.enabled && params.selection !== null
          ? validateCanvasSelection(params.selection, canvasId, version)
          : null
      if (selection !== undefined) onSelection?.(selection)
      return true
    }
    case CanvasNotification.Ask:
      onAsk?.()
      return true
    case CanvasNotification.SelectionImage: {
      const image = validSelectionImage(params.image)
      const { path } = params
      // A path of 2048 characters passes and one of 2049 is dropped with its image, without an
      // answer to the canvas.
      if (image && typeof path === 'string' && path.length <= LONGEST_PATH) onSelectionImage?.(path, image)
      return true
    }
    default:
      return false
  }
}

/** The canvas with all that it runs on, as soon as everything is there. */
function useCanvasProgram(props: CanvasRunnerProps) {
  const latest = useLatest(props)
  // A version never changes, so a later answer brings nothing new and must not start the canvas again.
  const [bundle, setBundle] = useState(props.bundle)
  // Setting state while rendering makes React render again at once, and the check for an empty
  // state keeps that from going on for ever. The first real bundle stays; a null one still gives
  // way to it.
  if (!bundle && props.bundle) setBundle(props.bundle)
  useEffect(() => {
    preloadCanvasRuntime()
    // The later phases are measured from this mark, so it has to come before them.
    markCanvasPhase(latest().canvasId, 'runner-mount')
  }, [latest])

  // Kept in state to stay the same function from render to render. The outer arrow is needed
  // because useState calls a function it is given and keeps the result.
  const [load] = useState(() => async (bundle: CanvasBundle | null | undefined) => {
    if (!bundle) return null
    const { canvasId } = latest()
    markCanvasPhase(canvasId, 'bundle-ready')
    // Ends without an error and without a program; the runner finds the missing list itself and
    // words the message.
    if (!bundle.runtime_modules) return null
    const runtime = await loadCanvasRuntime(bundle.runtime_modules)
    // Read after the wait, so a name or capabilities that changed while the runtime was loading go
    // into the boot record as they are now.
    const { name, version, user, capabilities, storage, stamp } = latest()
    const boot: CanvasBootRecord = {
      protocol: CANVAS_PROTOCOL,
      user,
      artifact: { id: canvasId, name, version },
      ...readCanvasTheme(),
      capabilities,
      storage,
      stamp,
    }
    const script = renderCanvasDocument(buildCanvasDocument({ boot, runtime, bundle: bundle.bundle }))
    markCanvasPhase(canvasId, 'srcdoc-built')
    return { script }
  })
  const { value: program = null, error } = useAsyncValue(bundle, load)
  useEffect(() => {
    if (error !== undefined) console.error('[canvas] the runtime did not load', error)
  }, [error])
  return { program, hasFailed: error !== undefined }
}

/** The canvas goes on behind it. */
const CanvasErrorBox = ({ text, onDismiss }: { text: string; onDismiss: () => void }) => (
  <div
    role="alert"
    className="absolute inset-x-3 bottom-3 z-10 flex items-start gap-2 rounded-lg border border-danger/30 bg-surface-raised p-3 text-sm shadow-raised"
  >
    <CircleAlert className="mt-0.5 text-danger" />
    <p className="max-h-40 min-w-0 flex-1 overflow-y-auto wrap-anywhere whitespace-pre-wrap">{text}</p>
    <IconButton size="sm" label="Dismiss" onClick={onDismiss}>
      <X />
    </IconButton>
  </div>
)
