/** The in-app browser has sites, logins and tabs for each account. */
import { desktopBridge, mainWindowBridge } from './bridge'

const warn = (error: unknown) => console.warn('[browser] The desktop was not told of an account:', error)

/** What it shows from now on; without an account nothing of anybody's. */
export const showSitesOf = (account?: string): void =>
  void mainWindowBridge()
    ?.browser?.showAccount?.(account === undefined ? {} : { account })
    .catch(warn)

/** For an account that is signed out. One whose session has merely ended finds its sites as they were. */
export const forgetSitesOf = (account: string): void =>
  void desktopBridge()?.browser?.forgetAccount?.({ account }).catch(warn)
