/** The window in which somebody signs in to an outside service. */
import { noteBegunSignIn } from '@/core/accounts/begun-sign-ins'
import { isDesktopApp } from '@/core/desktop/bridge'
import { openInSystemBrowser } from '@/core/desktop/system-browser'

const SWITCHED_ON = ['scrollbars', 'resizable']
const SWITCHED_OFF = ['status', 'toolbar', 'location', 'copyhistory', 'menubar', 'directories']

/** In the middle of the screen. */
export function authPopupFeatures(width = 500, height = 600): string {
  const screenWidth = globalThis.screen?.width || 1024
  const screenHeight = globalThis.screen?.height || 768
  const start = (room: number, size: number) => Math.max(0, Math.floor((room - size) / 2))
  return [
    `left=${start(screenWidth, width)}`,
    `top=${start(screenHeight, height)}`,
    `width=${Math.min(width, screenWidth)}`,
    `height=${Math.min(height, screenHeight)}`,
    ...SWITCHED_ON.map((name) => `${name}=yes`),
    ...SWITCHED_OFF.map((name) => `${name}=no`),
  ].join(',')
}

/**
 * Stands for a pop-up on the desktop, where people sign in with the browser that they always use. Whichever way an
 * address is given to it, that browser opens it.
 */
export const desktopAuthWindow = (): Window => {
  const open = (address: string) => void openInSystemBrowser(address)
  const location = {
    assign: open,
    replace: open,
    get href(): string {
      return 'about:blank'
    },
    set href(address: string) {
      open(address)
    },
  }
  const substitute = {
    closed: false,
    close: () => {},
    get location(): typeof location {
      return location
    },
    set location(address: unknown) {
      open(String(address))
    },
  }
  return substitute as unknown as Window
}

/**
 * Browsers only let a click open a window, and the connect service's client opens its own later. It gets this one
 * instead, once. The answer ends the waiting, whether the client came or not.
 */
export function handOverWindow(authWindow: Window): () => void {
  // oxlint-disable-next-line typescript/unbound-method -- it goes back to where it was
  const { open } = window
  const end = () => {
    if (window.open === handOver) window.open = open
  }
  const handOver: typeof window.open = (url, target, features) => {
    if (url || (target && target !== '_blank')) return open.call(window, url, target, features)
    end()
    return authWindow
  }
  window.open = handOver
  return end
}

export type StartMcpSignIn = () => Promise<{ authorize_url: string }>

interface SignInSteps {
  onBlocked: () => void
  /** Closes the window: whoever is signed in there already would come back from it without a click. */
  cancelled?: AbortSignal | undefined
  /** Runs the step, tells what went wrong with it, and answers whether it succeeded. */
  run: (step: () => Promise<void>) => Promise<boolean>
}

/**
 * Lets somebody sign in to a tool server, in a window that opens within the click: browsers block it later. Where it
 * leads is the server's word, and anybody may add a server: nothing but a web address is opened.
 */
export async function openMcpAuthorizeWindow(
  start: StartMcpSignIn,
  { onBlocked, cancelled, run }: SignInSteps,
): Promise<boolean> {
  const popUp = isDesktopApp() ? null : window.open('', '_blank', 'width=520,height=720')
  if (!popUp && !isDesktopApp()) {
    onBlocked()
    return false
  }
  cancelled?.addEventListener('abort', () => popUp?.close())
  return run(async () => {
    try {
      const { authorize_url } = await start()
      if (!/^https?:\/\//i.test(authorize_url) || !URL.canParse(authorize_url))
        throw new Error('Could not start the connection.')
      noteBegunSignIn(authorize_url)
      if (popUp) {
        // The other side's page gets no hold of this one.
        popUp.opener = null
        popUp.location.href = authorize_url
      } else {
        await openInSystemBrowser(authorize_url)
      }
    } catch (failure) {
      popUp?.close()
      throw failure
    }
  })
}
