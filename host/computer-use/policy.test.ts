/*
 * Checks the policy as a pure decision: a tool name and its arguments go in, and a permission or a
 * coded refusal comes out. The tests share one list of running apps and one identity for this
 * application, and the helper decide chains finding the target with judging it. Tables of calls
 * cover what passes, what is refused and under which code. The last tests pin the wording of
 * refusals and the removal of arguments.
 */
import { describe, expect, test } from 'vitest'

import {
  evaluateCall,
  resolveCallTarget,
  sanitizeArguments,
  type RunningApp,
  type ToolArguments,
} from './policy'

const app = (pid: number, bundle_id: string | null, name: string, active = false): RunningApp => ({
  pid,
  bundle_id,
  name,
  active,
})
/**
 * One app for each way to be judged: 100 is ordinary, 200 is blocked by its bundle id in another
 * case, 300 by its name alone as it has no id, and 400 is this application by its bundle id. As
 * 200 is in front, input without a pid is refused by default.
 */
const running = [
  app(100, 'example.calculator', 'Calculator'),
  app(200, 'COM.APPLE.TERMINAL', 'Shell', true),
  app(300, null, '1Password'),
  app(400, 'com.orvel.app-uat', 'Orvel Test'),
]
/**
 * Pid 1 is missing from the running apps, so it can be recognised only by the number itself.
 */
const self = { pids: new Set([1]), bundleIds: new Set(['com.orvel.app', 'com.orvel.app-uat']) }

const decide = (tool: string, args: ToolArguments, apps = running) =>
  evaluateCall(tool, resolveCallTarget(tool, args), {
    self,
    lookupApp: (pid) => apps.find((one) => one.pid === pid),
    frontmost: apps.find(({ active }) => active),
  })

// Pid 999 passes because tools that observe accept an unknown process. Pid 200 passes for
// list_apps and get_accessibility_tree because their pid is not looked at.
test.each([
  ['click', { pid: 100 }],
  ['launch_app', { bundle_id: 'example.calculator' }],
  ['launch_app', {}],
  ['get_window_state', { pid: 999 }],
  ['list_apps', { pid: 200 }],
  ['get_desktop_state', {}],
  ['get_accessibility_tree', { pid: 200 }],
  ['get_window_state', {}],
  ['browser_click', { ref: 'e1' }],
  ['start_session', {}],
])('%s with %j goes ahead', (tool, args) => {
  expect(decide(tool, args)).toEqual({ allowed: true })
})

// The text " 200 " is read as 200, but "front" is no number, so that call falls back to the app in
// front. A launch ignores pid 100 and is judged by its bundle id. Clicking 999 is refused since
// input needs a known app.
test.each([
  ['type_text', { pid: ' 200 ' }, 'orvel_blocked_app'],
  ['hotkey', { keys: 'cmd+q' }, 'orvel_blocked_app'],
  ['type_text', { scope: 'desktop', pid: 'front' }, 'orvel_blocked_app'],
  ['launch_app', { name: ' Terminal ' }, 'orvel_blocked_app'],
  ['launch_app', { pid: 100, bundle_id: 'com.apple.terminal' }, 'orvel_blocked_app'],
  ['get_window_state', { pid: 300 }, 'orvel_blocked_app'],
  ['zoom', { pid: 1 }, 'orvel_blocked_self'],
  ['browser_click', { pid: 1 }, 'orvel_blocked_self'],
  ['click', { pid: 400 }, 'orvel_blocked_self'],
  ['click', { pid: 999 }, 'orvel_target_unknown'],
])('%s with %j is refused as %s', (tool, args, code) => {
  expect(decide(tool, args)).toMatchObject({ allowed: false, code })
})

test.each([
  ['Terminal', 'com.apple.Terminal'],
  ['iTerm2', 'com.googlecode.iterm2'],
  ['iTerm', 'com.googlecode.iterm2'],
  ['Warp', 'dev.warp.Warp-Stable'],
  ['Warp', 'dev.warp.Warp'],
  ['Ghostty', 'com.mitchellh.ghostty'],
  ['kitty', 'net.kovidgoyal.kitty'],
  ['Alacritty', 'org.alacritty'],
  ['Alacritty', 'io.alacritty'],
  ['WezTerm', 'com.github.wez.wezterm'],
  ['Hyper', 'co.zeit.hyper'],
  ['Keychain Access', 'com.apple.keychainaccess'],
  ['Passwords', 'com.apple.Passwords'],
  ['1Password', 'com.1password.1password'],
  ['1Password 7', 'com.agilebits.onepassword7'],
  ['Bitwarden', 'com.bitwarden.desktop'],
  ['LastPass', 'com.lastpass.LastPass'],
  ['SecurityAgent', 'com.apple.SecurityAgent'],
  ['System Settings', 'com.apple.systempreferences'],
  ['System Preferences', 'com.apple.settings.PrivacySecurity.extension'],
  ['Script Editor', 'com.apple.ScriptEditor2'],
  ['Automator', 'com.apple.Automator'],
])('%s is off limits, by its name and as %s', (name, bundle_id) => {
  // Name and bundle id are tried separately, as either one must be enough to block.
  for (const asked of [{ name }, { bundle_id }])
    expect(decide('launch_app', asked)).toMatchObject({ allowed: false, code: 'orvel_blocked_app' })
})

test.each([
  'click',
  'double_click',
  'right_click',
  'drag',
  'scroll',
  'type_text',
  'type_text_chars',
  'press_key',
  'hotkey',
  'set_value',
  'bring_to_front',
  'invoke_menu',
  'page',
  'set_window_frame',
  'replay_trajectory',
  'a_tool_of_a_newer_driver',
])('%s reaches no app that is off limits, named or in front', (tool) => {
  // The first call names 300 and the second names nothing, so it lands on 200 in front. A tool
  // that no list knows counts as input too.
  const refused = { allowed: false, code: 'orvel_blocked_app' }
  expect([decide(tool, { pid: 300 }), decide(tool, {})]).toMatchObject([refused, refused])
  expect(decide(tool, { pid: 100 })).toEqual({ allowed: true })
})

describe('a refusal tells the agent', () => {
  // The empty app list in the second row leaves no app in front, which is a different refusal from
  // an unknown pid.
  test.each([
    [
      decide('click', { pid: 300 }),
      'Orvel blocked this action: 1Password cannot be controlled (password and credential stores are off limits). ' +
        'Do not retry through another route; tell the user if this app is required.',
    ],
    [
      decide('press_key', {}, []),
      'Orvel blocked press_key: the frontmost app could not be identified. ' +
        'Pass pid and window_id from list_windows to target an exact window.',
    ],
    [
      decide('click', { pid: 7 }),
      'Orvel blocked click: pid 7 is not a known app. Call list_windows and use a pid from its rows.',
    ],
  ])('what to do instead', (decision, message) => {
    expect(decision).toMatchObject({ message })
  })
})

test('agents cannot write files, give consent or choose an app’s flags', () => {
  const args = { pid: 1, screenshot_out_file: '/etc/x', additional_arguments: ['--flag'] }
  // The extra flags stay here, since they are taken away from launch_app alone. The stripped names
  // follow the order of the given arguments.
  expect(sanitizeArguments('get_window_state', args)).toEqual({
    args: { pid: 1, additional_arguments: ['--flag'] },
    stripped: ['screenshot_out_file'],
  })
  expect(sanitizeArguments('launch_app', { ...args, user_has_confirmed_enabling: true })).toEqual({
    args: { pid: 1 },
    stripped: ['screenshot_out_file', 'additional_arguments', 'user_has_confirmed_enabling'],
  })
})
