/** The advertising-conversion tag: an outside script that hears of sign-ups, where the deployment names one. */
import { deployment } from './config'
import { isDesktopApp } from './desktop/bridge'

/**
 * Loads the tag into a browser tab. The desktop's pages never load it: an outside script would run beside the
 * bridge to the user's files there.
 */
export function loadConversionTag(): void {
  if (!deployment.conversionTagUrl || isDesktopApp()) return
  const script = document.createElement('script')
  script.async = true
  script.src = deployment.conversionTagUrl
  document.head.append(script)
}

function sendTagEvent(name: string, parameters: Record<string, unknown>): void {
  const tag: unknown = Reflect.get(globalThis, deployment.conversionTagFunction)
  if (typeof tag !== 'function') return
  try {
    tag('event', name, parameters)
  } catch {
    // An outside script's fault is none of the user's business.
  }
}

export const trackSignUp = ({ method }: { method: string }): void => sendTagEvent('sign_up', { method })
