// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest'
import {
  clearOnboardingResume,
  normalizeResumePath,
  readOnboardingResume,
  resumeCompanyIdForPath,
  saveOnboardingResume,
} from './onboarding-resume'

/**
 * Has to equal the key in the module, since the tests read and write the storages directly.
 */
const KEY = 'orvel_onboarding_resume'

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
})

it.each([
  [
    '/onboarding/role?utm=x&from=workspace-selector&mode=add-workspace#top',
    '/onboarding/role?mode=add-workspace&from=workspace-selector',
  ],
  ['/onboarding?mode=&invite=a%20b', '/onboarding?invite=a+b'],
  ['/onboarding/../settings', null],
  ['/settings/account', null],
  ['onboarding', null],
  ['//[', null],
])('normalises %s', (path, expected) => {
  // Parameters come out in the fixed order mode, invite, from, whatever order they had; empty ones
  // and the fragment are dropped. The path is resolved before it is judged, so
  // "/onboarding/../settings" counts as "/settings".
  expect(normalizeResumePath(path)).toBe(expected)
})

describe('the resume record', () => {
  it('is kept per user, the window before all windows', () => {
    saveOnboardingResume('ada', '/onboarding/role?from=x&ref=y', 'w1')
    expect(localStorage.getItem(KEY)).toBe(
      '{"userId":"ada","path":"/onboarding/role?from=x","companyId":"w1"}',
    )
    expect(readOnboardingResume('ben')).toBeNull()

    // Replaces the window's copy of Ada's record, while hers stays in localStorage. Ben is found
    // in the window, Ada by falling through to the second storage, and a company id that is no
    // string reads as null.
    sessionStorage.setItem(KEY, '{"userId":"ben","path":"/onboarding/goals","companyId":7}')
    expect(readOnboardingResume('ben')).toEqual({ path: '/onboarding/goals', companyId: null })
    expect(readOnboardingResume('ada')).toEqual({ path: '/onboarding/role?from=x', companyId: 'w1' })

    clearOnboardingResume('ada')
    // Ben's record outlasts the clearing for Ada; the call without a user removes it.
    expect([localStorage.length, sessionStorage.length]).toEqual([0, 1])
    clearOnboardingResume()
    expect(sessionStorage.length).toBe(0)
  })

  it('takes nothing that is no onboarding page, and reads damage as nothing', () => {
    saveOnboardingResume('ada', '/flows')
    saveOnboardingResume('', '/onboarding')
    expect(localStorage.length).toBe(0)
    // The last case is sound JSON with a path outside onboarding: paths are checked on reading as
    // well as on saving.
    for (const damaged of ['{', 'null', '[]', '{"userId":"ada"}', '{"userId":"ada","path":"/flows"}']) {
      localStorage.setItem(KEY, damaged)
      expect(readOnboardingResume('ada')).toBeNull()
    }
  })

  it('still writes to one storage when the other refuses', () => {
    // localStorage is written first, so its error must not keep the record from sessionStorage.
    const full = vi.spyOn(localStorage, 'setItem').mockImplementation(() => {
      throw new Error('full')
    })
    saveOnboardingResume('ada', '/onboarding/goals')
    full.mockRestore()
    expect(readOnboardingResume('ada')?.path).toBe('/onboarding/goals')
    expect(localStorage.length).toBe(0)
  })
})

it('ties a page to its workspace once there is one', () => {
  expect(resumeCompanyIdForPath('/onboarding/role', 'w1')).toBe('w1')
  expect(resumeCompanyIdForPath('/onboarding/create-org', 'w1')).toBeNull()
})
