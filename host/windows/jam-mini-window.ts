/**
 * The call mini window: a small window above all others that mirrors a call while its own window is not
 * focused. It has no connection to the call: the call window pushes it what to show, and carries out what is
 * pressed in it.
 */
import { bringForward, sharedWebPreferences, WINDOW_BACKGROUND } from './app-windows'
import type { JamMiniBackgroundImage, JamMiniState } from '../bridge'
import type { Host } from '../host'
import { attachRendererLoadLogging, loadRenderer } from '../renderer-protocol'
import type { ConsoleMessage, DesktopWindow, Sender, WindowOptions } from '../runtime/runtime'

const JAM_MINI_PATH = '/jam/mini'
export const JAM_MINI_BLUR_DEBOUNCE_MS = 300

const WIDTH = 360
const HEIGHT = 520
const MARGIN = 16

/** A call window and what it pushed last, with which a fresh mini window begins. */
interface MirroredCall {
  readonly window: DesktopWindow
  mini: DesktopWindow | null
  blurTimer?: NodeJS.Timeout
  isRegistered: boolean
  /** The mini window is to be seen, be it that it has yet to paint. */
  isMiniWanted: boolean
  /** The user hid the mini window: it stays away until the call window has been focused. */
  isDismissed: boolean
  state: JamMiniState | null
  images: JamMiniBackgroundImage[]
  frames: Map<string, Uint8Array>
}

const nothingYet = () => ({
  mini: null,
  isRegistered: false,
  isMiniWanted: false,
  isDismissed: false,
  state: null,
  images: [],
  frames: new Map(),
})

/** What is pressed in the mini window, and how its call window hears of it. */
const actions = {
  jamMiniLeave: 'onJamMiniLeaveRequested',
  jamMiniToggleMic: 'onJamMiniToggleMicRequested',
  jamMiniToggleCamera: 'onJamMiniToggleCameraRequested',
  jamMiniToggleShare: 'onJamMiniToggleShareRequested',
  jamMiniToggleCaptions: 'onJamMiniToggleCaptionsRequested',
  jamMiniSendReaction: 'onJamMiniSendReactionRequested',
  jamMiniSetBgSelection: 'onJamMiniSetBgSelectionRequested',
  jamMiniUploadBgImage: 'onJamMiniUploadBgImageRequested',
} as const

export function registerJamMiniWindows(host: Host): void {
  const { runtime, bridge } = host
  const calls = new Map<DesktopWindow, MirroredCall>()

  /** The call that the sender's own window shows. */
  function callOf({ page }: Sender): MirroredCall | undefined {
    const window = runtime.windows().find((one) => one.page === page)
    return window && (calls.get(window) ?? watchCallWindow(window))
  }

  /** The call that the sender mirrors, when the sender is a mini window. */
  function callOfMini({ page }: Sender): MirroredCall | undefined {
    return [...calls.values()].find(({ mini }) => mini?.page === page)
  }

  function watchCallWindow(window: DesktopWindow): MirroredCall {
    const call: MirroredCall = { window, ...nothingYet() }
    calls.set(window, call)
    window.page.on('console-message', (line) => {
      if (line.message.startsWith('[jam-mini-capture]')) logPageLine('jam-call', line)
    })
    window.on('blur', () => {
      if (!call.isRegistered) return
      clearTimeout(call.blurTimer)
      call.blurTimer = setTimeout(() => {
        if (!call.isDismissed) openJamMiniWindow(call)
      }, JAM_MINI_BLUR_DEBOUNCE_MS)
    })
    window.on('focus', () => {
      clearTimeout(call.blurTimer)
      call.isDismissed = false
      hideJamMiniWindow(call)
    })
    window.on('closed', () => {
      forgetCall(call)
      calls.delete(window)
    })
    return call
  }

  function createJamMiniWindow(call: MirroredCall) {
    const mini = runtime.createWindow(miniWindowOptions(host))
    call.mini = mini
    mini.setAlwaysOnTop(true, 'screen-saver')
    mini.setVisibleOnAllWorkspaces(true, { visibleOnFullScreen: true })
    mini.on('ready-to-show', () => {
      if (!call.isMiniWanted || mini.isVisible()) return
      showJamMiniWindow(call, mini)
      if (call.state) bridge.push(mini, 'onJamMiniState', call.state)
      else console.warn('[jam-mini] mini window opened with no cached state to send yet')
      if (call.images.length > 0) bridge.push(mini, 'onJamMiniBgImages', call.images)
    })
    mini.on('closed', () => {
      if (call.mini === mini) {
        call.mini = null
        call.isMiniWanted = false
      }
      tellVisibility(call, false)
    })
    mini.page.on('console-message', (line) => logPageLine('jam-mini', line))
    attachRendererLoadLogging(mini.page)
    loadRenderer(host, mini, JAM_MINI_PATH)
  }

  const tellVisibility = ({ window }: MirroredCall, isVisible: boolean) =>
    bridge.push(window, 'onJamMiniVisibilityChanged', isVisible)

  function showJamMiniWindow(call: MirroredCall, mini: DesktopWindow) {
    mini.showInactive()
    tellVisibility(call, true)
  }

  function openJamMiniWindow(call: MirroredCall) {
    call.isMiniWanted = true
    if (call.mini) showJamMiniWindow(call, call.mini)
    else createJamMiniWindow(call)
  }

  function hideJamMiniWindow(call: MirroredCall) {
    call.isMiniWanted = false
    call.mini?.hide()
    tellVisibility(call, false)
  }

  function forgetCall(call: MirroredCall) {
    const { mini } = call
    clearTimeout(call.blurTimer)
    Object.assign(call, nothingYet())
    mini?.close()
  }

  // From a call window

  bridge.trustedHandle('jamMiniRegister', (sender) => {
    const call = callOf(sender)
    if (!call) return
    call.isRegistered = true
    // Ahead of need, so that the first loss of focus shows a page that runs already.
    if (!call.mini) createJamMiniWindow(call)
  })
  bridge.trustedHandle('jamMiniUnregister', (sender) => {
    const call = callOf(sender)
    if (call) forgetCall(call)
  })
  bridge.trustedOn('jamMiniPushState', (sender, state) => {
    const call = callOf(sender)
    if (!call) return
    call.state = state
    bridge.push(call.mini, 'onJamMiniState', state)
  })
  bridge.trustedOn('jamMiniPushBgImages', (sender, images) => {
    const call = callOf(sender)
    if (!call) return
    call.images = images
    bridge.push(call.mini, 'onJamMiniBgImages', images)
  })
  bridge.trustedOn('jamMiniPushFrame', (sender, participantId, frame) => {
    const call = callOf(sender)
    if (!call) return
    call.frames.set(participantId, frame)
    bridge.push(call.mini, 'onJamMiniFrame', participantId, frame)
  })

  // From a mini window

  bridge.trustedHandle('jamMiniReady', (sender) => {
    const call = callOfMini(sender)
    return call ? { state: call.state, images: call.images, frames: Object.fromEntries(call.frames) } : null
  })
  bridge.trustedHandle('jamMiniRestore', (sender) => {
    const call = callOfMini(sender)
    if (call) bringForward(call.window)
  })
  bridge.trustedHandle('jamMiniDismiss', (sender) => {
    const call = callOfMini(sender)
    if (!call) return
    call.isDismissed = true
    hideJamMiniWindow(call)
  })
  for (const notice of Object.keys(actions) as (keyof typeof actions)[]) {
    bridge.trustedOn(notice, (sender, ...payload) => {
      const call = callOfMini(sender)
      if (!call) return
      // Only there can the user choose what to share.
      if (notice === 'jamMiniToggleShare') bringForward(call.window)
      bridge.push(call.window, actions[notice], ...payload)
    })
  }
}

function miniWindowOptions(host: Host): WindowOptions {
  const area = host.runtime.system.primaryWorkArea()
  return {
    width: WIDTH,
    height: HEIGHT,
    minWidth: 280,
    minHeight: 360,
    x: area.x + area.width - WIDTH - MARGIN,
    y: area.y + area.height - HEIGHT - MARGIN,
    show: false,
    frame: false,
    hasShadow: true,
    resizable: true,
    movable: true,
    minimizable: false,
    maximizable: false,
    fullscreenable: false,
    skipTaskbar: true,
    backgroundColor: WINDOW_BACKGROUND,
    webPreferences: sharedWebPreferences(host),
    // It is seen wherever the user is, and using it leaves them there.
    ...(host.runtime.facts.platform === 'darwin' && {
      type: 'panel',
      focusable: false,
      acceptFirstMouse: true,
    }),
  }
}

const logPageLine = (window: 'jam-call' | 'jam-mini', { message, source, line }: ConsoleMessage) =>
  console.log(`[${window} renderer] ${message} (${source}:${line})`)
