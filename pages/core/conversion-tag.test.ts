// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest'

const settings = { CONVERSION_TAG_URL: 'https://tag.example/t.js', CONVERSION_TAG_FUNCTION: 'tagOfTest' }

/**
 * The deployment settings are read once, while the config module is evaluated. The variables must
 * therefore be set first and the module cache emptied next, so that the import evaluates
 * everything anew with them.
 */
async function open(settings: Record<string, string>) {
  for (const [name, value] of Object.entries(settings)) vi.stubEnv(`VITE_ORVEL_${name}`, value)
  vi.resetModules()
  return import('./conversion-tag')
}

afterEach(() => {
  vi.unstubAllEnvs()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it.each([
  ['a browser', settings, undefined, [settings.CONVERSION_TAG_URL]],
  ['a browser without settings', {}, undefined, []],
  ['the desktop', settings, {}, []],
])('loads in %s as configured', async (_, settings, bridge, expected) => {
  vi.stubGlobal('desktopBridge', bridge)
  const added: string[] = []
  // Nothing is really added to the page, so no script is fetched; only the address it would have
  // had is noted.
  vi.spyOn(document.head, 'append').mockImplementation((script) => {
    added.push((script as HTMLScriptElement).src)
  })
  const { loadConversionTag } = await open(settings)
  loadConversionTag()
  expect(added).toEqual(expected)
})

it('hears of a sign-up, and its faults stay its own', async () => {
  const { trackSignUp } = await open(settings)
  // No global function has the configured name yet, so the event is dropped without a call. Below,
  // the function exists and throws; the check of its arguments shows that it was reached and its
  // error swallowed.
  expect(() => trackSignUp({ method: 'password' })).not.toThrow()
  const tag = vi.fn(() => {
    throw new Error('blocked')
  })
  vi.stubGlobal('tagOfTest', tag)
  expect(() => trackSignUp({ method: 'password' })).not.toThrow()
  expect(tag).toHaveBeenCalledWith('event', 'sign_up', { method: 'password' })
})
