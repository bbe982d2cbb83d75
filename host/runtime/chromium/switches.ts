/** Chromium's command line. */
import { join } from 'node:path'

interface SwitchChoices {
  profile: string
  headless: boolean
  isRoot: boolean
  webSecurity: boolean
  schemes: Iterable<string>
  /** What the host asked for before the browser started. */
  appended: [name: string, value: string][]
  /** More of them in one text, as ORVEL_CHROMIUM_FLAGS holds them. */
  extra: string
}

export function chromiumSwitches(choices: SwitchChoices): string[] {
  const { add, list } = commonSwitches(choices)
  if (choices.headless) {
    add('headless')
    // No screen, no camera, and nobody to choose one: the engine plays them.
    add('use-fake-ui-for-media-stream')
    add('use-fake-device-for-media-stream')
  }
  if (!choices.webSecurity) add('disable-web-security')
  // The application's own pages never come from a network, even if something answers there.
  for (const scheme of choices.schemes) add('host-resolver-rules', `MAP ${scheme}.localhost ~NOTFOUND`)
  // The pages reach a service on this machine as any desktop application may.
  add('disable-features', 'LocalNetworkAccessChecks')
  for (const [name, value] of APPLICATION) add(name, value)
  for (const [name, value] of choices.appended) add(name, value)
  for (const [name, value] of parseSwitches(choices.extra)) add(name, value)
  return list()
}

interface GuestSwitchChoices extends Pick<SwitchChoices, 'profile' | 'isRoot' | 'extra'> {
  /** The machine may have a camera and a microphone. */
  hasDevices: boolean
  userAgent: string
}

/** A browser for foreign sites, which must not tell it from any other. Its pages are seen elsewhere. */
export function guestSwitches(choices: GuestSwitchChoices): string[] {
  const { add, list } = commonSwitches(choices)
  add('headless')
  // Elsewhere, what its sites have sent would outlast the profile.
  add('disk-cache-dir', join(choices.profile, 'cache'))
  add('user-agent', choices.userAgent)
  add('disable-blink-features', 'AutomationControlled')
  // A page from there would come back without the script that tells of it.
  add('disable-features', 'BackForwardCache')
  // Without a screen the engine knows neither its size nor a mouse, and sites would take it for a telephone.
  add('screen-info', '{1920x1080}')
  add('blink-settings', MOUSE)
  if (!choices.hasDevices) add('use-fake-device-for-media-stream')
  for (const [name, value] of parseSwitches(choices.extra))
    if (name !== 'force-device-scale-factor') add(name, value) // each page gets the scale of its window
  return list()
}

/** A pointer that is fine and can hover, in the engine's own numbers. */
const MOUSE = 'primaryPointerType=4,availablePointerTypes=4,primaryHoverType=2,availableHoverTypes=2'

function commonSwitches({ profile, isRoot }: Pick<SwitchChoices, 'profile' | 'isRoot'>) {
  const switches = new Map<string, string | undefined>()
  // Chromium reads only the last of several lists under one name.
  const add = (name: string, value?: string) => {
    const known = switches.get(name)
    switches.set(name, known && value && LISTS.has(name) ? `${known},${value}` : value)
  }
  add('remote-debugging-pipe')
  add('user-data-dir', profile)
  add('no-startup-window')
  if (isRoot) add('no-sandbox')
  for (const [name, value] of QUIET) add(name, value)
  const list = () =>
    [...switches].map(([name, value]) => (value === undefined ? `--${name}` : `--${name}=${value}`))
  return { add, list }
}

const LISTS = new Set(['enable-features', 'disable-features', 'host-resolver-rules'])

/** No welcome, no offers, no reports. */
const QUIET: [name: string, value?: string][] = [
  ['no-first-run'],
  ['no-default-browser-check'],
  ['no-pings'],
  ['disable-breakpad'],
  ['disable-crash-reporter'],
  ['disable-background-networking'],
  ['disable-component-update'],
  ['disable-default-apps'],
  ['disable-extensions'],
  ['disable-sync'],
  ['disable-search-engine-choice-screen'],
  ['hide-crash-restore-bubble'],
  ['password-store', 'basic'],
  ['use-mock-keychain'],
  ['disable-backgrounding-occluded-windows'],
  ['disable-features', 'Translate,MediaRouter,OptimizationHints'],
  // Suggestions for an address field that nobody sees: the engine keeps a page of its own ready for each.
  ['disable-features', 'WebUIOmniboxPopup,WebUIOmniboxAimPopup,WebUIOmniboxFullPopup'],
]

/** The application's own pages may do what sites may not. */
const APPLICATION: [name: string, value?: string][] = [
  ['disable-popup-blocking'],
  ['autoplay-policy', 'no-user-gesture-required'],
  ['auto-select-desktop-capture-source', 'Entire screen'],
]

/** A value may hold blanks: a switch ends where the next "--" begins. */
export const parseSwitches = (text: string): [name: string, value?: string][] =>
  text
    .trim()
    .split(/\s+(?=--)/)
    .filter(Boolean)
    .map((flag) => {
      const [name = '', ...value] = flag.replace(/^--/, '').split('=')
      return value.length > 0 ? [name, value.join('=')] : [name]
    })
